#include <platform/desktop/Pointer.h>

#include <algorithm>
#include <cmath>

#include <platform/win32/Keyboard.h>

namespace Desktop
{
namespace
{

using namespace Win32;

constexpr std::pair<unsigned, SDL_SystemCursor> cSystemCursors[] = { { IDC_ARROW, SDL_SYSTEM_CURSOR_ARROW },
    { IDC_IBEAM, SDL_SYSTEM_CURSOR_IBEAM }, { IDC_SIZENWSE, SDL_SYSTEM_CURSOR_SIZENWSE },
    { IDC_SIZENESW, SDL_SYSTEM_CURSOR_SIZENESW }, { IDC_SIZEWE, SDL_SYSTEM_CURSOR_SIZEWE },
    { IDC_SIZENS, SDL_SYSTEM_CURSOR_SIZENS }, { IDC_SIZEALL, SDL_SYSTEM_CURSOR_SIZEALL },
    { IDC_HAND, SDL_SYSTEM_CURSOR_HAND } };

/// SDL numbers its buttons from 1 on.
constexpr unsigned cButtons[] = { VK_LBUTTON, VK_MBUTTON, VK_RBUTTON, VK_XBUTTON1, VK_XBUTTON2 };
constexpr float cWheelStep = 120;

/// White in the mask lets the screen through.
SDL_Cursor* CreateFromImage( const Cursor& cursor )
{
    constexpr std::uint32_t cColours = 0xFFFFFF;
    Bitmap pixels = *cursor.image;
    for ( std::size_t index = 0; index < pixels.pixels.size(); ++index )
        if ( ( cursor.mask->pixels[index] & cColours ) != cColours )
            pixels.pixels[index] |= ~cColours;
    SDL_Surface* const surface = SDL_CreateRGBSurfaceWithFormatFrom( pixels.pixels.data(), pixels.width,
        pixels.height, 32, int( pixels.width * sizeof( std::uint32_t ) ), SDL_PIXELFORMAT_ARGB8888 );
    SDL_Cursor* const created =
        surface ? SDL_CreateColorCursor( surface, cursor.hotSpot.x, cursor.hotSpot.y ) : nullptr;
    SDL_FreeSurface( surface );
    return created;
}

} // namespace

Pointer::~Pointer()
{
    for ( const auto& [handle, cursor] : m_cursors )
        SDL_FreeCursor( cursor );
}

SDL_Cursor* Pointer::GetCursor( HCURSOR cursor )
{
    const auto [entry, isNew] = m_cursors.try_emplace( cursor, nullptr );
    if ( isNew && cursor->image && cursor->mask )
        entry->second = CreateFromImage( *cursor );
    else if ( isNew )
    {
        const auto system =
            std::ranges::find( cSystemCursors, cursor->name, &std::pair<unsigned, SDL_SystemCursor>::first );
        entry->second = SDL_CreateSystemCursor(
            system != std::end( cSystemCursors ) ? system->second : SDL_SYSTEM_CURSOR_ARROW );
    }
    return entry->second;
}

void Pointer::Confine( HWND handle, const std::optional<RECT>& clip )
{
    SDL_Window* const window = m_windows.Find( handle );
    if ( !window )
        return;
    POINT corner;
    ClientToScreen( handle, &corner );
    SDL_Rect area{};
    if ( clip )
        area = {
            clip->left - corner.x, clip->top - corner.y, clip->right - clip->left, clip->bottom - clip->top };
    SDL_SetWindowMouseRect( window, clip ? &area : nullptr );
    SDL_SetWindowMouseGrab( window, SDL_bool( clip.has_value() ) );
}

void Pointer::Follow()
{
    Host& host = GetHost();
    std::unique_lock lock( host.mutex );
    const HCURSOR cursor = host.cursor;
    const HWND capture = host.capture;
    const HWND focus = host.focus;
    const std::optional<RECT> clip = host.cursorClip;
    const POINT place = host.mouse;
    lock.unlock();

    // A hidden cursor in a cage is one that is wanted for its movements alone. These come true to the last step only
    // from the mouse itself: of a cursor that is put back again and again some are lost.
    const bool isHeld = !cursor && clip && m_windows.Find( focus );
    if ( std::exchange( m_isHeld, isHeld ) != isHeld )
        SDL_SetRelativeMouseMode( SDL_bool( isHeld ) );
    if ( !isHeld )
    {
        if ( std::exchange( m_clip, clip ) != clip )
            Confine( focus, clip );
        if ( place != m_place )
            SDL_WarpMouseGlobal( place.x, place.y );
    }
    m_place = place;

    if ( std::exchange( m_cursor, cursor ) != cursor )
    {
        if ( cursor )
            SDL_SetCursor( GetCursor( cursor ) );
        SDL_ShowCursor( cursor ? SDL_ENABLE : SDL_DISABLE );
    }
    if ( std::exchange( m_capture, capture ) != capture )
        SDL_CaptureMouse( SDL_bool( capture != nullptr ) );
}

void Pointer::OnMotion( const SDL_MouseMotionEvent& event )
{
    Host& host = GetHost();
    if ( m_isHeld )
        host.MoveMouse( host.mouse.x + event.xrel, host.mouse.y + event.yrel );
    else if ( const HWND window = m_windows.Find( event.windowID ) )
    {
        POINT place{ event.x, event.y };
        ClientToScreen( window, &place );
        if ( place != host.mouse )
            host.MoveMouse( place.x, place.y );
    }
    m_place = host.mouse;
}

void Pointer::FindLostReleases()
{
    m_lost = SDL_GetMouseState( nullptr, nullptr ) & ~SDL_GetGlobalMouseState( nullptr, nullptr );
    for ( unsigned button = 1; button <= std::size( cButtons ); ++button )
        if ( m_lost & SDL_BUTTON( button ) )
            GetHost().keysDown[cButtons[button - 1]] = false;
}

void Pointer::FindLostPresses()
{
    if ( m_lost && GetHost().focus && SDL_GetMouseFocus() ) // a press elsewhere is meant for another program
        PressLost( SDL_GetGlobalMouseState( nullptr, nullptr ) );
}

void Pointer::PressLost( Uint32 buttons )
{
    for ( unsigned button = 1; button <= std::size( cButtons ); ++button )
        if ( m_lost & buttons & SDL_BUTTON( button ) )
            GetHost().PressKey( cButtons[button - 1] );
    m_lost &= ~buttons;
}

void Pointer::OnButton( const SDL_MouseButtonEvent& event )
{
    if ( event.button < 1 || event.button > std::size( cButtons ) )
        return;
    Host& host = GetHost();
    const unsigned key = cButtons[event.button - 1];
    if ( event.state != SDL_PRESSED )
    {
        PressLost( SDL_BUTTON( event.button ) ); // a click too short to have been found
        return host.ReleaseKey( key );
    }
    if ( !host.focus )
    {
        // The program has not followed the pointer meanwhile, and would press what that was on before.
        SDL_SetWindowInputFocus( SDL_GetWindowFromID( event.windowID ) );
        m_missed = true;
        return;
    }
    const bool isSecond = event.clicks % 2 == 0 && !m_missed;
    m_missed = false;
    const std::lock_guard lock( host.mutex );
    host.PressKey( key );
    if ( key == VK_LBUTTON && isSecond )
        host.messages.back().message = WM_LBUTTONDBLCLK;
}

void Pointer::OnWheel( const SDL_MouseWheelEvent& event )
{
    const float steps = m_wheelRest + event.preciseY * cWheelStep;
    const int whole = int( steps );
    m_wheelRest = steps - float( whole );
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    if ( const HWND window = host.FindWindowUnderMouse(); window && whole != 0 )
        PostMessageW( window, WM_MOUSEWHEEL, WPARAM( std::uint16_t( whole ) ) << 16,
            MAKELPARAM( host.mouse.x, host.mouse.y ) );
}

} // namespace Desktop
