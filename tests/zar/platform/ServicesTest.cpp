#include <ctime>
#include <thread>

#include <gtest/gtest.h>
#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <platform/win32/Host.h>
#include <platform/win32/Package.h>

#include <vorl/platform/Clipboard.h>
#include <vorl/platform/LocalTime.h>
#include <vorl/platform/PackageIdentity.h>
#include <vorl/platform/Stopwatch.h>
#include <vorl/platform/Thread.h>

using namespace Vorl;

TEST( Stopwatch, MeasuresLapsAndSpans )
{
    using namespace std::chrono_literals;
    Stopwatch watch;
    watch.Start();
    std::this_thread::sleep_for( 20ms );
    watch.Stop();
    EXPECT_GE( watch.GetElapsedSeconds(), 0.02f );
    EXPECT_GE( watch.Lap(), 0.02f );
    EXPECT_LT( watch.GetElapsedSeconds(), 0.0f ); // the lap started anew after the stop

    std::this_thread::sleep_for( 5ms );
    const float second = watch.Lap();
    EXPECT_GE( second, 0.005f );
    watch.Stop();
    EXPECT_LT( watch.GetElapsedSeconds(), second );
}

TEST( LocalTime, FollowsTheTimeZone )
{
    const auto secondsOfDay = []( const char* zone )
    {
        setenv( "TZ", zone, 1 );
        tzset();
        int hours, minutes, seconds;
        GetLocalTimeOfDay( hours, minutes, seconds );
        return ( hours * 60 + minutes ) * 60 + seconds;
    };
    constexpr int cDay = 24 * 60 * 60;
    const int west = secondsOfDay( "AAA+3" );
    const int east = secondsOfDay( "BBB-2:30" );
    EXPECT_NEAR( ( east - west + cDay ) % cDay, 5.5 * 60 * 60, 2 );
    unsetenv( "TZ" );
    tzset();
}

TEST( Thread, HasANameAndAPriority )
{
    EXPECT_GE( GetHardwareThreadCount(), 1u );
    const int before = getpriority( PRIO_PROCESS, id_t( gettid() ) );
    char name[16];
    int niceness[3];
    std::thread(
        [&]
        {
            SetCurrentThreadName( "AudioLoaderWorker" );
            pthread_getname_np( pthread_self(), name, sizeof( name ) );
            int* next = niceness;
            for ( const auto priority :
                { ThreadPriority::Normal, ThreadPriority::Lowest, ThreadPriority( 7 ) } )
            {
                SetThreadPriorityLevel( pthread_self(), priority );
                *next++ = getpriority( PRIO_PROCESS, id_t( gettid() ) );
            }
        } )
        .join();
    EXPECT_STREQ( name, "AudioLoaderWork" );
    EXPECT_LE( niceness[0], before );
    EXPECT_GE( niceness[1], 10 );
    EXPECT_EQ( niceness[2], niceness[1] );
    EXPECT_EQ( getpriority( PRIO_PROCESS, id_t( gettid() ) ), before );
}

TEST( Clipboard, GivesItsTextUnlessAnotherProgramHasIt )
{
    Win32::Host& host = Win32::GetHost();
    host.Reset();
    UtfString text( "before" );
    EXPECT_FALSE( GetClipboardText( text ) );
    EXPECT_EQ( text, "before" );

    host.clipboardText = "Gr\xFC\xDF"
                         "e"; // not UTF-8, and none of our business
    EXPECT_TRUE( GetClipboardText( text ) );
    EXPECT_EQ( text, "Gr\xFC\xDF"
                     "e" );
    EXPECT_FALSE( host.clipboardTaken );

    host.clipboardTaken = true;
    EXPECT_FALSE( GetClipboardText().has_value() );
    EXPECT_TRUE( host.clipboardTaken );
    host.Reset();
}

TEST( PackageIdentity, IsThatOfTheProcess )
{
    EXPECT_FALSE( IsPackaged() );
    Win32::SetHasPackage( true );
    EXPECT_TRUE( IsPackaged() );
    Win32::SetHasPackage( false );
}
