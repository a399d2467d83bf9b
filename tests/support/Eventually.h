#pragma once

#include <chrono>
#include <thread>

/// Whether the condition comes true within some seconds.
template<class Condition>
bool Eventually( Condition condition )
{
    for ( int tries = 0; tries < 10'000; ++tries )
    {
        if ( condition() )
            return true;
        std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
    }
    return false;
}
