#include <vorl/application/ApplicationWin32.h>

#include <atomic>

#include <platform/win32/Message.h>
#include <platform/win32/Window.h>

#include <vorl/application/CrashHandler.h>
#include <vorl/log/DeveloperBox.h>

namespace Vorl
{

using namespace Win32;

/// The developer's boxes that are open, on whatever threads.
static constinit std::atomic<int> g_openBoxes = 0;

ApplicationWin32::ApplicationWin32( ApplicationDesc desc )
    : ApplicationAbstract( std::move( desc ) )
{
    SetDeveloperBoxOwner( &OwnDeveloperBox );
}

ApplicationWin32::~ApplicationWin32()
{
    // What outlives Shutdown ends here, while a crash is still reported. So do the others where it was never called.
    for ( const bool outlivesShutdown : { false, true } )
        EndModules( outlivesShutdown );
    m_window.Destroy();
    SetDeveloperBoxOwner( nullptr );
}

bool ApplicationWin32::Initialize( Vector<UtfString> arguments )
{
    if ( !ApplicationAbstract::Initialize( std::move( arguments ) ) )
        return false;
    m_crashHandler = MakeUnique<CrashHandler>( GetDesc().GetTitle(), m_window );
    StartModules( ApplicationStart::Initialize, ApplicationStart::Initialize );
    return true;
}

void ApplicationWin32::CreateAppWindow( UtfStringView title )
{
    m_window.Create( title, GetDesc().m_displaySize, &WindowProcedure );
}

const char* ApplicationWin32::OwnDeveloperBox( bool isOpen )
{
    g_openBoxes += isOpen ? 1 : -1;
    auto* application = static_cast<ApplicationWin32*>( Instance() );
    if ( !application )
        return "";
    if ( std::this_thread::get_id() == application->m_thread )
        application->MakeRoomForBoxes();
    else
        PostMessageW( application->m_window.handle, WindowWin32::cBoxMessage, 0, 0 );
    return application->GetDesc().m_revision.c_str();
}

void ApplicationWin32::MakeRoomForBoxes()
{
    const DisplaySize& size = GetDesc().m_displaySize;
    if ( g_openBoxes == 0 )
    {
        if ( std::exchange( m_hasMadeRoom, false ) )
            ShowWindow( m_window.handle, SW_RESTORE );
    }
    else if ( size.fullscreen && !size.borderless && ShowWindow( m_window.handle, SW_FORCEMINIMIZE ) )
        m_hasMadeRoom = true; // otherwise the user has minimised it
}

void ApplicationWin32::OnDisplaySize( const DisplaySize& size )
{
    GetDesc().m_displaySize = size;
    if ( g_openBoxes > 0 )
        MakeRoomForBoxes();
}

bool ApplicationWin32::HandleMessage()
{
    MSG message;
    if ( !m_window.handle || !PeekMessageW( &message ) )
        return false;
    if ( message.message == WM_QUIT )
        RequestExit( int( message.wParam ) );
    else
    {
        DispatchMessageW( &message );
        TranslateMessage( &message );
    }
    return true;
}

LRESULT ApplicationWin32::WindowProcedure( HWND window, unsigned message, WPARAM wParam, LPARAM lParam )
{
    return static_cast<ApplicationWin32*>( Instance() )
        ->HandleWindowMessage( window, message, wParam, lParam );
}

LRESULT ApplicationWin32::HandleWindowMessage( HWND window, unsigned message, WPARAM wParam, LPARAM lParam )
{
    switch ( message )
    {
    case WM_SETFOCUS:
        m_window.hasFocus = true;
        break;
    case WM_KILLFOCUS:
        m_window.hasFocus = false;
        break;
    case WM_CLOSE:
        RequestExit();
        return 0;
    case WM_SYSCOMMAND:
        // No screen saver while the application runs.
        if ( const WPARAM command = wParam & 0xFFF0; command == SC_SCREENSAVE || command == SC_MONITORPOWER )
            return 0;
        break;
    case WindowWin32::cDisplaySizeMessage:
        OnDisplaySize( *UniquePtr<DisplaySize>( reinterpret_cast<DisplaySize*>( lParam ) ) );
        return 0;
    case WindowWin32::cBoxMessage:
        MakeRoomForBoxes();
        return 0;
    }
    for ( const UniquePtr<ApplicationModule>& module : m_modules )
        if ( module && !module->HandleWindowMessage( window, message, wParam, lParam ) )
            return 0;
    return DefWindowProcW( window, message, wParam, lParam );
}

} // namespace Vorl
