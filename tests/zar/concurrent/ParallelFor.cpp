#include "Scheduler.h"

#include <atomic>
#include <mutex>
#include <numeric>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/concurrent/ParallelFor.h>
#include <vorl/platform/Thread.h>

using namespace Vorl;

namespace
{
/// Runs tasks at once, and separates what they write.
struct SeparatingExecutor final : Executor
{
    void submit( work&& task ) override
    {
        text += '|';
        task();
    }

    void close() override {}

    bool closed() override { return false; }

    bool try_executing_one() override { return false; }

    std::string text;
};
} // namespace

TEST( ParallelFor, CutsRangesByGrain )
{
    const struct
    {
        std::int64_t first, last;
        std::uint64_t grain;
        const char* ranges;
    } cases[] = {
        { 0, 10, 4, "|0123|456|789" },
        { 5, 8, 1, "|5|6|7" },
        { 0, 3, 100, "|012" },
        { 0, 2, 0, "|0|1" },
        { 7, 7, 1, "" },
    };

    for ( const auto& test : cases )
    {
        SeparatingExecutor executor;
        collect::Futures futures;
        const auto write = [&]( std::int64_t index ) { executor.text += std::to_string( index ); };
        async_parallel_for_impl( futures, test.first, test.last, write, test.grain, executor );
        EXPECT_EQ( executor.text, test.ranges );
    }
}

TEST( ParallelFor, CutsRangesByThreads )
{
    const std::int64_t threads = GetHardwareThreadCount();
    for ( const std::int64_t count : { std::int64_t( 0 ), std::int64_t( 1 ), threads, threads * 3 + 1 } )
    {
        collect::Futures futures;
        std::int64_t passes = 0;
        const auto pass = [&]( std::int64_t ) { ++passes; };
        async_parallel_for_impl( std::int64_t( 0 ), count, pass, GetInlineExecutor(), futures );
        EXPECT_EQ( passes, count );
        EXPECT_EQ( futures.size(), std::size_t( std::min( count, threads ) ) );
    }
}

TEST( ParallelFor, ReportsARangeThatEndsBeforeItBegins )
{
    ReportRecorder reports;
    collect::Futures futures;
    async_parallel_for_impl(
        futures, 3, 1, []( std::int64_t ) { FAIL(); }, 1, GetInlineExecutor() );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "last >= it && _parallel_it_diff( it, last ) >= ( Int )n" } );
}

TEST( ParallelFor, ReachesEveryItemOnce )
{
    const Scheduler scheduler;
    Vector<int> items( 1000 );
    parallel_for(
        items.begin(), items.end(), []( int& item ) { ++item; }, GetDefaultTaskExecutor() );
    EXPECT_EQ( std::count( items.begin(), items.end(), 1 ), 1000 );
}

TEST( ParallelFor, ReportsFaultsAfterAllTasksHaveEnded )
{
    ReportRecorder reports;
    const Scheduler scheduler;
    std::atomic<int> done = 0;
    parallel_for(
        0, 2,
        [&]( int index )
        {
            if ( index == 0 )
                throw std::runtime_error( "decal 0" );
            ++done;
        },
        GetDefaultTaskExecutor() );
    EXPECT_EQ( done, GetHardwareThreadCount() > 1 ? 1 : 0 );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: task failed: decal 0" } );
}

TEST( ParallelFor, InsideTasksNeedsNoFreeWorker )
{
    const Scheduler scheduler( "1" );
    std::atomic<int> passes = 0;
    const auto inner = [&]( int ) { ++passes; };
    const auto outer = [&]( int ) { parallel_for( 0, 10, inner, GetDefaultTaskExecutor() ); };
    parallel_for( 0, 10, outer, GetDefaultTaskExecutor() );
    EXPECT_EQ( passes, 100 );
}
