#pragma once

#include <filesystem>
#include <string>
#include <thread>

#include <sched.h>

/// Gives each thread that this process has, the caller first, a processor of its own while there are any: some kernels
/// wake threads on busy ones.
inline void PinThreads()
{
    static const unsigned count = std::thread::hardware_concurrency(); // a pinned thread sees only one
    unsigned processor = 0;
    const auto pin = [&]( pid_t thread )
    {
        cpu_set_t one;
        CPU_ZERO( &one );
        CPU_SET( processor++ % count, &one );
        sched_setaffinity( thread, sizeof( one ), &one );
    };
    pin( 0 );
    for ( const auto& task : std::filesystem::directory_iterator( "/proc/self/task" ) )
        if ( const pid_t thread = std::stoi( task.path().filename() ); thread != getpid() )
            pin( thread );
}
