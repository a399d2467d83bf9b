#pragma once

#include <atomic>

namespace Vorl
{

inline constexpr unsigned cThreadSlots = 16;

/// Which of so many parts of something that all threads use is the calling thread's, so that they seldom meet. There
/// may be more threads than parts, so each part still serves any number of them.
inline unsigned GetThreadSlot()
{
    static constinit std::atomic<unsigned> s_count = 0;
    static constinit thread_local unsigned t_number = 0;
    if ( t_number == 0 ) [[unlikely]]
        t_number = ++s_count;
    return t_number % cThreadSlots;
}

} // namespace Vorl
