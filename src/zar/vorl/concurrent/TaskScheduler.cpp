#include <vorl/concurrent/TaskScheduler.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include <boost/circular_buffer.hpp>

#include <vorl/base/SingletonFactory.h>
#include <vorl/base/Vector.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/memory/StlAllocatorProxy.h>
#include <vorl/platform/Thread.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{
ConfigVariable<int> g_threadCount( "task_scheduler_thread_count", 4, int( GetHardwareThreadCount() ) );

thread_local bool t_isTaskThread = false;

/// A ring, so that tasks that come and go allocate nothing.
using TaskQueue = boost::circular_buffer<Executor::Task, StlAllocatorProxy<Executor::Task>>;
constexpr std::size_t cFirstQueueCapacity = 64;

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

        void Submit( Task task ) override
        {
            if ( !m_scheduler.Enqueue( m_priority, task ) )
                Run( task );
        }

    private:
        TaskScheduler& m_scheduler;
        const int m_priority;
    };

    /// False, and the task is still the caller's, when there is nobody who would run it.
    bool Enqueue( int priority, Executor::Task& task )
    {
        std::unique_lock lock( m_mutex );
        if ( !m_open )
            return false;
        if ( m_workerCount == 0 )
            StartWorkers();
        TaskQueue& tasks = m_tasks[priority];
        if ( tasks.full() )
            tasks.set_capacity( std::max( 2 * tasks.capacity(), cFirstQueueCapacity ) );
        tasks.push_back( std::move( task ) );
        ++m_taskCount;
        WakeWorkers( lock );
        return true;
    }

    bool Take( Executor::Task& task )
    {
        for ( int priority = PRIORITY_COUNT; priority-- > 0; )
            if ( TaskQueue& tasks = m_tasks[priority]; !tasks.empty() )
            {
                task = std::move( tasks.front() );
                tasks.pop_front();
                --m_taskCount;
                return true;
            }
        return false;
    }

    void StartWorkers()
    {
        for ( const int count = std::max( g_threadCount.Get(), 1 ); m_workerCount < count; ++m_workerCount )
            m_threads.emplace_back( [this, index = m_workerCount] { Work( index ); } );
    }

    /// Wakes workers for the tasks that nobody is about to take, and gives the lock back. Waking one costs more
    /// than many a task, so that there are never more of them on their way than are awake.
    void WakeWorkers( std::unique_lock<std::mutex>& lock )
    {
        int count = 0;
        if ( m_taskCount > 0 && m_sleeperCount > 0 )
        {
            // Who is late has lost its processor to another thread, perhaps to this one, and may not come for long.
            const Clock::time_point now = Clock::now();
            const int watching = now < m_watchEnd ? m_watcherCount : 0;
            if ( now >= m_wakeEnd )
                m_wakingCount = 0;
            const int awake = m_workerCount - m_sleeperCount;
            count = std::min( { m_taskCount - watching, m_sleeperCount, awake + 1 } ) - m_wakingCount;
            if ( count > 0 )
            {
                m_wakingCount += count;
                m_wakeEnd = now + cWakeTime;
            }
        }
        lock.unlock();
        for ( int index = 0; index < count; ++index )
            m_wake.notify_one();
    }

    /// Looks out for the next task, which often comes before a worker would have fallen asleep. Other programs
    /// may take long between two looks, so that it is the time that counts.
    void Watch( std::unique_lock<std::mutex>& lock )
    {
        ++m_watcherCount;
        const Clock::time_point end = m_watchEnd = Clock::now() + cWatchTime;
        lock.unlock();
        while ( m_taskCount == 0 && Clock::now() < end )
            std::this_thread::yield();
        lock.lock();
        --m_watcherCount;
    }

    void Sleep( std::unique_lock<std::mutex>& lock )
    {
        ++m_sleeperCount;
        m_wake.wait( lock );
        --m_sleeperCount;
        m_wakingCount = std::max( m_wakingCount - 1, 0 );
    }

    void Work( int index )
    {
        t_isTaskThread = true;
        SetCurrentThreadName( Message( "Task ", index ) );
        std::unique_lock lock( m_mutex );
        for ( ;; )
        {
            Executor::Task task;
            while ( !Take( task ) )
            {
                Watch( lock );
                if ( m_taskCount != 0 )
                    continue;
                if ( m_ending )
                {
                    // Whoever is still at work takes care of the tasks that it adds itself.
                    if ( --m_workerCount == 0 )
                        m_open = false;
                    return;
                }
                Sleep( lock );
            }
            WakeWorkers( lock );
            Run( task );
            task = nullptr; // what it holds is not let go under the lock
            lock.lock();
        }
    }

    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::microseconds cWatchTime{ 50 };
    static constexpr std::chrono::microseconds cWakeTime{ 100 };

    PriorityExecutor m_executors[PRIORITY_COUNT];
    std::mutex m_mutex; ///< guards what follows, apart from m_threads
    std::condition_variable m_wake;
    TaskQueue m_tasks[PRIORITY_COUNT];
    std::atomic<int> m_taskCount = 0; ///< changed under the lock, as m_open
    int m_workerCount = 0;
    int m_sleeperCount = 0;
    int m_wakingCount = 0;       ///< sleepers that have been woken and are not up yet
    Clock::time_point m_wakeEnd; ///< when the last of them should be
    int m_watcherCount = 0;
    Clock::time_point m_watchEnd; ///< when the last of them should stop
    std::atomic<bool> m_open = false;
    bool m_ending = false;
    Vector<std::thread> m_threads;
};

class InlineExecutor final : public Executor
{
public:
    void Submit( Task task ) override { Run( task ); }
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

std::future<void> RunTaskAsync( int priority, Executor::Task function )
{
    const auto task = std::make_shared<std::packaged_task<void()>>( std::move( function ) );
    GetTaskExecutor( priority ).Submit( [task] { ( *task )(); } );
    return task->get_future();
}

} // namespace Vorl
