#include <platform/win32/Message.h>

#include <platform/win32/Host.h>
#include <platform/win32/Keyboard.h>
#include <platform/win32/Window.h>

namespace Win32
{
namespace
{

/// What a key types on a plain keyboard, 0 for nothing.
char16_t GetCharacter( const Host& host, WPARAM key )
{
    if ( key == VK_BACK || key == VK_TAB || key == VK_RETURN || key == VK_ESCAPE )
        return char16_t( key );
    if ( !host.typesText )
        return u'\0';
    const bool shift = host.keysSeen[VK_LSHIFT] || host.keysSeen[VK_RSHIFT];
    if ( key >= 'A' && key <= 'Z' )
        return char16_t( shift ? key : key - 'A' + 'a' );
    return ( key >= '0' && key <= '9' ) || key == VK_SPACE ? char16_t( key ) : u'\0';
}

} // namespace

bool PostMessageW( HWND window, unsigned message, WPARAM wParam, LPARAM lParam )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    if ( !host.windows.contains( window ) )
        return false;
    host.messages.push_back( { { window, message, wParam, lParam } } );
    return true;
}

void PostQuitMessage( int exitCode )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    host.exitCode = exitCode;
}

bool PeekMessageW( MSG* message )
{
    Host& host = GetHost();
    std::unique_lock lock( host.mutex );
    if ( host.messages.empty() && host.follow )
    {
        lock.unlock();
        host.follow();
        lock.lock();
    }
    if ( !host.messages.empty() )
    {
        const QueuedMessage& next = host.messages.front();
        *message = next;
        host.keysSeen[next.key] = next.down;
        host.messages.pop_front();
        return true;
    }
    if ( !host.exitCode )
        return false;
    *message = { nullptr, WM_QUIT, WPARAM( *host.exitCode ), 0 };
    host.exitCode.reset();
    return true;
}

LRESULT DispatchMessageW( const MSG* message )
{
    Host& host = GetHost();
    std::unique_lock lock( host.mutex );
    const auto window = host.windows.find( message->hwnd );
    if ( window == host.windows.end() )
        return 0;
    const WNDPROC procedure = window->second.procedure;
    lock.unlock();
    return procedure( message->hwnd, message->message, message->wParam, message->lParam );
}

bool TranslateMessage( const MSG* message )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    const char16_t character = message->message == WM_KEYDOWN ? GetCharacter( host, message->wParam ) : u'\0';
    if ( character )
        host.messages.push_front( { { message->hwnd, WM_CHAR, character, message->lParam } } );
    return character != 0;
}

LRESULT DefWindowProcW( HWND window, unsigned message, WPARAM, LPARAM )
{
    if ( message == WM_CLOSE )
        DestroyWindow( window );
    else if ( message == WM_WINDOWPOSCHANGED )
    {
        RECT area;
        GetClientRect( window, &area );
        const MSG size{ window, WM_SIZE, IsIconic( window ) ? SIZE_MINIMIZED : SIZE_RESTORED,
            MAKELPARAM( area.right, area.bottom ) };
        DispatchMessageW( &size );
    }
    return 0;
}

} // namespace Win32
