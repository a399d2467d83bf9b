#include <platform/desktop/Windows.h>

#include <algorithm>

#include <platform/desktop/Surfaces.h>

namespace Desktop
{
namespace
{

using namespace Win32;

bool HasCaption( const Host::Window& state )
{
    return ( state.style & WS_CAPTION ) == WS_CAPTION;
}

std::string ToUtf8( const std::u16string& text )
{
    char* const converted = SDL_iconv_string( "UTF-8", "UTF-16LE",
        reinterpret_cast<const char*>( text.c_str() ), ( text.size() + 1 ) * sizeof( char16_t ) );
    const std::string result( converted ? converted : "" );
    SDL_free( converted );
    return result;
}

/// Of a window with that client area.
RECT GetOutside( const Host::Window& state, int x, int y, int width, int height )
{
    RECT outside{ x, y, x + width, y + height };
    AdjustWindowRectEx( &outside, state.style, false, state.exStyle );
    return outside;
}

bool CoversMonitor( const Host::Window& state )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    return !HasCaption( state ) && std::ranges::count( host.monitors, state.outside, &Host::Monitor::area );
}

void Place( SDL_Window* window, const Host::Window& state )
{
    const RECT area = state.GetClientArea();
    SDL_SetWindowSize( window, std::max( area.right - area.left, 1 ), std::max( area.bottom - area.top, 1 ) );
    SDL_SetWindowPosition( window, area.left, area.top );
}

} // namespace

Windows::~Windows()
{
    for ( const auto& [handle, shown] : m_shown )
        Destroy( handle, shown.window );
}

void Windows::Destroy( HWND handle, SDL_Window* window )
{
    ReleaseSurface( handle );
    SDL_DestroyWindow( window );
}

void Windows::Follow()
{
    Host& host = GetHost();
    std::unique_lock lock( host.mutex );
    const std::map<HWND, Host::Window> wanted = host.windows;
    lock.unlock();

    std::erase_if( m_shown,
        [&]( const auto& entry )
        {
            const bool gone = !wanted.contains( entry.first );
            if ( gone )
                Destroy( entry.first, entry.second.window );
            return gone;
        } );
    for ( const auto& [handle, state] : wanted )
        if ( const auto found = m_shown.find( handle ); found != m_shown.end() )
            Change( found->second, state );
        else
            Make( handle, state );
}

void Windows::Make( HWND handle, const Host::Window& state )
{
    const RECT area = state.GetClientArea();
    const Uint32 flags = SDL_WINDOW_VULKAN | ( HasCaption( state ) ? SDL_WINDOW_RESIZABLE : 0 ) |
                         ( state.style & WS_VISIBLE ? SDL_WINDOW_SHOWN : SDL_WINDOW_HIDDEN ) |
                         ( HasCaption( state ) ? 0 : SDL_WINDOW_BORDERLESS ) |
                         ( CoversMonitor( state ) ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0 );
    SDL_Window* const window = SDL_CreateWindow( ToUtf8( state.title ).c_str(), area.left, area.top,
        std::max( area.right - area.left, 1 ), std::max( area.bottom - area.top, 1 ), flags );
    m_shown[handle] = { window, state }; // also a null, so that a failure is not repeated in every frame
    if ( window )
        OfferSurface( handle, window );
}

void Windows::Change( Shown& shown, const Host::Window& state )
{
    if ( !shown.window )
        return;
    const Host::Window former = std::exchange( shown.state, state );
    if ( former.minimized != state.minimized )
    {
        SDL_PumpEvents(); // or SDL takes the window for what it was, and leaves the change out
        ( state.minimized ? SDL_MinimizeWindow : SDL_RestoreWindow )( shown.window );
    }
    if ( former.outside == state.outside && former.style == state.style )
        return;
    SDL_SetWindowFullscreen( shown.window, CoversMonitor( state ) ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0 );
    if ( CoversMonitor( state ) )
        return;
    SDL_SetWindowBordered( shown.window, SDL_bool( HasCaption( state ) ) );
    SDL_SetWindowResizable( shown.window, SDL_bool( HasCaption( state ) ) );
    if ( !state.minimized )
        Place( shown.window, state );
}

void Windows::TakePlace( HWND handle, Shown& shown )
{
    RECT area;
    SDL_GetWindowPosition( shown.window, &area.left, &area.top );
    SDL_GetWindowSize( shown.window, &area.right, &area.bottom );
    const RECT outside = GetOutside( shown.state, area.left, area.top, area.right, area.bottom );
    if ( shown.state.minimized || outside == shown.state.outside )
        return;
    shown.state.outside = outside;
    SetWindowPos( handle, nullptr, outside.left, outside.top, outside.right - outside.left,
        outside.bottom - outside.top, 0 );
}

void Windows::Handle( const SDL_WindowEvent& event )
{
    const HWND handle = Find( event.windowID );
    if ( !handle )
        return;
    Shown& shown = m_shown.at( handle );
    switch ( event.event )
    {
    case SDL_WINDOWEVENT_MOVED:
    case SDL_WINDOWEVENT_SIZE_CHANGED:
        TakePlace( handle, shown );
        break;
    case SDL_WINDOWEVENT_MINIMIZED:
        shown.state.minimized = true;
        ShowWindow( handle, SW_FORCEMINIMIZE );
        break;
    case SDL_WINDOWEVENT_RESTORED:
        shown.state.minimized = false;
        ShowWindow( handle, SW_RESTORE );
        break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        SetFocus( handle );
        // Until now the program did not care where the mouse went.
        GetHost().MoveMouse( GetHost().mouse.x, GetHost().mouse.y );
        break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
        if ( GetHost().focus == handle )
            SetFocus( nullptr );
        break;
    case SDL_WINDOWEVENT_CLOSE:
        PostMessageW( handle, WM_CLOSE, 0, 0 );
        break;
    }
}

SDL_Window* Windows::Find( HWND window ) const
{
    const auto found = m_shown.find( window );
    return found != m_shown.end() ? found->second.window : nullptr;
}

HWND Windows::Find( Uint32 id ) const
{
    SDL_Window* const window = SDL_GetWindowFromID( id );
    const auto found = std::ranges::find_if(
        m_shown, [window]( const auto& entry ) { return window && entry.second.window == window; } );
    return found != m_shown.end() ? found->first : nullptr;
}

} // namespace Desktop
