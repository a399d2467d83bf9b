#pragma once

#include <chrono>
#include <thread>

namespace Vorl
{

/// How many threads the machine runs well at once, at least 1. AMD processors are counted by their cores,
/// apart from family 0x15, whose two threads in a core hardly share anything.
unsigned GetHardwareThreadCount();

/// Names the calling thread for debuggers and profilers; the system keeps the first 15 bytes. Each thread calls it
/// first: it also sees to it that there can be a crash report when the thread has used up its stack.
void SetCurrentThreadName( const char* name );

/// How long the calling thread has been at work since it began: what it has waited does not count.
std::chrono::nanoseconds GetThreadWorkTime();

enum class ThreadPriority
{
    Highest = 0, ///< needs a right that ordinary users may lack; the thread then stays as it is
    Normal = 1,
    Lowest = 2
};

void SetThreadPriorityLevel( std::thread::native_handle_type thread, ThreadPriority priority );

} // namespace Vorl
