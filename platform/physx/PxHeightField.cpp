#include "PxHeightField.h"

#include "detail/Cooking.h"

#include <stdexcept>

namespace physx
{

using namespace detail;

namespace
{

/// The start of the cooked bytes. The heights follow.
struct Header
{
    std::array<char, 4> magic = { 'V', 'H', 'G', 'T' };
    std::uint32_t version = 1;
    std::uint32_t checksum = 0;
    std::uint32_t columns = 0;
    std::uint32_t rows = 0;
};

/// What a line is widened by, so that rounding loses no cell.
constexpr float cSlack = 1e-3f;

bool IsGrid( std::uint64_t columns, std::uint64_t rows, std::span<const float> heights )
{
    return columns >= 2 && rows >= 2 && heights.size() == columns * rows &&
           std::ranges::all_of( heights, []( float height ) { return std::isfinite( height ); } );
}

/// The nearest of the cells between so many samples.
int CellAt( float place, int samples )
{
    return int( std::clamp( place, 0.f, float( samples - 2 ) ) );
}

} // namespace

PxHeightField::PxHeightField( std::uint32_t columns, std::vector<float> heights )
    : m_columns( int( columns ) )
    , m_rows( int( heights.size() / columns ) )
    , m_heights( std::move( heights ) )
{
    const auto [low, high] = std::ranges::minmax( m_heights );
    m_bounds = { { 0, low, 0 }, { float( m_columns - 1 ), high, float( m_rows - 1 ) } };
}

PxCorners PxHeightField::getTriangle( int column, int row, int half ) const
{
    const auto sample = [&]( int x, int z ) {
        return PxVec3{ float( x ), m_heights[std::size_t( z ) * m_columns + x], float( z ) };
    };
    const PxVec3 first = sample( column, row ), opposite = sample( column + 1, row + 1 );
    return half == 0 ? PxCorners{ first, sample( column, row + 1 ), opposite }
                     : PxCorners{ first, opposite, sample( column + 1, row ) };
}

std::optional<PxCorners> PxHeightField::getNeighbour( std::uint32_t triangle, int edge ) const
{
    struct Step
    {
        int columns, rows;
    };

    constexpr Step cSteps[2][3] = { { { -1, 0 }, { 0, 1 }, {} }, { {}, { 1, 0 }, { 0, -1 } } };
    const int half = int( triangle % 2 ), cell = int( triangle / 2 );
    const Step step = cSteps[half][edge];
    const int column = cell % ( m_columns - 1 ) + step.columns, row = cell / ( m_columns - 1 ) + step.rows;
    if ( column < 0 || column >= m_columns - 1 || row < 0 || row >= m_rows - 1 )
        return {};
    return getTriangle( column, row, 1 - half );
}

void PxHeightField::visitColumn( int column, const PxBounds3& bounds, PxTriangleVisitor visit ) const
{
    for ( int row = CellAt( bounds.minimum.z, m_rows ); row <= CellAt( bounds.maximum.z, m_rows ); ++row )
    {
        const PxCorners first = getTriangle( column, row, 0 ), second = getTriangle( column, row, 1 );
        const auto [low, high] = std::minmax( { first[0].y, first[1].y, first[2].y, second[2].y } );
        if ( low > bounds.maximum.y || high < bounds.minimum.y )
            continue;
        const auto index = std::uint32_t( row * ( m_columns - 1 ) + column ) * 2;
        visit( first, index );
        visit( second, index + 1 );
    }
}

void PxHeightField::visitTriangles( const PxBounds3& bounds, PxTriangleVisitor visit ) const
{
    if ( !bounds.intersects( m_bounds ) )
        return;
    for ( int column = CellAt( bounds.minimum.x, m_columns ); column <= CellAt( bounds.maximum.x, m_columns );
          ++column )
        visitColumn( column, bounds, visit );
}

void PxHeightField::visitTriangles( const PxVec3& from, const PxVec3& to, PxTriangleVisitor visit ) const
{
    const PxVec3 way = to - from;
    const int last = CellAt( std::max( from.x, to.x ) + cSlack, m_columns );
    for ( int column = CellAt( std::min( from.x, to.x ) - cSlack, m_columns ); column <= last; ++column )
    {
        const auto reach = [&]( float x )
        { return from + way * std::clamp( ( x - from.x ) / way.x, 0.f, 1.f ); };
        PxBounds3 stretch;
        stretch.include( way.x == 0 ? from : reach( float( column ) - cSlack ) );
        stretch.include( way.x == 0 ? to : reach( float( column + 1 ) + cSlack ) );
        visitColumn( column, stretch.fattened( cSlack ), visit );
    }
}

std::vector<char> cookHeightField( std::uint32_t columns, std::uint32_t rows, std::span<const float> heights )
{
    if ( !IsGrid( columns, rows, heights ) )
        throw std::runtime_error( "its heights are no grid of at least two by two numbers" );
    return Cook( Header{ .columns = columns, .rows = rows }, heights );
}

std::unique_ptr<PxHeightField> createHeightField( std::span<const char> cooked )
{
    const auto header = TakeHeader<Header>( cooked );
    if ( !header )
        return nullptr;
    auto heights = TakeArray<float>( cooked, std::uint64_t( header->columns ) * header->rows );
    if ( !cooked.empty() || !IsGrid( header->columns, header->rows, heights ) )
        return nullptr;
    return std::make_unique<PxHeightField>( header->columns, std::move( heights ) );
}

} // namespace physx
