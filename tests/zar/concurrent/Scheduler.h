#pragma once

#include <vorl/concurrent/TaskScheduler.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>

/// The task scheduler with a given number of workers, while it lives.
struct Scheduler
{
    explicit Scheduler( const char* threadCount = "4" )
    {
        Vorl::GetConfigVarRegistry()->Find( "task_scheduler_thread_count" )->SetFromString( threadCount );
        Vorl::InitTaskScheduler();
    }

    ~Scheduler() { Vorl::ShutdownTaskScheduler(); }
};
