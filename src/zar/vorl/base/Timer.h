#pragma once

namespace Vorl
{

/// Counts seconds up to a limit.
struct Timer
{
    float timePassed = 0;
    float timeLimit = 0;

    Timer() = default;

    explicit Timer( float seconds )
        : timeLimit( seconds )
    {
    }

    /// Lets time pass and tells whether the limit is reached.
    bool Update( float seconds )
    {
        timePassed += seconds;
        return IsFinished();
    }

    bool IsFinished() const { return !( timePassed < timeLimit ); }

    void Reset() { timePassed = 0; }
};

} // namespace Vorl
