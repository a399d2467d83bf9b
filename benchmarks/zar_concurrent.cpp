#include <benchmark/benchmark.h>

#include <vorl/base/Vector.h>
#include <vorl/concurrent/TaskScheduler.h>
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

/// One empty task submitted and awaited.
static void Task( benchmark::State& state )
{
    const Scheduler scheduler( 8 );
    for ( auto _ : state )
        RunTaskAsync( PRIORITY_DEFAULT, [] {} ).get();
}

BENCHMARK( Task )->UseRealTime();

/// A thousand tasks at once.
static void ManyTasks( benchmark::State& state )
{
    const Scheduler scheduler( 8 );
    for ( auto _ : state )
    {
        Vector<std::future<void>> futures;
        for ( int task = 0; task < 1000; ++task )
            futures.push_back( RunTaskAsync( PRIORITY_DEFAULT, [] {} ) );
        for ( std::future<void>& future : futures )
            future.get();
    }
}

BENCHMARK( ManyTasks )->UseRealTime();
