// What the mouse does to the system's cursor.

#include <cmath>

#include <platform/win32/Message.h>
#include <platform/win32/Mouse.h>
#include <platform/win32/Window.h>

#include <vorl/input/Mouse.h>
#include <vorl/input/MouseCursorManager.h>

namespace Vorl
{

using namespace Win32;

namespace
{

/// Warps whose message never comes are forgotten beyond so many.
constexpr std::size_t cMaxPendingWarps = 16;

RECT GetClientArea( HWND window )
{
    WINDOWINFO info;
    GetWindowInfo( window, &info );
    return info.rcClient;
}

} // namespace

void Mouse::SetMode( MouseMode mode )
{
    if ( mode != m_mode && m_focused )
        ApplyMode( mode );
    m_mode = mode;
}

void Mouse::ApplyMode( MouseMode mode )
{
    switch ( mode )
    {
    case MOUSE_MODE_RELATIVE:
        if ( !m_focused )
            break;
        SetCursor( nullptr );
        ClipToRect( {} );
        m_position = Math::Vector2( 0.5f );
        m_centre = WarpCursor( m_position );
        break;
    case MOUSE_MODE_FREE:
        UpdateCursor();
        ClipCursor( nullptr );
        break;
    case MOUSE_MODE_CONFINED:
    case MOUSE_MODE_WRAP:
        UpdateCursor();
        ClipToRect( m_clipRect );
        break;
    }
}

void Mouse::SetClipRect( const Rect& rectangle )
{
    m_clipRect = rectangle;
    if ( !m_focused )
        return;
    if ( m_mode == MOUSE_MODE_RELATIVE )
        return Assert( "!\"invalid\"" );
    if ( m_mode == MOUSE_MODE_FREE )
        Assert( "!\"invalid or valid?\"" );
    ClipToRect( m_mode == MOUSE_MODE_FREE ? std::nullopt : m_clipRect );
}

void Mouse::ClearClipRect()
{
    m_clipRect.reset();
    if ( m_mode == MOUSE_MODE_FREE )
        ClipCursor( nullptr );
    else
        ClipToRect( {} );
}

void Mouse::ClipToRect( const Optional<Rect>& rectangle )
{
    if ( !m_focused )
        return;
    RECT area = GetClientArea( m_window );
    if ( rectangle )
    {
        area.left += int( m_size.x * rectangle->x );
        area.top += int( m_size.y * rectangle->y );
        area.right = area.left + int( m_size.x * rectangle->width );
        area.bottom = area.top + int( m_size.y * rectangle->height );
    }
    ClipCursor( &area );
}

void Mouse::SetPosition( Math::Vector2 position )
{
    m_position = position;
    MouseCursorManager::Instance()->GetGamepadPointer().SetPosition( position );
    if ( !m_focused )
        return;
    // Whoever is told of that pixel again has not moved.
    const POINT pixel = WarpCursor( position );
    m_position = Math::Vector2( float( pixel.x ), float( pixel.y ) ) / m_size;
}

POINT Mouse::WarpCursor( Math::Vector2 position )
{
    const RECT area = GetClientArea( m_window );
    const POINT target{
        int( std::lround( float( area.left ) + float( area.right - area.left ) * position.x ) ),
        int( std::lround( float( area.top ) + float( area.bottom - area.top ) * position.y ) ) };
    if ( m_pendingWarps.size() == cMaxPendingWarps )
        m_pendingWarps.erase( m_pendingWarps.begin() );
    m_pendingWarps.push_back( target );
    SetCursorPos( target.x, target.y );
    return { target.x - area.left, target.y - area.top };
}

void Mouse::UpdateCursor()
{
    if ( m_focused )
        SetCursor( m_visible && m_mode != MOUSE_MODE_RELATIVE ? m_cursors.GetChosen() : nullptr );
}

void Mouse::SetVisible( bool show )
{
    if ( m_visible.exchange( show ) != show )
        UpdateCursor();
}

void Mouse::SetSystemCursor( MouseCursor cursor )
{
    m_cursors.ChooseSystemCursor( cursor );
    PostCursor( m_cursors.GetChosen() );
}

void Mouse::SetCursorFromFile( UtfStringView name )
{
    if ( !name.empty() )
        m_cursors.ChooseByName( name );
    PostCursor( name.empty() ? nullptr : m_cursors.GetChosen() );
}

void Mouse::PostCursor( HCURSOR cursor )
{
    if ( m_visible && m_focused &&
         !PostMessageW( m_window, cSetCursorMessage, 0, reinterpret_cast<LPARAM>( cursor ) ) )
        Assert( "result == TRUE" );
}

} // namespace Vorl
