#pragma once

#include <cstdint>

namespace Vorl
{

/// A span on the logic clock, which counts microseconds and stands still while the game does.
struct LogicTimer
{
    std::int64_t start;
    std::int64_t limit;

    /// A span that begins now and lasts so many seconds.
    explicit LogicTimer( float seconds = 0 );

    /// What the logic clock shows.
    static std::int64_t Now();

    /// Moves the logic clock on; the application's frame loop does that.
    static void Advance( std::int64_t microseconds );
};

/// The world's logic time: the last step in seconds and the clock in microseconds.
struct LogicTimeDelta
{
    float logicDt = 0;
    std::int64_t logicTime = 0;
};

} // namespace Vorl
