#include <benchmark/benchmark.h>

#include <cmath>

#include <boost/thread/executors/basic_thread_pool.hpp>

#include <vorl/concurrent/ParallelFor.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>

using namespace Vorl;

namespace
{
/// The task scheduler with so many workers.
struct Scheduler
{
    explicit Scheduler( int threadCount )
    {
        GetConfigVarRegistry()
            ->Find( "task_scheduler_thread_count" )
            ->SetFromString( std::to_string( threadCount ) );
        InitTaskScheduler();
    }

    ~Scheduler() { ShutdownTaskScheduler(); }
};
} // namespace

/// One empty task submitted and awaited, with Boost's pool and with the task scheduler.
static void TaskBoostPool( benchmark::State& state )
{
    boost::executors::basic_thread_pool pool( 8 );
    for ( auto _ : state )
        boost::async( pool, [] {} ).get();
}

BENCHMARK( TaskBoostPool )->UseRealTime();

static void Task( benchmark::State& state )
{
    const Scheduler scheduler( 8 );
    for ( auto _ : state )
        RunTaskAsync( PRIORITY_DEFAULT, [] {} ).get();
}

BENCHMARK( Task )->UseRealTime();

/// A thousand tasks at once.
static void ManyTasksBoostPool( benchmark::State& state )
{
    boost::executors::basic_thread_pool pool( 8 );
    for ( auto _ : state )
    {
        collect::Futures futures;
        for ( int task = 0; task < 1000; ++task )
            futures.push_back( boost::async( pool, [] {} ) );
        for ( boost::future<void>& future : futures )
            future.get();
    }
}

BENCHMARK( ManyTasksBoostPool )->UseRealTime();

static void ManyTasks( benchmark::State& state )
{
    const Scheduler scheduler( 8 );
    for ( auto _ : state )
    {
        collect::Futures futures;
        for ( int task = 0; task < 1000; ++task )
            futures.push_back( RunTaskAsync( PRIORITY_DEFAULT, [] {} ) );
        for ( boost::future<void>& future : futures )
            future.get();
    }
}

BENCHMARK( ManyTasks )->UseRealTime();

/// A loop that computes, on as many threads as the argument says.
static void ParallelLoop( benchmark::State& state )
{
    const Scheduler scheduler( int( state.range( 0 ) ) );
    Vector<double> items( 80000 );
    for ( auto _ : state )
        parallel_for(
            items.begin(), items.end(),
            []( double& item )
            {
                for ( int step = 0; step < 50; ++step )
                    item = std::sin( item + step );
            },
            GetDefaultTaskExecutor() );
}

BENCHMARK( ParallelLoop )->Arg( 1 )->Arg( 8 )->UseRealTime()->Unit( benchmark::kMillisecond );
