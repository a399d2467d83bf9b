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
    boost::promise<void> gate;
    boost::future<void> first = RunTaskAsync( 0, [open = gate.get_future()]() mutable { open.get(); } );
    std::string order;
    Vector<boost::future<void>> tasks;
    for ( const int priority : { 1, 3, 0, 2, 3 } )
        tasks.push_back( RunTaskAsync( priority, [&order, priority] { order += char( '0' + priority ); } ) );
    gate.set_value();
    for ( boost::future<void>& task : tasks )
        task.get();
    EXPECT_EQ( order, "33210" );
}

TEST( TaskScheduler, FutureHoldsWhatTheTaskThrew )
{
    const Scheduler scheduler;
    boost::future<void> task = RunTaskAsync( PRIORITY_HIGH, [] { throw std::out_of_range( "row 7" ); } );
    EXPECT_THROW( task.get(), std::out_of_range );
}

TEST( TaskScheduler, ContinuationsRunWhereTheyAreSent )
{
    const Scheduler scheduler;
    std::thread::id worker;
    std::thread::id inlined;
    bool isTaskThread = false;
    boost::promise<void> gate; // the task must not end before its continuation is attached
    boost::future<void> all =
        RunTaskAsync( 1,
            [&, open = gate.get_future()]() mutable
            {
                open.get();
                worker = std::this_thread::get_id();
            } )
            .then( GetInlineExecutor(), [&]( boost::future<void> ) { inlined = std::this_thread::get_id(); } )
            .then( GetDefaultTaskExecutor(), [&]( boost::future<void> ) { isTaskThread = IsTaskThread(); } );
    gate.set_value();
    all.get();
    EXPECT_EQ( worker, inlined );
    EXPECT_TRUE( isTaskThread );
    EXPECT_FALSE( IsTaskThread() );
}

TEST( TaskScheduler, ShutdownFinishesWhatWasSubmittedAndWhatThatSubmits )
{
    std::atomic<int> done = 0;
    {
        const Scheduler scheduler;
        for ( int task = 0; task < 100; ++task )
            GetDefaultTaskExecutor().submit(
                [&]
                {
                    ++done;
                    GetDefaultTaskExecutor().submit( [&] { ++done; } );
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
        GetTaskExecutor( 4 ).submit( [] { throw std::runtime_error( "lost" ); } );
    }
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "priority >= 0 && priority < Vorl::PRIORITY_COUNT", "ERROR: task failed: lost" } ) );
}
