#include <vorl/base/LogicTimer.h>

#include <limits>

#include <gtest/gtest.h>

#include <vorl/io/MemoryStream.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/BinarySerializer.h>

using namespace Vorl;

TEST( StoredLogicTimer, GoesOnWhereItWasWhateverTheClockShows )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    Vector<LogicTimer> timers( 2, LogicTimer( 3 ) );
    timers[1].limit = std::numeric_limits<std::int64_t>::max();
    LogicTimer::Advance( 1'000'000 );
    MemoryStream stream;
    ASSERT_TRUE(
        BinarySerializer( stream, SerializationArchive::Mode::Writing ).Serialize( "timers", timers ) );

    LogicTimer::Advance( 3'600'000'000 );
    stream.Seek( 0, SeekOrigin::Start );
    Vector<LogicTimer> loaded;
    ASSERT_TRUE(
        BinarySerializer( stream, SerializationArchive::Mode::Reading ).Serialize( "timers", loaded ) );
    EXPECT_EQ( loaded[0].start, LogicTimer::Now() - 1'000'000 );
    EXPECT_EQ( loaded[0].limit, LogicTimer::Now() + 2'000'000 );
    EXPECT_EQ( loaded[1].limit, timers[1].limit );
}
