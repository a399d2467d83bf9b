#include "TestApplication.h"

#include <semaphore>
#include <thread>

#include <gmock/gmock.h>

#include <platform/win32/Host.h>
#include <platform/win32/Keyboard.h>
#include <support/ReportRecorder.h>
#include <support/WholeFiles.h>

#include <vorl/base/LogicTimer.h>
#include <vorl/concurrent/TaskScheduler.h>
#include <vorl/log/DeveloperBox.h>
#include <vorl/perf/Profiler.h>

using namespace Vorl;

namespace
{

/// What happens to the application, as a text.
std::string g_events;

/// Takes some of the shell's places and tells what happens there.
template<char Name>
struct TestModule final : ApplicationModule
{
    TestModule() { g_events += { '+', Name }; }

    ~TestModule() override { g_events += { '-', Name }; }

    void Update( float ) override { g_events += Name; }

    bool HandleWindowMessage( Win32::HWND, unsigned message, Win32::WPARAM wParam, Win32::LPARAM ) override
    {
        if ( message == Win32::WM_KEYDOWN )
            g_events += { Name, ':', char( wParam ) };
        return message != Win32::WM_KEYDOWN;
    }

    static UniquePtr<ApplicationModule> Make() { return MakeUnique<TestModule>(); }
};

const bool s_filed[] = {
    FileApplicationModule( ApplicationPlace::FileSystem, &TestModule<'f'>::Make ),
    FileApplicationModule( ApplicationPlace::Input, &TestModule<'i'>::Make ),
    FileApplicationModule( ApplicationPlace::Actions, &TestModule<'a'>::Make ),
    FileApplicationModule( ApplicationPlace::Interface, &TestModule<'g'>::Make ),
    FileApplicationModule( ApplicationPlace::Video, &TestModule<'v'>::Make ),
    FileApplicationModule( ApplicationPlace::Lighting, &TestModule<'l'>::Make ),
    FileApplicationModule( ApplicationPlace::Console, &TestModule<'c'>::Make ),
};

struct Application : testing::Test
{
    Application()
    {
        setenv( "HOME", ( m_home / "" ).c_str(), true );
        Win32::GetHost().Reset();
        g_events.clear();
    }

    const TemporaryFolder m_home;
};

} // namespace

TEST_F( Application, StartsRunsAndEndsInOrder )
{
    int frames = 0;
    const int exitCode = TestApplication::Execute(
        []( TestApplication& application )
        {
            g_events += " work ";
            application.SetModule( ApplicationPlace::Sound, TestModule<'s'>::Make() );
        },
        [&]( TestApplication& application )
        {
            g_events += " frame ";
            application.SetPaused( true );
            if ( ++frames == 2 )
                application.RequestExit();
        } );
    EXPECT_EQ( exitCode, 0 );
    EXPECT_EQ( g_events, "+f+i+a work +s+v+g+l+cfsiagvlc frame  frame -c-g-v-a-s-i-l-f" );
    EXPECT_EQ( ApplicationAbstract::Instance(), nullptr );
}

TEST_F( Application, EndsInOrderWhenAnExceptionPasses )
{
    const auto fail = []( TestApplication& ) { throw std::runtime_error( "a fault of the game" ); };
    EXPECT_THROW( TestApplication::Execute( []( TestApplication& ) {}, fail ), std::runtime_error );
    EXPECT_THAT( g_events, testing::EndsWith( "-c-g-v-a-i-l-f" ) );
}

TEST_F( Application, FirstStepDoesNotHoldTheStartUp )
{
    Stopwatch sinceStartUp;
    TestApplication::Execute(
        [&]( TestApplication& )
        {
            std::this_thread::sleep_for( std::chrono::milliseconds( 100 ) );
            sinceStartUp.Start();
        },
        [&]( TestApplication& application )
        {
            EXPECT_LE( application.GetLogicStep(), sinceStartUp.Lap() );
            application.RequestExit();
        } );
}

TEST_F( Application, FixedStepsGoOnWhileTheLogicClockIsHalted )
{
    struct Steps final : ApplicationModule
    {
        explicit Steps( std::vector<float>& steps )
            : steps( steps )
        {
        }

        void Update( float seconds ) override { steps.push_back( seconds ); }

        std::vector<float>& steps;
    };

    std::vector<float> steps;
    std::vector<std::int64_t> clock;
    const std::int64_t start = LogicTimer::Now();
    TestApplication::Execute(
        [&]( TestApplication& application )
        {
            application.SetFixedStep( 0.02f );
            application.SetModule( ApplicationPlace::Interface, MakeUnique<Steps>( steps ) );
        },
        [&]( TestApplication& application )
        {
            clock.push_back( LogicTimer::Now() - start );
            EXPECT_EQ( application.GetLogicStep(), clock.size() == 3 ? 0 : 0.02f );
            application.SetLogicHalted( clock.size() == 2 );
            if ( clock.size() == 4 )
                application.RequestExit();
        } );
    EXPECT_EQ( steps, std::vector( 4, 0.02f ) );
    EXPECT_THAT( clock, testing::ElementsAre( 20'000, 40'000, 40'000, 60'000 ) );
}

TEST_F( Application, EndsBeforeTheFirstFrameWhenItsWorkIsDone )
{
    const int exitCode = TestApplication::Execute(
        []( TestApplication& application )
        {
            application.RequestExit( 3 );
            application.RequestExit();
        },
        []( TestApplication& ) { FAIL(); } );
    EXPECT_EQ( exitCode, 3 );
    EXPECT_TRUE( Win32::GetHost().windows.empty() );
}

