#include <vorl/drawing/BoundedTaskRunner.h>

#include <boost/scope_exit.hpp>

namespace Vorl
{

struct BoundedTaskRunner::Job
{
    boost::packaged_task<void()> task;
};

BoundedTaskRunner::BoundedTaskRunner( Executor& executor, int slotCount )
    : m_executor( executor )
    , m_freeSlots( std::max( slotCount, 1 ) )
{
}

boost::future<void> BoundedTaskRunner::Submit( std::function<void()> function )
{
    const SharedPtr<Job> job = MakeShared<Job>();
    job->task = boost::packaged_task<void()>(
        [this, function = std::move( function )]
        {
            // Also when it throws, and before its future is ready.
            BOOST_SCOPE_EXIT_ALL( this )
            {
                PassSlotOn();
            };
            function();
        } );
    boost::future<void> done = job->task.get_future();

    std::unique_lock lock( m_mutex );
    if ( m_freeSlots == 0 )
    {
        m_waiting.push_back( job );
        return done;
    }
    --m_freeSlots;
    lock.unlock();
    Start( job );
    return done;
}

void BoundedTaskRunner::Start( SharedPtr<Job> job )
{
    m_executor.submit( [job] { job->task(); } );
}

void BoundedTaskRunner::PassSlotOn()
{
    std::unique_lock lock( m_mutex );
    if ( m_waiting.empty() )
    {
        ++m_freeSlots;
        return;
    }
    const SharedPtr<Job> next = std::move( m_waiting.back() );
    m_waiting.pop_back();
    lock.unlock();
    Start( next );
}

} // namespace Vorl
