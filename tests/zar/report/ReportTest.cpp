#include <atomic>
#include <thread>

#include <unistd.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/report/Message.h>
#include <vorl/report/ReadingScope.h>

using namespace Vorl;

namespace
{

struct Heard
{
    Report::Kind kind;
    std::string text;
    std::string location;

    bool operator==( const Heard& ) const = default;
};

/// Listens as a log window does.
struct Ear
{
    std::vector<Heard> heard;

    Ear() { AddReportListener( &Listen, this ); }

    ~Ear() { RemoveReportListener( &Listen, this ); }

    static void Listen( const Report& report, void* context )
    {
        static_cast<Ear*>( context )->heard.push_back( { report.kind, report.text, report.location } );
        LogWithoutLocation( "heard" ); // must not come back here
    }
};

} // namespace

TEST( Report, ListenersLearnTextAndPlace )
{
    ReportRecorder reports;
    Ear ear;

    const int line = __LINE__;
    VORL_ASSERT( 1 > 2 );
    Assert( nullptr );
    LogWithLocation( "with" );
    LogWithoutLocation( "without" );
    EXPECT_THROW( VORL_ABORT( "end" ), AbortReported );
    Assert( "nowhere", std::source_location() );

    using Kind = Report::Kind;
    const auto place = [&]( int offset )
    { return std::string( Message( "tests/zar/report/ReportTest:", line + offset ) ); };
    EXPECT_EQ( ear.heard, ( std::vector<Heard>{
                              { Kind::Assertion, "1 > 2", place( 1 ) },
                              { Kind::Assertion, "", place( 2 ) },
                              { Kind::Line, "with", place( 3 ) },
                              { Kind::Line, "without", "" },
                              { Kind::Abort, "end", place( 5 ) },
                              { Kind::Assertion, "nowhere", "" },
                          } ) );
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ "1 > 2", "", "nowhere" } ) );
}

TEST( Report, RemovingAListenerWaitsForIt )
{
    ReportRecorder reports;

    struct Slow
    {
        std::atomic<bool> entered = false;
        std::atomic<bool> left = false;
    } slow;

    const ReportListener listener = []( const Report&, void* context )
    {
        auto* slow = static_cast<Slow*>( context );
        slow->entered = true;
        std::this_thread::sleep_for( std::chrono::milliseconds( 50 ) );
        slow->left = true;
    };
    AddReportListener( listener, &slow );
    std::thread reporter( [] { LogWithoutLocation( "slow" ); } );
    while ( !slow.entered )
        std::this_thread::yield();
    RemoveReportListener( listener, &slow );
    EXPECT_TRUE( slow.left );
    reporter.join();
}

TEST( Report, LinesSayWhatTheirThreadReads )
{
    ReportRecorder reports;
    testing::internal::CaptureStdout();
    {
        const ReadingScope outer( "orc.blueprint" );
        {
            const ReadingScope inner( "teams.kvp", " of ", 2 );
            LogWithoutLocation( "inside" );
        }
        Assert( "behind" );
        std::thread( [] { LogWithoutLocation( "elsewhere" ); } ).join();
    }
    LogWithoutLocation( "outside" );
    std::fflush( stdout );
    EXPECT_THAT( testing::internal::GetCapturedStdout(),
        testing::MatchesRegex( "[0-9:]+: teams.kvp of 2: inside\n"
                               "[0-9:]+: tests[^ ]+ - orc.blueprint: VORL_ASSERT. behind .\n"
                               "[0-9:]+: elsewhere\n"
                               "[0-9:]+: outside\n" ) );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "behind" } );
    EXPECT_EQ( reports.TakeLines(), ( Texts{ "inside", "elsewhere", "outside" } ) );
}

TEST( ReportDeathTest, AnAbortEndsTheProcessAsCrashed )
{
    const auto abort = []
    {
        SetDeveloperBoxPresenter( nullptr );
        dup2( STDERR_FILENO, STDOUT_FILENO );
        VORL_ABORT( "no way on" );
    };
    EXPECT_EXIT( abort(), testing::KilledBySignal( SIGABRT ),
        R"(^[0-9]{2}:[0-9]{2}:[0-9]{2}: tests/zar/report/ReportTest:[0-9]+ - VORL_ABORT\( no way on \))" );
}

TEST( Message, JoinsTextsAndNumbers )
{
    const std::string longText( 1000, 'x' );
    const char* none = nullptr;
    EXPECT_STREQ( Message( "a", 'b', std::string( "c" ), -1, 18446744073709551615u, 0.1f, 1e10, true, none ),
        "abc-1184467440737095516150.11e+101" );
    EXPECT_EQ( Message( longText, "|", longText ).View(), longText + "|" + longText );
    EXPECT_STREQ( Message( reinterpret_cast<void*>( 0xABC ) ), "0xabc" );
}
