#pragma once

#include "PxTriangleMesh.h"

namespace physx
{

/// Ground given by a grid of heights, row after row. Columns run along x and rows along z, one unit apart and
/// from the origin on; its front is its upper side.
///
///     std::unique_ptr<PxHeightField> hills = createHeightField( cookHeightField( columns, rows, heights ) );
class PxHeightField
{
public:
    PxHeightField( std::uint32_t columns, std::vector<float> heights );

    PxBounds3 getLocalBounds() const { return m_bounds; }

    /// Visits, once each, at least the triangles that reach into a box, or that a line passes through.
    void visitTriangles( const PxBounds3& bounds, PxTriangleVisitor visit ) const;
    void visitTriangles( const PxVec3& from, const PxVec3& to, PxTriangleVisitor visit ) const;

    /// The triangle beyond an edge, of which 0 begins at the first corner; none at the rim.
    std::optional<PxCorners> getNeighbour( std::uint32_t triangle, int edge ) const;

private:
    /// Each cell has two, one after the other.
    PxCorners getTriangle( int column, int row, int half ) const;

    void visitColumn( int column, const PxBounds3& bounds, PxTriangleVisitor visit ) const;

    int m_columns;
    int m_rows;
    std::vector<float> m_heights;
    PxBounds3 m_bounds;
};

/// Throws std::runtime_error with the reason when the heights are no grid of two by two or more numbers.
std::vector<char> cookHeightField(
    std::uint32_t columns, std::uint32_t rows, std::span<const float> heights );

/// Reads cooked bytes; null when they are damaged.
std::unique_ptr<PxHeightField> createHeightField( std::span<const char> cooked );

} // namespace physx
