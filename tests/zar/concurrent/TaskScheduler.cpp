#include "Scheduler.h"

#include <atomic>
#include <thread>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/base/Vector.h>

using namespace Vorl;

TEST( TaskScheduler, StartsWaitingTasksByPriority )
{
    const Scheduler scheduler( "0" ); // counts as 1
    std::promise<void> gate;
    std::future<void> first = RunTaskAsync( 0, [open = gate.get_future().share()] { open.get(); } );
    std::string order;
    Vector<std::future<void>> tasks;
    for ( const int priority : { 1, 3, 0, 2, 3 } )
        tasks.push_back( RunTaskAsync( priority, [&order, priority] { order += char( '0' + priority ); } ) );
    gate.set_value();
    for ( std::future<void>& task : tasks )
        task.get();
    EXPECT_EQ( order, "33210" );
}

TEST( TaskScheduler, FutureHoldsWhatTheTaskThrew )
{
    const Scheduler scheduler;
    std::future<void> task = RunTaskAsync( PRIORITY_HIGH, [] { throw std::out_of_range( "row 7" ); } );
    EXPECT_THROW( task.get(), std::out_of_range );
}

TEST( TaskScheduler, TheInlineExecutorRunsTasksAtOnce )
{
    const Scheduler scheduler;
    std::thread::id worker;
    std::thread::id inlined;
    RunTaskAsync( 1,
        [&]
        {
            worker = std::this_thread::get_id();
            EXPECT_TRUE( IsTaskThread() );
            GetInlineExecutor().Submit( [&] { inlined = std::this_thread::get_id(); } );
        } )
        .get();
    EXPECT_EQ( worker, inlined );
    EXPECT_FALSE( IsTaskThread() );
}

TEST( TaskScheduler, ShutdownFinishesWhatWasSubmittedAndWhatThatSubmits )
{
    std::atomic<int> done = 0;
    {
        const Scheduler scheduler;
        for ( int task = 0; task < 100; ++task )
            GetDefaultTaskExecutor().Submit(
                [&]
                {
                    ++done;
                    GetDefaultTaskExecutor().Submit( [&] { ++done; } );
                } );
    }
    EXPECT_EQ( done, 200 );
}

TEST( TaskScheduler, WithoutWorkersTasksRunAtOnce )
{
    ReportRecorder reports;
    std::thread::id runner;
    RunTaskAsync( 2, [&] { runner = std::this_thread::get_id(); } ).get();
    EXPECT_EQ( runner, std::this_thread::get_id() );
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "ERROR:  TaskScheduler was not yet initialized! Missing Vorl::InitTaskScheduler call?" } );
}

TEST( TaskScheduler, ReportsFaultsThatNoFutureHolds )
{
    ReportRecorder reports;
    {
        const Scheduler scheduler;
        GetTaskExecutor( 4 ).Submit( [] { throw std::runtime_error( "lost" ); } );
    }
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "priority >= 0 && priority < Vorl::PRIORITY_COUNT", "ERROR: task failed: lost" } ) );
}
