#include "TestApplication.h"

#include <csignal>
#include <filesystem>
#include <thread>

#include <sys/wait.h>
#include <unistd.h>

#include <gmock/gmock.h>

#include <support/WholeFiles.h>
#include <vorl/application/CrashHandler.h>
#include <vorl/concurrent/TaskScheduler.h>

using namespace Vorl;

namespace
{

[[gnu::noinline]] int RecurseForEver( volatile int* number )
{
    volatile int further[1000]{ *number + 1 };
    return *number < 0 ? 0 : RecurseForEver( further ) + further[0];
}

struct CrashCase
{
    const char* name;
    void ( *crash )();
    const char* cause;
    const char* place = "CrashHandlerTest.cpp:";

    friend void PrintTo( const CrashCase& test, std::ostream* out ) { *out << test.name; }
};

/// The stack begins in the function that has crashed.
constexpr const char* cFirst = "Trace:\nCrashHandlerTest.cpp:";
#ifdef __SANITIZE_THREAD__
constexpr const char* cFirstOfSignal = "CrashHandlerTest.cpp:"; // the sanitizer's own handler comes before it
#else
constexpr const char* cFirstOfSignal = cFirst;
#endif

/// Every crash happens in a frame of a real process.
const CrashCase cCrashes[] = {
    { "Abort", [] { VORL_ABORT( "The world is gone" ); }, "Abort: The world is gone", cFirst },
    { "Exception", [] { std::thread( [] { throw std::out_of_range( "row 7" ); } ).join(); },
        "Abort: Unhandled exception: row 7" },
    { "NullPointer", [] { *std::vector<volatile int*>( 1 )[0] = 1; },
        "Signal: Segmentation fault at address 0x0", cFirstOfSignal },
    { "StackOverflow",
        []
        {
            volatile int number = 0;
            RecurseForEver( &number );
        },
        "Signal: Segmentation fault" },
    { "StackOverflowInATask",
        []
        {
            RunTaskAsync( PRIORITY_HIGH,
                []
                {
                    volatile int number = 0;
                    RecurseForEver( &number );
                } )
                .get();
        },
        "Thread: Task " },
    { "InATask",
        []
        {
            RunTaskAsync( PRIORITY_HIGH,
                []
                {
                    std::raise( SIGFPE );
                    asm( "" ); // the function stays on the stack
                } )
                .get();
        },
        "Thread: Task " },
};

class CrashHandlerTest : public testing::TestWithParam<CrashCase>
{
};

[[gnu::noinline]] void DrawFrame( const CrashCase& crash )
{
    crash.crash();
    asm( "" ); // the frame stays on the stack
}

} // namespace

TEST_P( CrashHandlerTest, LeavesAReport )
{
    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    const auto run = []
    {
        TestApplication::Execute(
            []( TestApplication& application )
            {
                application.CreateAppWindow( "" );
                LogWithLocation( "the last words" );
            },
            []( TestApplication& ) { DrawFrame( GetParam() ); } );
    };
    EXPECT_EXIT(
        run(), []( int status ) { return !WIFEXITED( status ) || WEXITSTATUS( status ) != 0; },
        "A report is in .*/crash_info/.*txt" );

    std::map<std::string, std::string> files;
    for ( const auto& file :
        std::filesystem::directory_iterator( home / "Documents/TestApplication/crash_info" ) )
        files[file.path().extension()] = ReadWholeFile( file );
    EXPECT_THAT( files[".txt"], testing::HasSubstr( "TestApplication rev: 7\n" ) );
    EXPECT_THAT( files[".txt"], testing::HasSubstr( GetParam().cause ) );
    EXPECT_THAT( files[".txt"], testing::HasSubstr( GetParam().place ) );
    EXPECT_THAT( files[".log"], testing::HasSubstr( "the last words" ) );
    EXPECT_EQ( files[".bmp"].size(), 54u + 1280 * 720 * 4 );
}

INSTANTIATE_TEST_SUITE_P(
    , CrashHandlerTest, testing::ValuesIn( cCrashes ), []( const auto& test ) { return test.param.name; } );

TEST( CrashHandler, TellsWhatItCannotWrite )
{
    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    const auto run = [&]
    {
        TestApplication::Execute( {},
            [&]( TestApplication& )
            {
                std::filesystem::remove_all( home / "Documents/TestApplication/crash_info" );
                std::ofstream( home / "Documents/TestApplication/crash_info" ) << "not a folder";
                VORL_ABORT( "The world is gone" );
            } );
    };
    EXPECT_DEATH( run(), "No report could be written to .*: The world is gone.*Trace:" );
}

TEST( CrashHandler, ReportsCrashesAtTheVeryEnd )
{
    struct Lights final : ApplicationModule
    {
        ~Lights() override { VORL_ABORT( "The lights stay on" ); }
    };

    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    const auto run = []
    {
        TestApplication::Execute(
            []( TestApplication& application )
            {
                application.SetModule( ApplicationPlace::Lighting, MakeUnique<Lights>() );
                application.RequestExit();
            },
            {} );
    };
    EXPECT_DEATH( run(), "A report is in .*/crash_info/.*txt" );
}

TEST( CrashHandler, LetsForkedProcessesEnd )
{
    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    TestApplication::Execute(
        []( TestApplication& application )
        {
            const pid_t child = fork();
            if ( child == 0 )
            {
                alarm( 20 );
                std::abort();
            }
            int status = 0;
            waitpid( child, &status, 0 );
            EXPECT_EQ( WTERMSIG( status ), SIGABRT );
            application.RequestExit();
        },
        {} );
    EXPECT_TRUE( std::filesystem::is_empty( home / "Documents/TestApplication/crash_info" ) );
}
