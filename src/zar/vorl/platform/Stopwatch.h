#pragma once

#include <chrono>

namespace Vorl
{

/// Measures time on a clock that never jumps.
class Stopwatch
{
public:
    void Start() { m_start = Clock::now(); }

    void Stop() { m_stop = Clock::now(); }

    /// From the last Start to the last Stop; negative while the last of the two was Start.
    float GetElapsedSeconds() const { return ToSeconds( m_stop - m_start ); }

    /// The time since the last Start or Lap, and a new start.
    float Lap()
    {
        const float seconds = ToSeconds( Clock::now() - m_start );
        Start();
        return seconds;
    }

private:
    using Clock = std::chrono::steady_clock;

    static float ToSeconds( Clock::duration duration )
    {
        return std::chrono::duration_cast<std::chrono::duration<float>>( duration ).count();
    }

    Clock::time_point m_start;
    Clock::time_point m_stop;
};

} // namespace Vorl
