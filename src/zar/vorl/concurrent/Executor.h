#pragma once

#include <functional>

/// The workers and their executors. To spread work over them and wait for it, see RunInParallel.
namespace Vorl
{

/// Where tasks are submitted to, from any thread. What they throw is reported.
class Executor
{
public:
    using Task = std::function<void()>;

    virtual ~Executor() = default;

    virtual void Submit( Task task ) = 0;
};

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
/// them, so that nobody waits for ever.
void ShutdownTaskScheduler();

/// The workers' executor for tasks of a priority from 0 to 3.
Executor& GetTaskExecutor( int priority );

/// The one of PRIORITY_DEFAULT.
Executor& GetDefaultTaskExecutor();

/// Runs a task at once on the thread that submits it.
Executor& GetInlineExecutor();

/// Whether the calling thread is one of the workers, which must not wait for work that only they can do.
bool IsTaskThread();

} // namespace Vorl
