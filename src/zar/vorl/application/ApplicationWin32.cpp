#include <vorl/application/ApplicationWin32.h>

#include <platform/win32/Message.h>
#include <platform/win32/Window.h>

#include <vorl/application/CrashHandler.h>
#include <vorl/log/DeveloperBox.h>

namespace Vorl
{

using namespace Win32;

namespace
{
/// Titles the developer's boxes, which a full-screen window would hide.
const char* PrepareDeveloperBox()
{
    auto* application = static_cast<ApplicationWin32*>( ApplicationAbstract::Instance() );
    if ( !application )
        return "";
    const ApplicationDesc& desc = application->GetDesc();
    if ( application->GetWindow().handle && desc.m_displaySize.fullscreen && !desc.m_displaySize.borderless )
        ShowWindow( application->GetWindow().handle, SW_FORCEMINIMIZE );
    return desc.m_revision.c_str();
}
} // namespace

ApplicationWin32::ApplicationWin32( ApplicationDesc desc )
    : ApplicationAbstract( std::move( desc ) )
{
    SetDeveloperBoxOwner( &PrepareDeveloperBox );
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

void ApplicationWin32::OnDisplaySize( const DisplaySize& size )
{
    GetDesc().m_displaySize = size;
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
    }
    for ( const UniquePtr<ApplicationModule>& module : m_modules )
        if ( module && !module->HandleWindowMessage( window, message, wParam, lParam ) )
            return 0;
    return DefWindowProcW( window, message, wParam, lParam );
}

} // namespace Vorl
