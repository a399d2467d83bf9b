#include <vorl/world/RunInParallel.h>

#include <latch>

#include <gmock/gmock.h>

#include <vorl/perf/Profiler.h>
#include <vorl/platform/Thread.h>
#include <zar/concurrent/Scheduler.h>

using namespace Vorl;

TEST( RunInParallel, TheProfilerSeesHelpersInTheCallersZone )
{
    struct Counter final : ProfilerPlugin
    {
        void BeginZone( const ProfilerZone& ) override { ++begun; }

        void EndZone( const ProfilerZone& ) override { ++ended; }

        std::atomic<int> begun = 0, ended = 0;
    } counter;

    const Scheduler workers;
    const int count = std::min( int( GetHardwareThreadCount() ), 4 );
    std::vector<std::string> zones( count );
    std::latch together( count );
    Profiler::Instance()->AddPlugin( &counter );
    {
        const ProfilerScope zone( "shared" );
        RunInParallel( count,
            [&]( std::size_t index )
            {
                together.arrive_and_wait();
                zones[index] = GetOpenProfilerZone() ? GetOpenProfilerZone()->name : "";
            } );
    }
    Profiler::Instance()->RemovePlugin( &counter );
    EXPECT_THAT( zones, testing::Each( "shared" ) );
    EXPECT_EQ( counter.begun, count );
    EXPECT_EQ( counter.ended, count );
    EXPECT_EQ( GetOpenProfilerZone(), nullptr );
}
