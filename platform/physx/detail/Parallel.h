#pragma once

#include "../PxScene.h"

#include <algorithm>

namespace physx::detail
{

/// Calls a function with each number below a count, so many in a row on one thread.
void ForEach( const PxParallelRunner& runner, std::size_t count, std::size_t chunk, const auto& function )
{
    runner( ( count + chunk - 1 ) / chunk,
        [&]( std::size_t part )
        {
            for ( std::size_t i = part * chunk; i < std::min( ( part + 1 ) * chunk, count ); ++i )
                function( i );
        } );
}

/// The same for a function that answers with a mark, or 0 for none. Answers the marks.
std::vector<std::uint8_t> Mark(
    const PxParallelRunner& runner, std::size_t count, std::size_t chunk, const auto& function )
{
    std::vector<std::uint8_t> marks( count );
    ForEach( runner, count, chunk, [&]( std::size_t i ) { marks[i] = std::uint8_t( function( i ) ); } );
    return marks;
}

} // namespace physx::detail