TEST_F( Application, EndsWhoeverAsksAndWhenever )
{
    for ( int delay = 0; delay < 50; ++delay )
    {
        auto application = MakeUnique<TestApplication>();
        application->frame = []( TestApplication& ) { RunTaskAsync( PRIORITY_LOW, [] {} ).get(); };
        std::thread asker(
            [&, pointer = application.get()]
            {
                std::this_thread::sleep_for( std::chrono::microseconds( delay * 20 ) );
                pointer->RequestExit();
            } );
        application->Initialize( {} );
        application->Run();
        asker.join();
        application->Shutdown();
    }
}

TEST_F( Application, GetsTheMessagesOfItsWindow )
{
    using namespace Win32;
    Host& host = GetHost();
    int frames = 0;
    TestApplication::Execute(
        []( TestApplication& application )
        {
            application.GetDesc().m_displaySize = { 800, 600 };
            application.CreateAppWindow( application.GetDesc().GetTitle() );
        },
        [&]( TestApplication& application )
        {
            const HWND window = application.GetWindow().handle;
            switch ( ++frames )
            {
            case 1:
                EXPECT_EQ( host.windows.at( window ).title, u"TestApplication rev: 7" );
                EXPECT_EQ( host.windows.at( window ).style, 0x12CA0000 );
                EXPECT_EQ( host.windows.at( window ).exStyle, 0x00040100 );
                EXPECT_EQ( host.windows.at( window ).GetClientArea().right, 960 + 400 );
                EXPECT_TRUE( application.GetWindow().hasFocus );
                g_events.clear();
                host.PressKey( 'K' );
                PostMessageW( window, WM_USER + 1, 0,
                    reinterpret_cast<LPARAM>( MakeUnique<DisplaySize>( 320, 200, true ).release() ) );
                PostMessageW( window, WM_KILLFOCUS, 0, 0 );
                break;
            case 2:
                EXPECT_EQ( g_events.substr( 0, 4 ), "f:Kf" ); // whoever takes it keeps it
                EXPECT_EQ( application.GetDesc().m_displaySize.width, 320 );
                EXPECT_FALSE( application.GetWindow().hasFocus );
                PostMessageW( window, WM_CLOSE, 0, 0 );
                break;
            default:
                FAIL();
            }
        } );
    EXPECT_EQ( frames, 2 );
    EXPECT_TRUE( host.windows.empty() );
}

TEST_F( Application, AFullScreenWindowIsMinimizedWhileDevelopersBoxesAreOpen )
{
    using namespace Win32;
    static HWND s_window;
    static std::counting_semaphore s_opened( 0 ), s_answers( 0 ), s_gone( 0 );
    const auto ask = [] { ShowAssertDialog( DeveloperBoxKind::Message, "", "", "" ); };
    const auto askElsewhere = [&]
    {
        ask();
        s_gone.release();
    };
    const DeveloperBoxPresenter former = SetDeveloperBoxPresenter(
        []( const DeveloperBox& box )
        {
            s_opened.release();
            s_answers.acquire();
            return box.buttons.data();
        } );
    std::vector<std::thread> others;
    int frames = 0;
    TestApplication::Execute(
        []( TestApplication& application )
        {
            application.GetDesc().m_displaySize = { 800, 600, true };
            application.CreateAppWindow( "" );
            s_window = application.GetWindow().handle;
        },
        [&]( TestApplication& application )
        {
            switch ( ++frames )
            {
            case 1:
                for ( int box = 0; box < 2; ++box )
                {
                    others.emplace_back( askElsewhere );
                    s_opened.acquire();
                }
                break;
            case 2:
            case 3:
                EXPECT_TRUE( IsIconic( s_window ) ) << frames;
                s_answers.release();
                s_gone.acquire();
                break;
            case 4:
            case 5:
                // The second time, the user has minimized it.
                EXPECT_EQ( IsIconic( s_window ), frames == 5 );
                s_answers.release();
                ask();
                s_opened.acquire();
                EXPECT_EQ( IsIconic( s_window ), frames == 5 );
                ShowWindow( s_window, SW_FORCEMINIMIZE );
                break;
            default:
                application.RequestExit();
            }
        } );
    for ( std::thread& other : others )
        other.join();
    SetDeveloperBoxPresenter( former );
}

TEST_F( Application, EndsWithTheCodeOfAQuitMessage )
{
    const int exitCode = TestApplication::Execute(
        []( TestApplication& application )
        {
            application.GetDesc().m_displaySize.borderless = true;
            application.CreateAppWindow( "" );
            EXPECT_EQ( Win32::GetHost().windows.at( application.GetWindow().handle ).style, 0x92000000 );
            Win32::PostQuitMessage( 5 );
        },
        []( TestApplication& ) { FAIL(); } );
    EXPECT_EQ( exitCode, 5 );
}

TEST_F( Application, RecordsItsRunWhenTold )
{
    const std::string path = m_home / "trace.json";
    setenv( "VORL_TRACE", path.c_str(), true );
    TestApplication::Execute( {}, []( TestApplication& application ) { application.RequestExit(); } );
    unsetenv( "VORL_TRACE" );
    const std::string trace = ReadWholeFile( path );
    EXPECT_THAT( trace, testing::HasSubstr( "\"name\":\"Frame\"" ) );
    EXPECT_THAT( trace, testing::HasSubstr( "\"name\":\"InputContext\"" ) );
}
