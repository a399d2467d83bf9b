#include "Weld.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace Fbx
{

namespace
{

const char* At( const CornerValues& values, std::size_t corner )
{
    return static_cast<const char*>( values.data ) + corner * values.stride;
}

std::uint64_t Hash( std::size_t corner, std::span<const CornerValues> all )
{
    std::uint64_t hash = 0;
    for ( const CornerValues& values : all )
    {
        const char* value = At( values, corner );
        for ( std::size_t i = 0; i < values.size; i += 4 )
        {
            std::uint32_t word;
            std::memcpy( &word, value + i, 4 );
            hash = ( std::rotl( hash, 23 ) ^ word ) * 0x9E3779B97F4A7C15u;
        }
    }
    return hash ^ hash >> 32;
}

bool Equal( std::size_t a, std::size_t b, std::span<const CornerValues> all )
{
    return std::ranges::all_of( all, [&]( const CornerValues& values )
        { return std::memcmp( At( values, a ), At( values, b ), values.size ) == 0; } );
}

} // namespace

Welded Weld( std::size_t cornerCount, std::span<const CornerValues> values )
{
    struct Slot
    {
        std::uint32_t hash;
        std::uint32_t vertex;
    };

    constexpr std::uint32_t Free = ~0u;
    std::vector<Slot> slots( std::bit_ceil( cornerCount + cornerCount / 2 + 1 ), Slot{ 0, Free } );

    Welded out;
    out.vertices.resize( cornerCount );
    for ( std::size_t corner = 0; corner < cornerCount; ++corner )
    {
        const std::uint32_t hash = std::uint32_t( Hash( corner, values ) );
        for ( std::size_t i = hash;; ++i )
        {
            Slot& slot = slots[i & ( slots.size() - 1 )];
            if ( slot.vertex == Free )
            {
                slot = { hash, std::uint32_t( out.corners.size() ) };
                out.corners.push_back( std::uint32_t( corner ) );
            }
            else if ( slot.hash != hash || !Equal( out.corners[slot.vertex], corner, values ) )
                continue;
            out.vertices[corner] = slot.vertex;
            break;
        }
    }
    return out;
}

} // namespace Fbx
