#include "Islands.h"

#include <numeric>
#include <utility>

namespace physx::detail
{

void Islands::Begin( std::size_t motionCount )
{
    m_parents.resize( motionCount );
    std::iota( m_parents.begin(), m_parents.end(), 0 );
    m_isAwake.assign( motionCount, false );
    m_isHeld.assign( motionCount, false );
    m_isPressed.assign( motionCount, false );
}

std::span<const Islands::Range> Islands::Sort(
    std::span<const std::vector<Touch>> found, std::vector<Touch>& sorted )
{
    const auto visit = [&]( const auto& function )
    {
        for ( const std::vector<Touch>& touches : found )
            for ( const Touch& touch : touches )
                if ( const std::uint32_t island = Find( touch.a != 0 ? touch.a : touch.b );
                     touch.contactCount > 0 && m_isAwake[island] )
                    function( touch, m_places[island] );
    };
    m_places.assign( m_parents.size(), 0 );
    visit( []( const Touch&, std::uint32_t& count ) { ++count; } );
    m_ranges.clear();
    std::uint32_t end = 0;
    for ( std::uint32_t& place : m_places )
        if ( const std::uint32_t count = place; count > 0 )
        {
            place = end;
            m_ranges.push_back( { end, end += count } );
        }
    sorted.resize( end );
    visit( [&]( const Touch& touch, std::uint32_t& place ) { sorted[place++] = touch; } );
    return m_ranges;
}

} // namespace physx::detail
