#include <vorl/input/Keyboard.h>

#include <platform/win32/Keyboard.h>
#include <platform/win32/Message.h>

#include <vorl/base/WideText.h>
#include <vorl/input/InputContext.h>
#include <vorl/input/MouseButtons.h>

namespace Vorl
{

using namespace Win32;

Keyboard::Keyboard( InputContext& context )
    : m_context( context )
{
    ResyncKeys();
}

void Keyboard::SetKey( std::uint32_t key, bool down )
{
    if ( key >= m_keysDown.size() )
        return; // any program can post such a message
    m_keysDown[key] = down;
    m_context.DispatchKey( GetControllerId(), key, down );
}

void Keyboard::ReleaseIfDown( std::uint32_t key )
{
    if ( IsKeyDown( key ) )
        SetKey( key, false );
}

void Keyboard::ResyncKeys()
{
    for ( std::uint32_t key = 0; key < m_keysDown.size(); ++key )
        if ( const bool held = GetAsyncKeyState( int( key ) ) < 0; held != m_keysDown[key] )
            SetKey( key, held );
}

bool Keyboard::TrackModifierKey( std::uint32_t code, bool down )
{
    if ( code < VK_SHIFT || code > VK_MENU )
        return false;
    const std::uint32_t left = VK_LSHIFT + 2 * ( code - VK_SHIFT );
    for ( const std::uint32_t side : { left, left + 1 } )
        if ( ( GetKeyState( int( side ) ) < 0 ) == down && m_keysDown[side] != down )
            SetKey( side, down );
    // The code for both sides is down when it was held as the focus came.
    if ( !m_keysDown[left] && !m_keysDown[left + 1] )
        ReleaseIfDown( code );
    return true;
}

void Keyboard::CharacterInput( char16_t unit )
{
    const bool isFirstHalf = ( unit & 0xFC00 ) == 0xD800;
    const bool isSecondHalf = ( unit & 0xFC00 ) == 0xDC00;
    const char16_t pair[] = { std::exchange( m_firstHalf, isFirstHalf ? unit : u'\0' ), unit };
    if ( isFirstHalf || ( isSecondHalf && !pair[0] ) )
        return;
    const UtfString text = WideToUtf8( std::u16string_view( pair, 2 ).substr( isSecondHalf ? 0 : 1 ) );
    m_context.Dispatch( BeforeTextEvent() );
    m_context.Dispatch( TextEvent{ text, text } );
}

bool Keyboard::HandleWindowMessage( HWND window, unsigned message, WPARAM wParam, LPARAM lParam )
{
    const auto code = std::uint32_t( wParam );
    const auto getKey = [&] { return code == VK_PROCESSKEY ? ImmGetVirtualKey( window ) : code; };
    const bool wasDown = lParam & 1 << 30;
    switch ( message )
    {
    case WM_SETFOCUS:
        ResyncKeys();
        return true;
    case WM_KILLFOCUS:
        for ( std::uint32_t key = 0; key < m_keysDown.size(); ++key )
            ReleaseIfDown( key );
        return true;
    case WM_KEYDOWN:
        // Repeats count too, for a key that was pressed with Alt and is held longer.
        if ( const std::uint32_t key = getKey(); !TrackModifierKey( code, true ) && !IsKeyDown( key ) )
            SetKey( key, true );
        return false;
    case WM_KEYUP:
        if ( !TrackModifierKey( code, false ) && wasDown )
            SetKey( getKey(), false );
        return false;
    case WM_CHAR:
        CharacterInput( char16_t( code ) );
        return false;
    case WM_SYSKEYDOWN:
        TrackModifierKey( code, true );
        return true;
    case WM_SYSKEYUP:
        if ( !TrackModifierKey( code, false ) )
            ReleaseIfDown( getKey() );
        return true;
    case WM_SYSCHAR:
        return false; // no beep
    case WM_SYSCOMMAND:
        return wParam != SC_KEYMENU || lParam >> 16 > 0; // no key opens the window's menu
    default:
        // Buttons of the mouse are down here when they were held as the focus came.
        if ( const MouseButton* button = FindMouseButton( message, wParam ); button && message == button->up )
            ReleaseIfDown( button->virtualKey );
        return true;
    }
}

} // namespace Vorl
