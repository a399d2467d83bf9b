#include <vorl/input/Keyboard.h>

#include "Desk.h"

using namespace Win32;
using KeyboardTest = Desk;

TEST_F( KeyboardTest, TellsEachPressAndReleaseOnce )
{
    // Negative keys are released.
    const std::pair<std::vector<int>, Texts> cases[] = {
        { { 'A', 'A', 'A', -'A' }, { "down 65", "up 65" } },
        { { 163, 162, -162, -163 }, { "down 163", "down 162", "up 162", "up 163" } },
        { { 164, 'F', -'F', -164 }, { "down 164", "up 164" } },
        { { 'W', 164, -'W', -164 }, { "down 87", "down 164", "up 87", "up 164" } },
        { { 164, 'F', -164, 'F', -'F' }, { "down 164", "up 164", "down 70", "up 70" } },
    };
    for ( const auto& [keys, events] : cases )
    {
        for ( const int key : keys )
            key > 0 ? desktop.PressKey( key ) : desktop.ReleaseKey( -key );
        EXPECT_EQ( Frame(), events );
    }
    EXPECT_EQ( Post( WM_KEYDOWN, 70000 ), Texts{} );
    desktop.processedKey = 'K';
    EXPECT_EQ( Post( WM_KEYDOWN, VK_PROCESSKEY ), Texts{ "down 75" } );
    EXPECT_TRUE( context->GetKeyboard().IsKeyDown( 'K' ) );
}

TEST_F( KeyboardTest, NothingStaysDownAcrossAChangeOfFocus )
{
    MoveTo( 5, 5 );
    desktop.PressKey( VK_LSHIFT );
    desktop.PressKey( VK_LBUTTON );
    EXPECT_EQ( Frame(), ( Texts{ "down 160", "down 513" } ) );
    EXPECT_EQ( Post( WM_KILLFOCUS ), ( Texts{ "up 160", "up 513" } ) );
    EXPECT_EQ( desktop.capture, nullptr );
    EXPECT_EQ( Post( WM_SETFOCUS ), ( Texts{ "down 1", "down 16", "down 160" } ) );
    desktop.ReleaseKey( VK_LSHIFT );
    desktop.ReleaseKey( VK_LBUTTON );
    EXPECT_EQ( Frame(), ( Texts{ "up 160", "up 16", "up 1", "up 513" } ) );
}

TEST_F( KeyboardTest, JoinsTheHalvesOfCharacters )
{
    for ( const unsigned unit : { 0xE9, 0xD83D, 0xDE00, 0xDE00, 0xD83D, 0x61, 0xDE00 } )
        PostMessageW( window, WM_CHAR, unit, 0 );
    EXPECT_EQ( Frame(), ( Texts{ "text é", "text 😀", "text a" } ) );
}
