#pragma once

#include "../PxGeometry.h"
#include "../PxTriangleMesh.h"
#include "Ray.h"

#include <optional>

/// Overlaps and sweeps of any geometry with any other: each is taken apart into the convex pieces that lie near
/// the other.
namespace physx::detail
{

/// A geometry at a pose, grown by `inflation` on all sides.
struct Placed
{
    const PxGeometryHolder& geometry;
    PxTransform pose;
    float inflation = 0;

    PxBounds3 GetBounds() const { return geometry.getBounds( pose ).fattened( inflation ); }
};

/// The scaled triangles of a triangle mesh or height field that may reach into a box in its frame.
void VisitTriangles( const PxGeometryHolder& geometry, const PxBounds3& bounds, PxTriangleVisitor visit );

/// The scaled triangle beyond an edge, of which 0 begins at the first corner; none at the rim.
std::optional<PxCorners> GetNeighbour( const PxGeometryHolder& geometry, std::uint32_t triangle, int edge );

bool Overlap( const Placed& a, const Placed& b );

/// The first hit, or where it starts inside, the deepest.
std::optional<PxQueryHit> Sweep(
    const Placed& mover, const PxVec3& direction, float distance, const Placed& obstacle, PxHitFlags flags );

} // namespace physx::detail
