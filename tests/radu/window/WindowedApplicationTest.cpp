#include <gmock/gmock.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include <contrib/ogre/render/RenderBackend.h>
#include <platform/com/Object.h>
#include <platform/gpu/Machine.h>
#include <platform/win32/Host.h>
#include <vorl/window/WindowedApplication.h>

using namespace Vorl;

namespace
{

/// Takes one step in each frame, and then ends.
struct Program final : WindowedApplication
{
    using Step = std::function<void( Program& )>;

    Program( DisplaySize size, RenderSettings settings, std::deque<Step> steps )
        : WindowedApplication( { "Windowed", "", size }, std::move( settings ) )
        , steps( std::move( steps ) )
    {
    }

    void Work() override {}

    bool UsesImages() const override { return false; }

    void OnFrame( float ) override
    {
        GetRenderBackend().beginFrame();
        steps.front()( *this );
        GetRenderWindow().swapBuffers( 0 );
        steps.pop_front();
        if ( steps.empty() )
            RequestExit();
    }

    std::deque<Step> steps;
};

struct WindowedApplicationTest : testing::TestWithParam<const char*>
{
    WindowedApplicationTest()
    {
        setenv( "HOME", ( home / "" ).c_str(), true );
        machine.Reset();
        host.Reset();
        host.monitors[0].area = { 0, 0, 200, 100 };
    }

    void Run( DisplaySize size, RenderSettings settings, std::deque<Program::Step> steps )
    {
        EXPECT_EQ(
            RunApplication( MakeUnique<Program>( size, std::move( settings ), std::move( steps ) ), {} ), 0 );
        EXPECT_EQ( Ogre::RenderBackend::getActive(), nullptr );
        EXPECT_EQ( Com::g_liveObjects, 0 );
        EXPECT_THAT( machine.TakeComplaints(), testing::IsEmpty() );
    }

    ReportRecorder reports;
    TemporaryFolder home;
    Gpu::Machine& machine = Gpu::GetMachine();
    Win32::Host& host = Win32::GetHost();
};

} // namespace

TEST_P( WindowedApplicationTest, TakesTheChosenCardAndFollowsTheWindowsSize )
{
    machine.cards.emplace_back().name = L"Other";
    machine.cards[1].dedicatedMemory /= 2;
    const std::string name = GetParam() == std::string( "dx12" ) ? "dx12" : "dx11";
    Run( { 64, 32 }, { GetParam(), 1, "Other" },
        { [&]( Program& program )
            {
                const Win32::HWND handle = program.GetWindow().handle;
                EXPECT_EQ( Ogre::RenderBackend::getActive()->getCapabilities().deviceName, "Other" );
                EXPECT_EQ( host.windows.at( handle ).title,
                    u"Windowed " + std::u16string( name.begin(), name.end() ) );
                const Win32::RECT place = host.windows.at( handle ).outside;
                Win32::SetWindowPos(
                    handle, nullptr, 0, 0, place.right - place.left + 10, place.bottom - place.top, 0 );
                Win32::ShowWindow( handle, Win32::SW_FORCEMINIMIZE );
            },
            []( Program& program )
            {
                EXPECT_EQ( program.GetRenderWindow().getWidth(), 74u );
                EXPECT_FALSE( program.GetRenderWindow().isVisible() );
                program.GetRenderWindow().resize( 50, 30, false, false );
            },
            []( Program& program )
            {
                EXPECT_EQ( program.GetDesc().m_displaySize.width, 74 );
                EXPECT_EQ( program.GetRenderWindow().getWidth(), 50u );
            },
            [&]( Program& program )
            {
                Win32::ShowWindow( program.GetWindow().handle, Win32::SW_RESTORE );
                const Win32::RECT area = host.windows.at( program.GetWindow().handle ).GetClientArea();
                EXPECT_EQ( std::pair( area.right - area.left, area.bottom - area.top ), std::pair( 50, 30 ) );
                program.GetRenderWindow().setSize( 20, 20 );
            },
            []( Program& ) {} } ); // whose message comes after the last frame
}

TEST_P( WindowedApplicationTest, KeepsItsResolutionOnADisplayOfItsOwnThroughChangesOfFocus )
{
    Run( { 64, 32, true }, { GetParam() },
        { []( Program& ) { Win32::SetFocus( nullptr ); },
            []( Program& program )
            {
                Win32::ShowWindow( program.GetWindow().handle, Win32::SW_RESTORE );
                Win32::SetFocus( program.GetWindow().handle );
            },
            [&]( Program& program )
            {
                EXPECT_EQ( program.GetRenderWindow().getWidth(), 64u );
                EXPECT_EQ( host.windows.at( program.GetWindow().handle ).outside, host.monitors[0].area );
                program.GetRenderWindow().resize( 50, 20, false, false );
            },
            []( Program& ) {},
            []( Program& program )
            {
                const DisplaySize size = program.GetDesc().m_displaySize;
                EXPECT_EQ( std::pair( size.width, size.fullscreen ), std::pair( 50, false ) );
            } } );
}

INSTANTIATE_TEST_SUITE_P(, WindowedApplicationTest, testing::Values( "other", "dx12" ),
    []( const auto& test ) { return test.param; } );
