#pragma once

#include <utility>

#include <boost/thread/future.hpp>

#include <vorl/memory/SharedPtr.h>

/// Work that runs on other threads, and the futures through which it is waited for and continued:
///
///     boost::future<void> done = RunTaskAsync( PRIORITY_HIGH, [] { FindLights(); } );
///     done.then( GetDefaultTaskExecutor(), []( boost::future<void> lights ) { lights.get(); ... } );
namespace Vorl
{

/// Where work is submitted to. `boost::async` and `then` of futures take one.
using Executor = boost::executor;

/// Waiting tasks of a higher priority start first.
enum TaskPriority
{
    PRIORITY_IDLE,
    PRIORITY_LOW,
    PRIORITY_DEFAULT,
    PRIORITY_HIGH,
    PRIORITY_COUNT
};

/// Opens the scheduler with as many workers as `task_scheduler_thread_count` says; they start with the
/// first task.
void InitTaskScheduler();

/// Finishes every submitted task and ends the workers. Later tasks run at once on the thread that submits
/// them, so that no future waits for ever.
void ShutdownTaskScheduler();

/// The workers' executor for tasks of a priority from 0 to 3.
Executor& GetTaskExecutor( int priority );

/// The one of PRIORITY_DEFAULT.
Executor& GetDefaultTaskExecutor();

/// Runs work at once on the thread that submits it; a continuation runs on the thread that completes the
/// awaited future.
Executor& GetInlineExecutor();

/// Whether the calling thread is one of the workers, which must not wait for work that only they can do.
bool IsTaskThread();

/// Waits for a task and reports what it threw, where nobody else would see that.
void WaitAndReport( boost::future<void>&& future );

/// Runs a function as one task of the executor. The future holds what it threw.
template<class Function>
boost::future<void> SubmitTask( Executor& executor, Function&& function )
{
    return boost::async( executor, std::forward<Function>( function ) );
}

template<class Function>
boost::future<void> RunTaskAsync( int priority, Function&& function )
{
    return SubmitTask( GetTaskExecutor( priority ), std::forward<Function>( function ) );
}

} // namespace Vorl
