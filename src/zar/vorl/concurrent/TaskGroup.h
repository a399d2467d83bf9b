#pragma once

#include <vorl/concurrent/Executor.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

/// Passes tasks on to another executor, but lets their owner do those that nobody has begun yet. A worker
/// that has to wait for tasks does them itself this way, instead of waiting for workers that may all be
/// waiting as well; and it does no others, which might need a lock that it holds. A worker that has been called
/// goes on with them until there are none.
class TaskGroup
{
public:
    explicit TaskGroup( Executor& executor );

    /// Without a worker, the task waits for a thread that does the group's tasks already.
    void Add( Executor::Task task, bool callsWorker );

    /// Does one of the tasks; false when all have been begun.
    bool RunOne();

private:
    struct Tasks;

    Executor& m_executor;
    SharedPtr<Tasks> m_tasks;
};

} // namespace Vorl
