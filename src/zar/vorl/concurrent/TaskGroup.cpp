#include <vorl/concurrent/TaskGroup.h>

#include <mutex>

#include <vorl/base/Deque.h>

namespace Vorl
{

struct TaskGroup::Tasks
{
    std::mutex mutex;
    Deque<work> waiting;

    bool RunOne()
    {
        work task;
        {
            const std::lock_guard lock( mutex );
            if ( waiting.empty() )
                return false;
            task = std::move( waiting.front() );
            waiting.pop_front();
        }
        task();
        return true;
    }
};

TaskGroup::TaskGroup( Executor& executor )
    : m_executor( executor )
    , m_tasks( MakeShared<Tasks>() )
{
}

void TaskGroup::submit( work&& task )
{
    {
        const std::lock_guard lock( m_tasks->mutex );
        m_tasks->waiting.push_back( std::move( task ) );
    }
    m_executor.submit( work( [tasks = m_tasks] { tasks->RunOne(); } ) );
}

bool TaskGroup::try_executing_one()
{
    return m_tasks->RunOne();
}

} // namespace Vorl
