#pragma once

#include "PxMath.h"

#include <memory>
#include <span>
#include <vector>

namespace physx
{

/// The points p with `n.dot( p ) + d == 0`; `n` leads outside.
struct PxPlane
{
    PxVec3 n;
    float d = 0;
};

/// The hull around some points. Unlike a triangle mesh it is solid, and dynamic actors may have it.
///
///     std::unique_ptr<PxConvexMesh> rock = createConvexMesh( cookConvexMesh( points ) );
class PxConvexMesh
{
public:
    /// Without a volume if the points are not finite or lie in one plane.
    explicit PxConvexMesh( std::span<const PxVec3> points );

    std::span<const PxVec3> getVertices() const { return m_vertices; }

    std::span<const PxPlane> getPlanes() const { return m_planes; }

    PxBounds3 getLocalBounds() const { return m_bounds; }

    float getVolume() const { return m_volume; }

    PxVec3 getCenterOfMass() const { return m_center; }

private:
    std::vector<PxVec3> m_vertices;
    std::vector<PxPlane> m_planes;
    PxBounds3 m_bounds;
    float m_volume = 0;
    PxVec3 m_center;
};

/// Keeps the corners of the hull. Throws std::runtime_error with the reason when there is nothing to cook.
std::vector<char> cookConvexMesh( std::span<const PxVec3> points );

/// Reads cooked bytes; null when they are damaged.
std::unique_ptr<PxConvexMesh> createConvexMesh( std::span<const char> cooked );

} // namespace physx
