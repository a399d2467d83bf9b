#include <vorl/concurrent/TaskGroup.h>

#include <mutex>

#include <vorl/base/Deque.h>

namespace Vorl
{

struct TaskGroup::Tasks
{
    std::mutex mutex;
    Deque<Executor::Task> waiting;

    bool RunOne()
    {
        Executor::Task task;
        {
            const std::lock_guard lock( mutex );
            if ( waiting.empty() )
                return false;
            task = std::move( waiting.front() );
            waiting.pop_front();
        }
        GetInlineExecutor().Submit( std::move( task ) ); // which reports what it throws
        return true;
    }
};

TaskGroup::TaskGroup( Executor& executor )
    : m_executor( executor )
    , m_tasks( MakeShared<Tasks>() )
{
}

void TaskGroup::Add( Executor::Task task, bool callsWorker )
{
    {
        const std::lock_guard lock( m_tasks->mutex );
        m_tasks->waiting.push_back( std::move( task ) );
    }
    if ( callsWorker )
        m_executor.Submit(
            [tasks = m_tasks]
            {
                while ( tasks->RunOne() )
                    ;
            } );
}

bool TaskGroup::RunOne()
{
    return m_tasks->RunOne();
}

} // namespace Vorl
