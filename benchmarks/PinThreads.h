#pragma once

#include <filesystem>
#include <string>
#include <thread>

#include <sched.h>

/// Gives each thread of this process, the caller first, a processor of its own while there are any: some kernels wake
/// threads on busy ones.
inline void PinThreads()
{
    unsigned processor = 0;
    const auto pin = [&]( pid_t thread )
    {
        cpu_set_t one;
        CPU_ZERO( &one );
        CPU_SET( processor++ % std::thread::hardware_concurrency(), &one );
        sched_setaffinity( thread, sizeof( one ), &one );
    };
    pin( 0 );
    for ( const auto& task : std::filesystem::directory_iterator( "/proc/self/task" ) )
        if ( const pid_t thread = std::stoi( task.path().filename() ); thread != getpid() )
            pin( thread );
}
