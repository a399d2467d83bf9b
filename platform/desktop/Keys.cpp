#include <platform/desktop/Keys.h>

#include <algorithm>
#include <iterator>

#include <platform/win32/Host.h>
#include <platform/win32/Keyboard.h>

namespace Desktop
{
namespace
{

using namespace Win32;

struct Run
{
    SDL_Scancode first;
    SDL_Scancode last;
    unsigned key; ///< of the first; the others follow
};

// Keys without a name in Keyboard.h have the numbers that Windows gives them.
constexpr Run cPlaces[] = {
    { SDL_SCANCODE_A, SDL_SCANCODE_Z, 'A' },
    { SDL_SCANCODE_1, SDL_SCANCODE_9, '1' },
    { SDL_SCANCODE_0, SDL_SCANCODE_0, '0' },
    { SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN, VK_RETURN },
    { SDL_SCANCODE_ESCAPE, SDL_SCANCODE_ESCAPE, VK_ESCAPE },
    { SDL_SCANCODE_BACKSPACE, SDL_SCANCODE_BACKSPACE, VK_BACK },
    { SDL_SCANCODE_TAB, SDL_SCANCODE_TAB, VK_TAB },
    { SDL_SCANCODE_SPACE, SDL_SCANCODE_SPACE, VK_SPACE },
    { SDL_SCANCODE_CAPSLOCK, SDL_SCANCODE_CAPSLOCK, 0x14 },
    { SDL_SCANCODE_F1, SDL_SCANCODE_F12, 0x70 },
    { SDL_SCANCODE_F13, SDL_SCANCODE_F24, 0x7C },
    { SDL_SCANCODE_PRINTSCREEN, SDL_SCANCODE_PRINTSCREEN, 0x2C },
    { SDL_SCANCODE_SCROLLLOCK, SDL_SCANCODE_SCROLLLOCK, 0x91 },
    { SDL_SCANCODE_PAUSE, SDL_SCANCODE_PAUSE, 0x13 },
    { SDL_SCANCODE_INSERT, SDL_SCANCODE_INSERT, 0x2D },
    { SDL_SCANCODE_HOME, SDL_SCANCODE_HOME, VK_HOME },
    { SDL_SCANCODE_PAGEUP, SDL_SCANCODE_PAGEUP, VK_PRIOR },
    { SDL_SCANCODE_DELETE, SDL_SCANCODE_DELETE, VK_DELETE },
    { SDL_SCANCODE_END, SDL_SCANCODE_END, VK_END },
    { SDL_SCANCODE_PAGEDOWN, SDL_SCANCODE_PAGEDOWN, VK_NEXT },
    { SDL_SCANCODE_RIGHT, SDL_SCANCODE_RIGHT, VK_RIGHT },
    { SDL_SCANCODE_LEFT, SDL_SCANCODE_LEFT, VK_LEFT },
    { SDL_SCANCODE_DOWN, SDL_SCANCODE_DOWN, VK_DOWN },
    { SDL_SCANCODE_UP, SDL_SCANCODE_UP, VK_UP },
    { SDL_SCANCODE_NUMLOCKCLEAR, SDL_SCANCODE_NUMLOCKCLEAR, 0x90 },
    { SDL_SCANCODE_KP_DIVIDE, SDL_SCANCODE_KP_DIVIDE, 0x6F },
    { SDL_SCANCODE_KP_MULTIPLY, SDL_SCANCODE_KP_MULTIPLY, 0x6A },
    { SDL_SCANCODE_KP_MINUS, SDL_SCANCODE_KP_MINUS, 0x6D },
    { SDL_SCANCODE_KP_PLUS, SDL_SCANCODE_KP_PLUS, 0x6B },
    { SDL_SCANCODE_KP_ENTER, SDL_SCANCODE_KP_ENTER, VK_RETURN },
    { SDL_SCANCODE_KP_1, SDL_SCANCODE_KP_9, 0x61 },
    { SDL_SCANCODE_KP_0, SDL_SCANCODE_KP_0, 0x60 },
    { SDL_SCANCODE_KP_PERIOD, SDL_SCANCODE_KP_PERIOD, 0x6E },
    { SDL_SCANCODE_APPLICATION, SDL_SCANCODE_APPLICATION, 0x5D },
    { SDL_SCANCODE_LCTRL, SDL_SCANCODE_LCTRL, VK_LCONTROL },
    { SDL_SCANCODE_LSHIFT, SDL_SCANCODE_LSHIFT, VK_LSHIFT },
    { SDL_SCANCODE_LALT, SDL_SCANCODE_LALT, VK_LMENU },
    { SDL_SCANCODE_LGUI, SDL_SCANCODE_LGUI, 0x5B },
    { SDL_SCANCODE_RCTRL, SDL_SCANCODE_RCTRL, VK_RCONTROL },
    { SDL_SCANCODE_RSHIFT, SDL_SCANCODE_RSHIFT, VK_RSHIFT },
    { SDL_SCANCODE_RALT, SDL_SCANCODE_RALT, VK_RMENU },
    { SDL_SCANCODE_RGUI, SDL_SCANCODE_RGUI, 0x5C },
    { SDL_SCANCODE_MINUS, SDL_SCANCODE_MINUS, 0xBD },
    { SDL_SCANCODE_EQUALS, SDL_SCANCODE_EQUALS, 0xBB },
    { SDL_SCANCODE_LEFTBRACKET, SDL_SCANCODE_LEFTBRACKET, 0xDB },
    { SDL_SCANCODE_RIGHTBRACKET, SDL_SCANCODE_RIGHTBRACKET, 0xDD },
    { SDL_SCANCODE_BACKSLASH, SDL_SCANCODE_NONUSHASH, 0xDC },
    { SDL_SCANCODE_SEMICOLON, SDL_SCANCODE_SEMICOLON, 0xBA },
    { SDL_SCANCODE_APOSTROPHE, SDL_SCANCODE_APOSTROPHE, 0xDE },
    { SDL_SCANCODE_GRAVE, SDL_SCANCODE_GRAVE, 0xC0 },
    { SDL_SCANCODE_COMMA, SDL_SCANCODE_COMMA, 0xBC },
    { SDL_SCANCODE_PERIOD, SDL_SCANCODE_PERIOD, 0xBE },
    { SDL_SCANCODE_SLASH, SDL_SCANCODE_SLASH, 0xBF },
    { SDL_SCANCODE_NONUSBACKSLASH, SDL_SCANCODE_NONUSBACKSLASH, 0xE2 },
};

/// Marks that have a key of their own wherever the layout puts them.
constexpr std::pair<SDL_Keycode, unsigned> cMarks[] = {
    { ',', 0xBC }, { '.', 0xBE }, { '-', 0xBD }, { '+', 0xBB } };

/// What the key is called after what the layout types with it; 0 when it goes by its place.
unsigned GetKeyByText( SDL_Scancode place )
{
    const bool isMarkOrLetter =
        place < SDL_SCANCODE_1 || ( place >= SDL_SCANCODE_MINUS && place <= SDL_SCANCODE_SLASH );
    const SDL_Keycode text = isMarkOrLetter ? SDL_GetKeyFromScancode( place ) : SDLK_UNKNOWN;
    if ( text >= 'a' && text <= 'z' )
        return unsigned( text - 'a' + 'A' );
    const auto mark = std::ranges::find( cMarks, text, &std::pair<SDL_Keycode, unsigned>::first );
    return mark != std::end( cMarks ) ? mark->second : 0;
}

unsigned GetKeyByPlace( SDL_Scancode place )
{
    for ( const Run& run : cPlaces )
        if ( place >= run.first && place <= run.last )
            return run.key + unsigned( place - run.first ) * ( run.first != SDL_SCANCODE_BACKSLASH );
    return 0;
}

/// The place that the layout has given a key to; unknown when there is none.
SDL_Scancode FindByText( unsigned key )
{
    for ( int place = SDL_SCANCODE_A; key && place <= SDL_SCANCODE_SLASH; ++place )
        if ( GetKeyByText( SDL_Scancode( place ) ) == key )
            return SDL_Scancode( place );
    return SDL_SCANCODE_UNKNOWN;
}

/// Letters and marks go by what the layout types, all else by the key's place. 0 for a key that has none.
unsigned GetVirtualKey( SDL_Scancode place )
{
    if ( const unsigned key = GetKeyByText( place ) )
        return key;
    unsigned key = GetKeyByPlace( place );
    while ( const SDL_Scancode other = FindByText( key ) )
        key = GetKeyByPlace( other ); // which that one leaves free
    return key;
}

} // namespace

void Keys::OnKey( const SDL_KeyboardEvent& event )
{
    Host& host = GetHost();
    const SDL_Scancode place = event.keysym.scancode;
    if ( event.state == SDL_PRESSED )
    {
        const auto [held, isNew] = m_held.try_emplace( place, 0 );
        if ( isNew )
            held->second = GetVirtualKey( place );
        if ( held->second )
            host.PressKey( held->second );
    }
    else if ( const auto held = m_held.extract( place ); held && held.mapped() )
        host.ReleaseKey( held.mapped() );
}

} // namespace Desktop
