#include <platform/win32/Host.h>

#include <algorithm>

#include <platform/win32/Keyboard.h>

namespace Win32
{
namespace
{

/// A mouse button: its messages, and what their first parameter holds in its high half.
struct Button
{
    unsigned key;
    unsigned down;
    unsigned up;
    unsigned extra;
};

constexpr Button cButtons[] = {
    { VK_LBUTTON, WM_LBUTTONDOWN, WM_LBUTTONUP, 0 },
    { VK_RBUTTON, WM_RBUTTONDOWN, WM_RBUTTONUP, 0 },
    { VK_MBUTTON, WM_MBUTTONDOWN, WM_MBUTTONUP, 0 },
    { VK_XBUTTON1, WM_XBUTTONDOWN, WM_XBUTTONUP, XBUTTON1 },
    { VK_XBUTTON2, WM_XBUTTONDOWN, WM_XBUTTONUP, XBUTTON2 },
};

/// Keys with two sides are told apart by the key table alone; messages name the one that both stand for.
unsigned GetGenericKey( unsigned key )
{
    return key >= VK_LSHIFT && key <= VK_RMENU ? VK_SHIFT + ( key - VK_LSHIFT ) / 2 : key;
}

LPARAM GetMouseParameter( const Host& host, HWND window )
{
    const RECT area = host.windows.at( window ).GetClientArea();
    return MAKELPARAM( host.mouse.x - area.left, host.mouse.y - area.top );
}

void ChangeKey( Host& host, unsigned key, bool down )
{
    const std::lock_guard lock( host.mutex );
    const bool wasDown = std::exchange( host.keysDown.at( key ), down );
    QueuedMessage message;
    message.key = key;
    message.down = down;

    const auto button = std::ranges::find( cButtons, key, &Button::key );
    if ( button != std::end( cButtons ) )
    {
        message.hwnd = host.FindWindowUnderMouse();
        message.message = down ? button->down : button->up;
        message.wParam = WPARAM( button->extra ) << 16;
        if ( message.hwnd )
            message.lParam = GetMouseParameter( host, message.hwnd );
    }
    else
    {
        const unsigned generic = GetGenericKey( key );
        const bool alt = host.keysDown[VK_LMENU] || host.keysDown[VK_RMENU];
        const bool system = alt || generic == VK_MENU || key == VK_F10;
        message.hwnd = host.focus;
        message.message = system ? ( down ? WM_SYSKEYDOWN : WM_SYSKEYUP ) : ( down ? WM_KEYDOWN : WM_KEYUP );
        message.wParam = generic;
        message.lParam = ( wasDown ? 1 << 30 : 0 ) | ( alt ? 1 << 29 : 0 ) | 1;
    }
    host.messages.push_back( message );
}

} // namespace

Bitmap::Bitmap( int width, int height )
    : width( std::max( width, 0 ) )
    , height( std::max( height, 0 ) )
    , pixels( std::size_t( this->width ) * std::size_t( this->height ) )
{
}

RECT Host::Window::GetClientArea() const
{
    if ( minimized )
        return {};
    RECT frame;
    AdjustWindowRectEx( &frame, style, false, exStyle );
    return { outside.left - frame.left, outside.top - frame.top, outside.right - frame.right,
        outside.bottom - frame.bottom };
}

void Host::PressKey( unsigned key )
{
    ChangeKey( *this, key, true );
}

void Host::ReleaseKey( unsigned key )
{
    ChangeKey( *this, key, false );
}

HWND Host::FindWindowUnderMouse() const
{
    if ( capture )
        return capture;
    const auto isBelow = [this]( HWND window )
    {
        const auto found = windows.find( window );
        if ( found == windows.end() )
            return false;
        const RECT area = found->second.GetClientArea();
        return mouse.x >= area.left && mouse.x < area.right && mouse.y >= area.top && mouse.y < area.bottom;
    };
    if ( isBelow( focus ) )
        return focus;
    for ( const auto& [window, state] : windows )
        if ( isBelow( window ) )
            return window;
    return nullptr;
}

void Host::MoveMouse( int x, int y )
{
    const std::lock_guard lock( mutex );
    const RECT area = cursorClip.value_or( RECT{ 0, 0, screen.width, screen.height } );
    mouse.x = std::max( std::min( x, area.right - 1 ), area.left );
    mouse.y = std::max( std::min( y, area.bottom - 1 ), area.top );

    const HWND window = FindWindowUnderMouse();
    if ( leaveWatcher && leaveWatcher != window )
        PostMessageW( std::exchange( leaveWatcher, nullptr ), WM_MOUSELEAVE, 0, 0 );
    if ( window )
        PostMessageW( window, WM_MOUSEMOVE, 0, GetMouseParameter( *this, window ) );
}

void Host::Reset()
{
    const std::lock_guard lock( mutex );
    windows.clear();
    focus = capture = leaveWatcher = nullptr;
    std::ranges::fill( screen.pixels, 0 );
    monitors.assign( 1, {} );
    messages.clear();
    exitCode.reset();
    keysDown = keysSeen = {};
    processedKey = 0;
    mouse = {};
    cursor = nullptr;
    cursorClip.reset();
    clipboardText.reset();
    clipboardTaken = false;
}

Host& GetHost()
{
    // Never destroyed: threads and static destructors may still ask for it.
    static Host& s_host = *new Host;
    return s_host;
}

} // namespace Win32
