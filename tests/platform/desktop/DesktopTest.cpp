// A window on a display, beside that of another program.

#include <functional>
#include <set>
#include <thread>

#include <gmock/gmock.h>

#include <platform/desktop/Desktop.h>
#include <platform/win32/Host.h>
#include <platform/win32/Keyboard.h>
#include <support/OtherProgram.h>

using namespace Win32;
using namespace testing;

namespace
{

struct DesktopTest : Test
{
    DesktopTest()
    {
        s_told.clear();
        window = CreateWindowExW( 0, &Listen, u"Mine", WS_VISIBLE | WS_POPUP, 0, 0, 800, 600 );
        HandleMessages();
        ComeToFront();
    }

    ~DesktopTest() override { DestroyWindow( window ); }

    static LRESULT Listen( HWND window, unsigned message, WPARAM first, LPARAM second )
    {
        s_told.push_back( { window, message, first, second } );
        return 0;
    }

    static void HandleMessages()
    {
        for ( MSG message; PeekMessageW( &message ); )
            DispatchMessageW( &message );
    }

    static bool WaitUntil( const std::function<bool()>& condition )
    {
        for ( int tries = 0; tries < 500 && !condition(); ++tries )
        {
            std::this_thread::sleep_for( std::chrono::milliseconds( 10 ) );
            HandleMessages();
        }
        return condition();
    }

    /// What is told from now on is heard by Hears.
    void Do( const std::string& action )
    {
        s_told.clear();
        ASSERT_TRUE( display.Do( action ) );
    }

    static bool Hears( unsigned message, LPARAM parameter )
    {
        return WaitUntil(
            [&]
            {
                return std::ranges::any_of( s_told,
                    [&]( const MSG& told ) { return told.message == message && told.lParam == parameter; } );
            } );
    }

    static bool Hears( unsigned message )
    {
        return std::ranges::count( s_told, message, &MSG::message ) != 0;
    }

    /// Presses the key in the next box, for so long that it repeats itself.
    std::thread AnswerBox( const std::string& key ) const
    {
        return std::thread(
            [this, key]
            {
                const auto isThere = [this]
                { return display.Do( "getwindowfocus getwindowname 2>&1 | grep -q '^Broken$'" ); };
                for ( int tries = 0; tries < 500 && !isThere(); ++tries )
                    std::this_thread::sleep_for( std::chrono::milliseconds( 10 ) );
                EXPECT_EQ(
                    std::system(
                        "eval $(xdotool getwindowfocus getwindowgeometry --shell);"
                        "[ $X -ge 0 -a $Y -ge 0 -a $((X + WIDTH)) -le 1280 -a $((Y + HEIGHT)) -le 800 ]" ),
                    0 );
                display.Do( "keydown " + key + " sleep 0.9 keyup " + key );
            } );
    }

    void ComeToFront()
    {
        Do( "search --sync --onlyvisible --name '^Mine$' windowfocus --sync" );
        ASSERT_TRUE( WaitUntil( [this] { return GetHost().focus == window; } ) );
    }

    void LetOtherToFront()
    {
        ASSERT_TRUE( other.ComeToFront() );
        ASSERT_TRUE( WaitUntil( [] { return !GetHost().focus; } ) );
    }

    /// The virtual keys of those with these numbers on the machine's keyboard.
    std::vector<unsigned> Press( const std::vector<int>& places )
    {
        std::string action = "key --delay 1";
        for ( const int place : places )
            action += " " + std::to_string( place );
        Do( action );
        std::vector<unsigned> keys;
        WaitUntil(
            [&]
            {
                keys.clear();
                for ( const MSG& told : s_told )
                    if ( told.message == WM_KEYDOWN )
                        keys.push_back( unsigned( told.wParam ) );
                return keys.size() == places.size();
            } );
        return keys;
    }

    static inline std::vector<MSG> s_told;

    const VirtualDisplay display;
    const OtherProgram other{ display };
    const Desktop::Session session;
    HWND window;
};

void ChooseLayout( const char* layout )
{
    ASSERT_EQ( std::system( ( std::string( "setxkbmap " ) + layout ).c_str() ), 0 );
}

} // namespace

TEST_F( DesktopTest, WhoComesToTheFrontHearsWhereTheMouseIs )
{
    Do( "mousemove 100 100" );
    EXPECT_TRUE( Hears( WM_MOUSEMOVE, MAKELPARAM( 100, 100 ) ) );
    LetOtherToFront();
    Do( "mousemove 300 200" );
    EXPECT_TRUE( Hears( WM_MOUSEMOVE, MAKELPARAM( 300, 200 ) ) );
    ComeToFront();
    EXPECT_TRUE( Hears( WM_MOUSEMOVE, MAKELPARAM( 300, 200 ) ) );
}

