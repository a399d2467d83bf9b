#include <vorl/input/Mouse.h>

#include <algorithm>
#include <cmath>

#include <platform/win32/Window.h>

#include <vorl/input/InputContext.h>
#include <vorl/input/MouseButtons.h>
#include <vorl/report/Message.h>

namespace Vorl
{

using namespace Win32;
using Math::Vector2;

bool Mouse::HandleWindowMessage( HWND window, unsigned message, WPARAM wParam, LPARAM lParam )
{
    m_window = window;
    switch ( message )
    {
    case WM_MOUSEMOVE:
        return OnMove( { GET_X_LPARAM( lParam ), GET_Y_LPARAM( lParam ) } );
    case WM_LBUTTONDBLCLK:
        m_context.Dispatch( KeyDownEvent{ GetControllerId(), MOUSE_DOUBLE_CLICK } );
        SetButton( MOUSE_LEFT, true );
        break;
    case WM_MOUSEWHEEL:
        m_context.Dispatch( MouseWheelEvent{ std::int16_t( wParam >> 16 ) * ( 1.0f / 120 ) } );
        break;
    case WM_SIZE:
        if ( wParam != SIZE_MINIMIZED )
            OnResized( std::uint16_t( lParam ), std::uint16_t( lParam >> 16 ) );
        break;
    case WM_WINDOWPOSCHANGED:
        OnWindowPlaced( lParam );
        return true; // the system's own part follows, which sends WM_SIZE
    case WM_SETFOCUS:
        m_focused = true;
        ApplyMode( m_mode );
        UpdateCursor();
        break;
    case WM_KILLFOCUS:
        m_focused = false;
        ClipCursor( nullptr );
        for ( const MouseButton& button : cMouseButtons )
            if ( m_buttonsDown[button.code - MOUSE_RIGHT] )
                SetButton( button.code, false );
        break;
    case WM_SETCURSOR:
        UpdateCursor();
        break;
    case WM_MOVING:
        ClipCursor( nullptr );
        m_isWindowMoving = true;
        break;
    case WM_EXITSIZEMOVE:
        m_isWindowMoving = false;
        UpdateCursor();
        ApplyMode( m_mode );
        break;
    case WM_MOUSELEAVE:
        m_hasLeftWindow = true;
        [[fallthrough]];
    case WM_NCMOUSEHOVER:
    case WM_MOUSEHOVER:
    case WM_NCMOUSELEAVE:
        m_isLeaveTracked = false;
        break;
    case cSetCursorMessage:
        // It may have been hidden since this was posted.
        if ( m_visible && m_mode != MOUSE_MODE_RELATIVE )
            SetCursor( reinterpret_cast<HCURSOR>( lParam ) );
        break;
    default:
        const MouseButton* button = FindMouseButton( message, wParam );
        if ( button )
            SetButton( button->code, message == button->down );
        return !button;
    }
    return false;
}

void Mouse::SetButton( std::uint32_t code, bool down )
{
    m_buttonsDown[code - MOUSE_RIGHT] = down;
    if ( m_buttonsDown.any() )
        SetCapture( m_window );
    else
        ReleaseCapture();
    m_context.DispatchKey( GetControllerId(), code, down );
}

void Mouse::OnResized( int width, int height )
{
    if ( width > 0 && height > 0 )
        m_size = { float( width ), float( height ) };
    ApplyMode( m_mode );
}

void Mouse::OnWindowPlaced( LPARAM place )
{
    if ( const auto* outside = reinterpret_cast<const WINDOWPOS*>( place ); outside && IsLoggingEnabled() )
        LogWithLocation( Message( "WM_WINDOWPOSCHANGED ", outside->cx, 'x', outside->cy ) );
    RECT client;
    if ( !GetClientRect( m_window, &client ) )
        return;
    if ( IsLoggingEnabled() )
        LogWithLocation( Message( "ClientRect ", client.right, 'x', client.bottom ) );
    OnResized( client.right, client.bottom );
}

bool Mouse::TakeEcho( POINT pixel )
{
    ClientToScreen( m_window, &pixel );
    const auto echo = std::find( m_pendingWarps.begin(), m_pendingWarps.end(), pixel );
    if ( echo == m_pendingWarps.end() )
        return false;
    m_pendingWarps.erase( m_pendingWarps.begin(), echo + 1 ); // the older ones will not come any more
    return true;
}

bool Mouse::OnMove( POINT pixel )
{
    if ( m_isWindowMoving || !m_focused )
        return false;
    if ( !std::exchange( m_isLeaveTracked, true ) )
    {
        TRACKMOUSEEVENT request{ TME_HOVER | TME_LEAVE | TME_NONCLIENT, m_window };
        TrackMouseEvent( &request );
    }
    if ( TakeEcho( pixel ) )
        return true;

    const auto toPlace = [this]( int x, int y ) { return Vector2( float( x ), float( y ) ) / m_size; };
    const auto tell = [this]( Vector2 place, Vector2 step ) {
        m_context.Dispatch( MouseMoveEvent{ place.x, place.y, step.x, step.y } );
    };
    if ( m_mode == MOUSE_MODE_RELATIVE )
    {
        if ( const Vector2 step = toPlace( pixel.x - m_centre.x, pixel.y - m_centre.y ) * m_sensitivity;
             step != Vector2() )
        {
            tell( Vector2( 0.5f ), step );
            m_centre = WarpCursor( Vector2( 0.5f ) );
        }
        return false;
    }
    if ( m_mode == MOUSE_MODE_FREE && std::exchange( m_hasLeftWindow, false ) )
    {
        m_position = toPlace( pixel.x, pixel.y );
        tell( m_position, {} );
        return false;
    }

    const Vector2 moved = toPlace( pixel.x, pixel.y ) - m_position;
    const Vector2 step = moved * m_sensitivity;
    // Adding the step would round: a position on the edge could end up beside it.
    m_position = m_sensitivity == 1 ? toPlace( pixel.x, pixel.y ) : m_position + step;
    if ( const Vector2 lag = ( step - moved ) * m_size;
         std::max( std::abs( lag.x ), std::abs( lag.y ) ) > 0.999f )
        WarpCursor( m_position );
    if ( step != Vector2() && !( m_mode == MOUSE_MODE_WRAP && WrapAround() ) )
        tell( m_position, step );
    return false;
}

bool Mouse::WrapAround()
{
    const Rect clip = m_clipRect.value_or( Rect( 0, 0, 1, 1 ) );
    const Vector2 pixel = Vector2( 1 ) / m_size;
    const Vector2 first( clip.x, clip.y );
    const Vector2 last = first + Vector2( clip.width, clip.height ) - pixel;
    for ( float Vector2::*axis : { &Vector2::x, &Vector2::y } )
    {
        // The edges of the rectangle need not be those of pixels.
        const float margin = pixel.*axis * 0.99f;
        const bool isAtFirst = m_position.*axis <= first.*axis + pixel.*axis - margin;
        if ( !isAtFirst && m_position.*axis < last.*axis - margin )
            continue;
        m_position.*axis = isAtFirst ? last.*axis : first.*axis;
        Vector2 cursor = m_position;
        cursor.*axis += isAtFirst ? -( pixel.*axis ) : pixel.*axis;
        WarpCursor( cursor );
        return true;
    }
    return false;
}

} // namespace Vorl
