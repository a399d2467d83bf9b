#include <platform/win32/Window.h>

#include <platform/win32/Host.h>

namespace Win32
{
namespace
{

// The frame of a window with a caption.
constexpr int cBorder = 8;
constexpr int cCaption = 23;

/// Does something with a window's state; answers false when there is no such window.
template<class Function>
bool WithWindow( HWND window, Function&& function )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    const auto found = host.windows.find( window );
    if ( found == host.windows.end() )
        return false;
    function( found->second );
    return true;
}

void Send( HWND window, unsigned message, WPARAM wParam = 0, LPARAM lParam = 0 )
{
    const MSG sent{ window, message, wParam, lParam };
    DispatchMessageW( &sent );
}

void SendSize( HWND window )
{
    RECT area;
    GetClientRect( window, &area );
    Send( window, WM_SIZE, IsIconic( window ) ? SIZE_MINIMIZED : SIZE_RESTORED,
        MAKELPARAM( area.right, area.bottom ) );
}

} // namespace

HWND CreateWindowExW( unsigned exStyle, WNDPROC procedure, const char16_t* title, unsigned style, int x,
    int y, int width, int height )
{
    static std::uintptr_t s_lastHandle = 0;
    Host& host = GetHost();
    std::unique_lock lock( host.mutex );
    const HWND window = reinterpret_cast<HWND>( ++s_lastHandle );
    host.windows[window] = { procedure, title, style, exStyle, { x, y, x + width, y + height }, false };
    lock.unlock();

    Send( window, WM_CREATE );
    if ( style & WS_VISIBLE )
    {
        SendSize( window );
        SetFocus( window );
    }
    return window;
}

bool DestroyWindow( HWND window )
{
    Host& host = GetHost();
    if ( host.focus == window )
        SetFocus( nullptr );
    Send( window, WM_DESTROY );
    const std::lock_guard lock( host.mutex );
    for ( HWND* holder : { &host.capture, &host.leaveWatcher } )
        if ( *holder == window )
            *holder = nullptr;
    std::erase_if( host.messages, [window]( const MSG& message ) { return message.hwnd == window; } );
    return host.windows.erase( window ) != 0;
}

bool ShowWindow( HWND window, ShowCommand command )
{
    const bool minimize = command == SW_FORCEMINIMIZE;
    bool wasVisible = false;
    WithWindow(
        window, [&]( Host::Window& state ) { wasVisible = !std::exchange( state.minimized, minimize ); } );
    if ( minimize == wasVisible )
    {
        SendSize( window );
        SetFocus( minimize ? nullptr : window );
    }
    return wasVisible;
}

bool IsIconic( HWND window )
{
    bool minimized = false;
    WithWindow( window, [&]( const Host::Window& state ) { minimized = state.minimized; } );
    return minimized;
}

HWND SetFocus( HWND window )
{
    Host& host = GetHost();
    std::unique_lock lock( host.mutex );
    const HWND previous = std::exchange( host.focus, window );
    lock.unlock();
    if ( previous != window )
    {
        Send( previous, WM_KILLFOCUS );
        Send( window, WM_SETFOCUS );
    }
    return previous;
}

unsigned SetWindowLongW( HWND window, WindowLong index, unsigned value )
{
    WithWindow( window, [&]( Host::Window& state )
        { std::swap( index == GWL_STYLE ? state.style : state.exStyle, value ); } );
    return value;
}

bool SetWindowPos( HWND window, HWND, int x, int y, int width, int height, unsigned )
{
    if ( !WithWindow( window,
             [&]( Host::Window& state ) {
                 state.outside = { x, y, x + width, y + height };
             } ) )
        return false;
    const WINDOWPOS position{ x, y, width, height };
    Send( window, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>( &position ) );
    return true;
}

bool AdjustWindowRectEx( RECT* rectangle, unsigned style, bool, unsigned )
{
    if ( ( style & WS_CAPTION ) == WS_CAPTION )
    {
        rectangle->left -= cBorder;
        rectangle->top -= cBorder + cCaption;
        rectangle->right += cBorder;
        rectangle->bottom += cBorder;
    }
    return true;
}

bool GetClientRect( HWND window, RECT* rectangle )
{
    return WithWindow( window,
        [rectangle]( const Host::Window& state )
        {
            const RECT area = state.GetClientArea();
            *rectangle = { 0, 0, area.right - area.left, area.bottom - area.top };
        } );
}

bool ClientToScreen( HWND window, POINT* point )
{
    return WithWindow( window,
        [point]( const Host::Window& state )
        {
            const RECT area = state.GetClientArea();
            point->x += area.left;
            point->y += area.top;
        } );
}

bool GetWindowInfo( HWND window, WINDOWINFO* info )
{
    return WithWindow( window,
        [info]( const Host::Window& state ) {
            *info = { state.outside, state.GetClientArea(), state.style, state.exStyle };
        } );
}

int GetSystemMetrics( SystemMetric index )
{
    const Bitmap& screen = GetHost().screen;
    return index == SM_CXSCREEN ? screen.width : screen.height;
}

} // namespace Win32
