#pragma once

namespace boost::executors
{
class executor;
}

/// The workers and their executors, for headers and for code that only starts them or passes one on. Tasks and
/// their futures, which take seconds to compile, are in TaskScheduler.h.
namespace Vorl
{

/// Where work is submitted to. `boost::async` and `then` of futures take one.
using Executor = boost::executors::executor;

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

} // namespace Vorl
