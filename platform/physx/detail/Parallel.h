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

} // namespace physx::detail
