#include <platform/desktop/Desktop.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <thread>

#include <SDL.h>

#include <platform/com/WideText.h>
#include <platform/desktop/BoxFocus.h>
#include <platform/desktop/Controllers.h>
#include <platform/desktop/Keys.h>
#include <platform/desktop/Pointer.h>
#include <platform/gpu/Machine.h>

namespace Desktop
{
namespace
{

constexpr Uint32 cSystems = SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER;

struct Ties
{
    const std::thread::id thread = std::this_thread::get_id();
    Windows windows;
    Pointer pointer{ windows };
    Keys keys;
    Controllers controllers;
};

/// Only the session ends them: when the display ends the process, a picture under way is never shown, and would be
/// waited for.
std::unique_ptr<Ties>& g_ties = *new std::unique_ptr<Ties>;

/// How often the windows were followed, and whether a box of another thread came and went in between.
constinit std::atomic<unsigned> g_follows = 0;
constinit std::atomic<bool> g_hadBoxElsewhere = false;

/// Modes that a card can show on a monitor, each once.
std::vector<Gpu::Mode> GetModes( int display )
{
    std::vector<Gpu::Mode> modes;
    for ( int index = SDL_GetNumDisplayModes( display ); index-- > 0; )
    {
        SDL_DisplayMode mode;
        if ( SDL_GetDisplayMode( display, index, &mode ) != 0 )
            continue;
        const Gpu::Mode listed{
            unsigned( mode.w ), unsigned( mode.h ), unsigned( mode.refresh_rate ? mode.refresh_rate : 60 ) };
        const auto isListed = [&]( const Gpu::Mode& other )
        {
            return other.width == listed.width && other.height == listed.height &&
                   other.frequency == listed.frequency;
        };
        if ( std::ranges::none_of( modes, isListed ) )
            modes.push_back( listed );
    }
    return modes;
}

void TakeMonitors()
{
    Win32::Host& host = Win32::GetHost();
    const std::lock_guard lock( host.mutex );
    host.monitors.clear();
    std::vector<Gpu::Output>& outputs = Gpu::GetMachine().cards.front().outputs;
    outputs.clear();
    Win32::POINT end;
    for ( int display = 0; display < SDL_GetNumVideoDisplays(); ++display )
    {
        SDL_Rect area;
        SDL_DisplayMode mode;
        SDL_GetDisplayBounds( display, &area );
        SDL_GetDesktopDisplayMode( display, &mode );
        const char* const name = SDL_GetDisplayName( display );
        host.monitors.push_back( { .deviceName = L"\\\\.\\DISPLAY" + std::to_wstring( display + 1 ),
            .friendlyName = Com::ToWide( name ? name : "" ),
            .area = { area.x, area.y, area.x + area.w, area.y + area.h },
            .frequency = unsigned( mode.refresh_rate ? mode.refresh_rate : 60 ),
            .primary = display == 0 } );
        outputs.push_back( { .monitor = std::size_t( display ), .modes = GetModes( display ) } );
        end = { std::max( end.x, area.x + area.w ), std::max( end.y, area.y + area.h ) };
    }
    host.screen = Win32::Bitmap( end.x, end.y );
}

void TakeClipboard()
{
    Win32::Host& host = Win32::GetHost();
    const std::lock_guard lock( host.mutex );
    host.clipboardText.reset();
    if ( !SDL_HasClipboardText() )
        return;
    char* const text = SDL_GetClipboardText();
    host.clipboardText = text;
    SDL_free( text );
}

void Type( const char* text )
{
    char* const units = SDL_iconv_string( "UTF-16LE", "UTF-8", text, SDL_strlen( text ) + 1 );
    const Win32::HWND focus = Win32::GetHost().focus;
    for ( const auto* unit = reinterpret_cast<const char16_t*>( units ); unit && *unit; ++unit )
        Win32::PostMessageW( focus, Win32::WM_CHAR, *unit, 1 );
    SDL_free( units );
}

void Handle( const SDL_Event& event )
{
    switch ( event.type )
    {
    case SDL_WINDOWEVENT:
        // What the user did in another program is found out when he comes back.
        if ( event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED )
        {
            TakeClipboard();
            g_ties->pointer.FindLostReleases();
        }
        g_ties->windows.Handle( event.window );
        break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        g_ties->keys.OnKey( event.key );
        break;
    case SDL_TEXTINPUT:
        Type( event.text.text );
        break;
    case SDL_MOUSEMOTION:
        g_ties->pointer.OnMotion( event.motion );
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        g_ties->pointer.OnButton( event.button );
        break;
    case SDL_MOUSEWHEEL:
        g_ties->pointer.OnWheel( event.wheel );
        break;
    case SDL_CLIPBOARDUPDATE:
        TakeClipboard();
        break;
    case SDL_JOYDEVICEADDED:
        g_ties->controllers.Add( event.jdevice.which );
        break;
    case SDL_JOYDEVICEREMOVED:
        g_ties->controllers.Remove( event.jdevice.which );
        break;
    case SDL_DISPLAYEVENT:
        TakeMonitors();
        break;
    }
}

bool HasMessage()
{
    Win32::Host& host = Win32::GetHost();
    const std::lock_guard lock( host.mutex );
    return !host.messages.empty();
}

/// That a box took the keys is no news once it is gone. A full-screen window would only then make room for it.
void ForgetLostFocus()
{
    SDL_PumpEvents();
    const SDL_EventFilter isOther = []( void*, SDL_Event* event )
    { return int( event->type != SDL_WINDOWEVENT || event->window.event != SDL_WINDOWEVENT_FOCUS_LOST ); };
    SDL_FilterEvents( isOther, nullptr );
}

void Follow()
{
    if ( !g_ties || std::this_thread::get_id() != g_ties->thread )
        return;
    ++g_follows;
    if ( g_hadBoxElsewhere.exchange( false ) )
        ForgetLostFocus();
    g_ties->windows.Follow();
    g_ties->pointer.Follow();
    // One at a time: a program that wants the mouse's movements alone puts it back after each, and counts the next one
    // from there.
    for ( SDL_Event event; !HasMessage() && SDL_PollEvent( &event ); )
        Handle( event );
    if ( !HasMessage() )
        g_ties->pointer.FindLostPresses();
    g_ties->controllers.Follow();
}

} // namespace

Session::Session()
{
    // A signal ends the program as before, and so does the program itself, not its last window.
    SDL_SetHint( SDL_HINT_NO_SIGNAL_HANDLERS, "1" );
    SDL_SetHint( SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0" );
    SDL_SetHint( SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0" );
    const bool isOnDesktop = std::getenv( "DISPLAY" ) || std::getenv( "WAYLAND_DISPLAY" );
    const bool started = isOnDesktop && SDL_Init( cSystems ) == 0;
    const std::string driver = started && SDL_GetCurrentVideoDriver() ? SDL_GetCurrentVideoDriver() : "";
    // Two of its drivers need no display and show nothing.
    m_open = !driver.empty() && driver != "dummy" && driver != "offscreen" && SDL_GetNumVideoDisplays() > 0;
    if ( !m_open )
    {
        m_status = "There is no display: the window exists only in memory";
        SDL_Quit();
        return;
    }
    TakeMonitors();
    const Win32::RECT area = Win32::GetHost().monitors.front().area;
    m_status = "The window is shown by " + driver + " on " +
               std::to_string( Win32::GetHost().monitors.size() ) + " monitor(s), the first with " +
               std::to_string( area.right - area.left ) + " x " + std::to_string( area.bottom - area.top );
    TakeClipboard();
    g_ties = std::make_unique<Ties>();
    Win32::GetHost().typesText = false;
    Win32::GetHost().follow = Follow;
}

Session::~Session()
{
    if ( !m_open )
        return;
    Win32::GetHost().follow = nullptr;
    Win32::GetHost().typesText = true;
    g_ties.reset();
    SDL_Quit();
}

bool HasWindow()
{
    return g_ties && g_ties->windows.AreThere();
}

TextRoom GetTextRoom()
{
    // In pixels: what the largest font in use takes, and what stands around the text, the bars of the desktop included.
    constexpr int cLineHeight = 24, cLetterWidth = 16, cBorderHeight = 200, cBorderWidth = 64;
    TextRoom room{ SIZE_MAX, SIZE_MAX };
    for ( int display = 0; display < SDL_GetNumVideoDisplays(); ++display )
    {
        SDL_Rect area;
        if ( SDL_GetDisplayBounds( display, &area ) != 0 )
            continue;
        room.lines =
            std::min( room.lines, std::size_t( std::max( area.h - cBorderHeight, 0 ) / cLineHeight + 1 ) );
        room.lineLength = std::min(
            room.lineLength, std::size_t( std::max( area.w - cBorderWidth, 0 ) / cLetterWidth + 1 ) );
    }
    return room;
}

int Ask( const char* title, const char* text, std::span<const char* const> buttons, int preferred )
{
    constexpr Uint32 cKeys =
        SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT | SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT;
    std::vector<SDL_MessageBoxButtonData> shown;
    for ( const char* button : buttons )
    {
        const int number = int( shown.size() );
        shown.push_back( { number == preferred ? cKeys : 0, number, button } );
    }
    // They stand from right to left.
    std::ranges::reverse( shown );
    const SDL_MessageBoxData box{ .flags = SDL_MESSAGEBOX_ERROR,
        .window = nullptr,
        .title = title,
        .message = text,
        .numbuttons = int( shown.size() ),
        .buttons = shown.data(),
        .colorScheme = nullptr };
    const bool isElsewhere = !g_ties || std::this_thread::get_id() != g_ties->thread;
    int pressed = -1;
    {
        // Of several at once, only one would get the keys.
        static std::recursive_mutex asking;
        const std::lock_guard lock( asking );
        const unsigned follows = g_follows;
        const BoxFocus focus;
        if ( SDL_ShowMessageBox( &box, &pressed ) != 0 )
            pressed = -1;
        if ( isElsewhere && follows == g_follows )
            g_hadBoxElsewhere = true;
    }
    if ( isElsewhere )
        return pressed;
    // A key that is held for long repeats itself, also in the window that comes to the front then.
    SDL_PumpEvents();
    SDL_FlushEvent( SDL_KEYDOWN );
    SDL_FlushEvent( SDL_TEXTINPUT );
    // A full-screen window that has made room for the box knows already, and comes back next.
    if ( !Win32::GetHost().focus )
        ForgetLostFocus();
    return pressed;
}

} // namespace Desktop
