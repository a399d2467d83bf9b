#include <vorl/concurrent/TaskScheduler.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

#include <vorl/base/Array.h>
#include <vorl/base/Deque.h>
#include <vorl/base/SingletonFactory.h>
#include <vorl/base/Vector.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/platform/Thread.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{
ConfigVariable<int> g_threadCount( "task_scheduler_thread_count", 4, int( GetHardwareThreadCount() ) );

thread_local bool t_isTaskThread = false;

/// Calls a function and reports what it throws.
template<class Function>
void Run( Function&& function )
{
    try
    {
        function();
    }
    catch ( const std::exception& exception )
    {
        Assert( Message( "ERROR: task failed: ", exception.what() ) );
    }
    catch ( ... )
    {
        Assert( "ERROR: task failed" );
    }
}

/// The waiting tasks by priority, and the threads that take them.
class TaskScheduler
{
public:
    TaskScheduler()
        : m_executors{ { *this, 0 }, { *this, 1 }, { *this, 2 }, { *this, 3 } }
    {
    }

    Executor& GetExecutor( int priority ) { return m_executors[priority]; }

    void Open()
    {
        const std::lock_guard lock( m_mutex );
        VORL_ASSERT( !m_open );
        m_open = true;
        m_ending = false;
    }

    void Shutdown()
    {
        {
            const std::lock_guard lock( m_mutex );
            m_ending = true;
            m_open = m_workerCount != 0; // otherwise the last worker closes when it leaves
        }
        m_wake.notify_all();
        for ( std::thread& thread : m_threads )
            thread.join();
        m_threads.clear();
    }

    bool IsOpen() const { return m_open; }

private:
    class PriorityExecutor final : public Executor
    {
    public:
        PriorityExecutor( TaskScheduler& scheduler, int priority )
            : m_scheduler( scheduler )
            , m_priority( priority )
        {
        }

        void submit( work&& closure ) override
        {
            if ( !m_scheduler.Enqueue( m_priority, closure ) )
                Run( closure );
        }

        void close() override {} // the scheduler closes all of them

        bool closed() override { return !m_scheduler.IsOpen(); }

        bool try_executing_one() override
        {
            work task;
            if ( !m_scheduler.TryTake( task ) )
                return false;
            Run( task );
            return true;
        }

    private:
        TaskScheduler& m_scheduler;
        const int m_priority;
    };

    /// False, and the task is still the caller's, when there is nobody who would run it.
    bool Enqueue( int priority, Executor::work& task )
    {
        {
            const std::lock_guard lock( m_mutex );
            if ( !m_open )
                return false;
            if ( m_workerCount == 0 )
                StartWorkers();
            m_tasks[priority].push_back( std::move( task ) );
        }
        m_wake.notify_one();
        return true;
    }

    bool TryTake( Executor::work& task )
    {
        const std::lock_guard lock( m_mutex );
        return Take( task );
    }

    bool Take( Executor::work& task )
    {
        for ( int priority = PRIORITY_COUNT; priority-- > 0; )
            if ( Deque<Executor::work>& tasks = m_tasks[priority]; !tasks.empty() )
            {
                task = std::move( tasks.front() );
                tasks.pop_front();
                return true;
            }
        return false;
    }

    void StartWorkers()
    {
        for ( const int count = std::max( g_threadCount.Get(), 1 ); m_workerCount < count; ++m_workerCount )
            m_threads.emplace_back( [this, index = m_workerCount] { Work( index ); } );
    }

    void Work( int index )
    {
        t_isTaskThread = true;
        SetCurrentThreadName( Message( "Task ", index ) );
        std::unique_lock lock( m_mutex );
        for ( ;; )
        {
            Executor::work task;
            while ( !Take( task ) )
            {
                if ( m_ending )
                {
                    // Whoever is still at work takes care of the tasks that it adds itself.
                    if ( --m_workerCount == 0 )
                        m_open = false;
                    return;
                }
                m_wake.wait( lock );
            }
            lock.unlock();
            Run( task );
            task = Executor::work(); // what it holds is not let go under the lock
            lock.lock();
        }
    }

    PriorityExecutor m_executors[PRIORITY_COUNT];
    std::mutex m_mutex; ///< guards what follows, apart from m_threads
    std::condition_variable m_wake;
    Array<Deque<Executor::work>, PRIORITY_COUNT> m_tasks;
    int m_workerCount = 0;
    std::atomic<bool> m_open = false; ///< changed under the lock
    bool m_ending = false;
    Vector<std::thread> m_threads;
};

class InlineExecutor final : public Executor
{
public:
    void submit( work&& closure ) override { Run( closure ); }

    void close() override {}

    bool closed() override { return false; }

    bool try_executing_one() override { return false; }
};
} // namespace

void InitTaskScheduler()
{
    GetSingleton<TaskScheduler>()->Open();
}

void ShutdownTaskScheduler()
{
    GetSingleton<TaskScheduler>()->Shutdown();
}

Executor& GetTaskExecutor( int priority )
{
    auto* scheduler = GetSingleton<TaskScheduler>();
    if ( !scheduler->IsOpen() )
        Assert( "ERROR:  TaskScheduler was not yet initialized! Missing Vorl::InitTaskScheduler call?" );
    VORL_ASSERT( priority >= 0 && priority < Vorl::PRIORITY_COUNT );
    return scheduler->GetExecutor( std::clamp( priority, 0, PRIORITY_COUNT - 1 ) );
}

Executor& GetDefaultTaskExecutor()
{
    return GetTaskExecutor( PRIORITY_DEFAULT );
}

Executor& GetInlineExecutor()
{
    return *GetSingleton<InlineExecutor>();
}

bool IsTaskThread()
{
    return t_isTaskThread;
}

void WaitAndReport( boost::future<void>&& future )
{
    Run( [&] { future.get(); } );
}

} // namespace Vorl
