#include <limits>

#include <gtest/gtest.h>

#include <vorl/base/LogicTimer.h>
#include <vorl/base/Timer.h>

using namespace Vorl;

TEST( Timer, EndsAtItsLimit )
{
    Timer timer( 1 );
    EXPECT_FALSE( timer.Update( 0.5f ) );
    EXPECT_FALSE( timer.IsFinished() );
    EXPECT_TRUE( timer.Update( 0.5f ) );
    timer.Reset();
    EXPECT_FALSE( timer.IsFinished() );
    EXPECT_TRUE( Timer().IsFinished() );
}

TEST( LogicTimer, SpansMicrosecondsOfTheLogicClock )
{
    const std::int64_t before = LogicTimer::Now();
    LogicTimer::Advance( 20'000 );
    const LogicTimer timer( 2.5f );
    EXPECT_EQ( timer.start, before + 20'000 );
    EXPECT_EQ( timer.limit, timer.start + 2'500'000 );
    EXPECT_EQ( LogicTimer().limit, LogicTimer().start );
    EXPECT_GT( LogicTimer( std::numeric_limits<float>::infinity() ).limit, timer.limit );
}
