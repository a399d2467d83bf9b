#pragma once

#include "PxMath.h"
#include "PxVisitor.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

/// Triangle meshes to collide with. They are cooked once, into bytes that load without further work:
///
///     std::vector<char> cooked = physx::cookTriangleMesh( points, triangles );
///     std::unique_ptr<physx::PxTriangleMesh> mesh = physx::createTriangleMesh( cooked );
///
/// The form of the cooked bytes belongs to this layer: other programs cannot read them.
namespace physx
{

/// Three indices of points.
using PxTriangle = std::array<std::uint32_t, 3>;

/// The corners of a triangle; seen from its front they run anticlockwise.
using PxCorners = std::array<PxVec3, 3>;

/// Is also told the index of the triangle.
using PxTriangleVisitor = PxVisitor<const PxCorners&, std::uint32_t>;

class PxTriangleMesh
{
public:
    struct Parts;

    explicit PxTriangleMesh( std::unique_ptr<Parts> parts );
    ~PxTriangleMesh();

    std::span<const PxVec3> getVertices() const;
    std::span<const PxTriangle> getTriangles() const;
    PxBounds3 getLocalBounds() const;

    /// Visits, once each, at least the triangles that reach into a box, or that a line passes through.
    void visitTriangles( const PxBounds3& bounds, PxTriangleVisitor visit ) const;
    void visitTriangles( const PxVec3& from, const PxVec3& to, PxTriangleVisitor visit ) const;

    /// The triangle beyond an edge, of which 0 begins at the first corner; none at the rim.
    std::optional<PxCorners> getNeighbour( std::uint32_t triangle, int edge ) const;

private:
    std::unique_ptr<Parts> m_parts;
};

/// Joins points that lie in one place, drops triangles without an area and builds the search tree. Throws
/// std::runtime_error with the reason when there is nothing to cook.
std::vector<char> cookTriangleMesh( std::span<const PxVec3> points, std::span<const PxTriangle> triangles );

/// Reads cooked bytes; null when they are damaged.
std::unique_ptr<PxTriangleMesh> createTriangleMesh( std::span<const char> cooked );

} // namespace physx