TEST_F( DesktopTest, AClickOnAWindowInTheBackOnlyBringsItToTheFront )
{
    LetOtherToFront();
    Do( "mousemove 300 200 click 1" );
    EXPECT_TRUE( WaitUntil( [this] { return GetHost().focus == window; } ) );
    EXPECT_TRUE( WaitUntil( [] { return SDL_GetMouseState( nullptr, nullptr ) == 0; } ) );
    EXPECT_TRUE(
        std::ranges::none_of( s_told, []( const MSG& told ) { return told.message == WM_LBUTTONDOWN; } ) );
    Do( "click 1" );
    EXPECT_TRUE( Hears( WM_LBUTTONDOWN, MAKELPARAM( 300, 200 ) ) );
}

TEST_F( DesktopTest, ABoxWithMuchToSayFitsAndIsAnsweredByKeys )
{
    const auto [lines, lineLength] = Desktop::GetTextRoom();
    std::string text;
    for ( std::size_t line = 0; line < lines; ++line )
        text += std::string( lineLength, 'M' ) + '\n';
    const char* const buttons[] = { "Ignore all", "Ignore 1", "Abort" };
    for ( const auto& [key, fillsScreen] : { std::pair( "Return", false ), { "Escape", true } } )
    {
        // A game that looks around holds the mouse.
        SetCursor( nullptr );
        const RECT cage{ 0, 0, 800, 600 };
        ClipCursor( &cage );
        HandleMessages();
        if ( fillsScreen )
            ShowWindow( window, SW_FORCEMINIMIZE ); // it makes room for the box
        std::thread user = AnswerBox( key );
        s_told.clear();
        EXPECT_EQ( Desktop::Ask( "Broken", text.c_str(), buttons, 1 ), 1 ) << key;
        user.join();
        if ( fillsScreen )
            ShowWindow( window, SW_RESTORE );
        EXPECT_TRUE( WaitUntil( [] { return Hears( WM_SETFOCUS ) && Hears( WM_MOUSEMOVE ); } ) ) << key;
        EXPECT_FALSE( Hears( WM_KEYDOWN ) ) << key;
        EXPECT_NE( Hears( WM_KILLFOCUS ), fillsScreen ) << key; // or it would make room once more
        ClipCursor( nullptr );
    }
}

TEST_F( DesktopTest, WhoHasWaitedForABoxOfAnotherThreadDoesNotHearOfIt )
{
    std::thread user = AnswerBox( "Return" );
    s_told.clear();
    const char* const buttons[] = { "Ok" };
    std::thread( [&] { EXPECT_EQ( Desktop::Ask( "Broken", "", buttons, 0 ), 0 ); } ).join();
    user.join();
    EXPECT_TRUE( WaitUntil( [] { return Hears( WM_MOUSEMOVE ); } ) ); // the keys are back
    EXPECT_FALSE( Hears( WM_KILLFOCUS ) );
}

TEST_F( DesktopTest, AButtonLetGoElsewhereIsUpAndCanBePressed )
{
    for ( const char* press : { "mousedown 3", "click 3" } )
    {
        Do( "mousemove 100 100 mousedown 3" );
        EXPECT_TRUE( Hears( WM_RBUTTONDOWN, MAKELPARAM( 100, 100 ) ) );
        LetOtherToFront();
        Do( "mousemove 1200 100 mouseup 3 mousemove 100 120" );
        ComeToFront();
        EXPECT_EQ( GetAsyncKeyState( VK_RBUTTON ), 0 );

        Do( press );
        EXPECT_TRUE( Hears( WM_RBUTTONDOWN, MAKELPARAM( 100, 120 ) ) ) << press;
        Do( "mouseup 3" );
        EXPECT_TRUE( WaitUntil( [] { return GetAsyncKeyState( VK_RBUTTON ) == 0; } ) );
    }
}

TEST_F( DesktopTest, AHeldKeyStaysWhatItWasAtItsPress )
{
    // It types "a", and in France "q".
    Do( "keydown 38" );
    EXPECT_TRUE( WaitUntil( [] { return GetAsyncKeyState( 'A' ) != 0; } ) );
    ChooseLayout( "fr" );
    Do( "keyup 38" );
    EXPECT_TRUE( WaitUntil( [] { return GetAsyncKeyState( 'A' ) == 0; } ) );
    EXPECT_EQ( Press( { 38 } ), std::vector<unsigned>{ 'Q' } );
}

TEST_F( DesktopTest, NoTwoKeysAreTheSame )
{
    // The four rows of the keyboard, without what stands beside them.
    std::vector<int> places;
    for ( const auto& [first, last] : { std::pair( 10, 21 ), { 24, 35 }, { 38, 49 }, { 51, 61 } } )
        for ( int place = first; place <= last; ++place )
            places.push_back( place );
    for ( const char* layout : { "de", "us dvorak", "fr", "ru" } )
    {
        ChooseLayout( layout );
        const std::vector<unsigned> keys = Press( places );
        EXPECT_EQ( std::set( keys.begin(), keys.end() ).size(), places.size() ) << layout;
    }
}
