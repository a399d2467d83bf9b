#pragma once

#include <array>
#include <cstdint>
#include <numeric>

#include <vorl/base/Vector.h>

namespace Vorl
{

/// Puts elements in the order of the whole numbers that `getKey` tells of them, and leaves those with the same number
/// as they are. For hundreds and more it is several times as fast as comparing, as it only takes a pass for each byte
/// in which the numbers differ. `spare` is for its use, and keeps its room:
///
///     SortByKey( m_nodes, m_spareNodes, []( const FrameNode& node ) { return GetSortKey( node ); } );
template<class T, class GetKey>
void SortByKey( Vector<T>& elements, Vector<T>& spare, GetKey getKey )
{
    std::uint64_t varying = 0;
    for ( const T& element : elements )
        varying |= getKey( element ) ^ getKey( *elements.data() );
    spare.resize( elements.size() );
    for ( int shift = 0; shift < 64; shift += 8 )
    {
        if ( ( varying >> shift & 0xFF ) == 0 )
            continue;
        const auto getDigit = [&]( const T& element ) { return getKey( element ) >> shift & 0xFF; };
        std::array<std::size_t, 256> places{};
        for ( const T& element : elements )
            ++places[getDigit( element )];
        std::exclusive_scan( places.begin(), places.end(), places.begin(), std::size_t() );
        for ( const T& element : elements )
            spare.data()[places[getDigit( element )]++] = element;
        elements.swap( spare );
    }
}

} // namespace Vorl
