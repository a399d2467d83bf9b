#include <vorl/input/Mouse.h>

#include <vorl/input/MouseCursorManager.h>

#include "Desk.h"

using namespace Vorl;
using namespace Win32;

struct MouseTest : Desk
{
    Mouse& mouse = context->GetMouse();
};

TEST_F( MouseTest, ButtonsHoldTheCaptureUntilTheLastGoesUp )
{
    MoveTo( 5, 5 );
    desktop.PressKey( VK_XBUTTON2 );
    EXPECT_EQ( Post( WM_LBUTTONDBLCLK ), ( Texts{ "down 516", "down 519", "down 513" } ) );
    EXPECT_EQ( Post( WM_LBUTTONUP ), Texts{ "up 513" } );
    EXPECT_EQ( desktop.capture, window );
    desktop.ReleaseKey( VK_XBUTTON2 );
    EXPECT_EQ( Post( WM_MOUSEWHEEL, MAKELPARAM( 0, -30 ) ), ( Texts{ "up 516", "wheel -0.25" } ) );
    EXPECT_EQ( desktop.capture, nullptr );
}

TEST_F( MouseTest, MovesFreelyAndByItsSensitivity )
{
    EXPECT_EQ( MoveTo( 10, 20 ), Texts{ "move 10 20 10 20" } );
    mouse.SetSensitivity( 2 );
    EXPECT_EQ( MoveTo( 11, 20 ), Texts{ "move 12 20 2 0" } );
    EXPECT_EQ( desktop.mouse, ( POINT{ 112, 120 } ) );
    MoveTo( -50, 0 );
    EXPECT_EQ( MoveTo( 300, 100 ), Texts{ "move 300 100 0 0" } ) << "it has come back elsewhere";
}

TEST_F( MouseTest, RelativeMovementsDoNotDriftInAWindowOfOddWidth )
{
    mouse.SetMode( MOUSE_MODE_RELATIVE );
    EXPECT_EQ( Frame(), Texts{} );
    EXPECT_EQ( desktop.cursor, nullptr );
    const POINT centre = desktop.mouse;
    for ( const int step : { 1, -1 } )
    {
        EXPECT_EQ( MoveTo( centre.x - 100 + step, 100 ),
            Texts{ "move 200.5 100 " + std::to_string( step ) + " 0" } );
        EXPECT_EQ( desktop.mouse, centre );
    }
}

TEST_F( MouseTest, AWarpWithoutEchoHidesNoLaterOne )
{
    mouse.SetPosition( { 0.1f, 0.1f } );
    desktop.messages.clear();
    mouse.SetPosition( { 0.5f, 0.5f } );
    EXPECT_EQ( Frame(), Texts{} );
    EXPECT_EQ( MoveTo( 40, 20 ).size(), 1u ) << "the first one is forgotten";
}

TEST_F( MouseTest, IsConfinedToTheRectangleAndWrapsAtItsEdges )
{
    mouse.SetMode( MOUSE_MODE_CONFINED );
    mouse.SetClipRect( { 0, 0.25f, 1, 0.5f } );
    EXPECT_EQ( desktop.cursorClip, ( RECT{ 100, 150, 501, 250 } ) );
    mouse.SetMode( MOUSE_MODE_WRAP );
    MoveTo( 50, 100 );
    EXPECT_EQ( MoveTo( -9, 100 ), Texts{} );
    EXPECT_EQ( desktop.mouse, ( POINT{ 499, 200 } ) );
    EXPECT_EQ( MoveTo( 50, 900 ), Texts{} );
    EXPECT_EQ( desktop.mouse, ( POINT{ 150, 151 } ) );
    Post( WM_KILLFOCUS );
    EXPECT_FALSE( desktop.cursorClip );
}

TEST_F( MouseTest, KeepsTheChosenCursor )
{
    mouse.RegisterCursorImage( "dot", { 2, 1, { 0x80102030, 0x7F102030 } } );
    mouse.SetCursorFromFile( "dot" );
    mouse.SetCursorFromFile( "/no/such.cur" );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "LoadCursor failed: /no/such.cur" } );
    Frame();
    mouse.SetVisible( false );
    EXPECT_EQ( desktop.cursor, nullptr );
    mouse.SetVisible( true );
    ASSERT_TRUE( desktop.cursor && desktop.cursor->image );
    EXPECT_THAT( desktop.cursor->image->pixels, testing::ElementsAre( 0x102030, 0 ) );
    EXPECT_THAT( desktop.cursor->mask->pixels, testing::ElementsAre( 0x0000FF, 0xFFFFFF ) );
    mouse.SetSystemCursor( MOUSE_CURSOR_HAND );
    Frame();
    EXPECT_EQ( desktop.cursor->name, IDC_HAND );
}

TEST_F( MouseTest, APadMovesThePointerWhileThereIsACursor )
{
    const auto pointer = [] { return MouseCursorManager::Instance()->GetPointerPosition(); };
    MoveTo( 0, 100 );
    auto& stick = pads.PlugXInput( 0 ).state.sticks[0];
    stick = { 32767, 3000 };
    Frame( 0.1f );
    EXPECT_NEAR( pointer().x * 401, 0.4f * 0.1f * 200, 0.01f );
    EXPECT_EQ( desktop.mouse, ( POINT{ 108, 200 } ) );
    EXPECT_EQ( Frame( 0.5f ), Texts{} );
    EXPECT_NEAR( pointer().x * 401, 8 + 1.4f * 0.5f * 200, 0.01f );
    EXPECT_EQ( mouse.GetPosition(), pointer() );

    mouse.SetVisible( false );
    Frame( 1 );
    EXPECT_NEAR( pointer().x * 401, 148, 0.01f );
    mouse.SetVisible( true );
    stick.y = 32767;
    Frame( 100 );
    EXPECT_EQ( desktop.mouse, ( POINT{ 500, 100 } ) );
}

TEST_F( MouseTest, APadAtRestDoesNotStopThePointerOfAnother )
{
    const GamepadPointer& pointer = MouseCursorManager::Instance()->GetGamepadPointer();
    auto& pushed = pads.PlugXInput( 0 ).state.sticks[0];
    auto& resting = pads.PlugXInput( 1 ).state.sticks[0];
    pushed = { 32767, 0 };
    Frame();
    resting = { 5000, 0 };
    Frame();
    EXPECT_EQ( pointer.GetVelocity().x, 1 );
    pushed = {};
    Frame();
    EXPECT_EQ( pointer.GetVelocity().x, 0 );
}

TEST_F( MouseTest, ThePointerIsWhereTheProgramPutsTheMouse )
{
    const Math::Vector2 place( 0.25f, 0.5f );
    MoveTo( 10, 20 );
    InputContext::Instance()->Dispatch( MouseMoveEvent{ 0.9f, 0.9f } ); // older, and still waiting
    mouse.SetPosition( place );
    EXPECT_EQ( MouseCursorManager::Instance()->GetPointerPosition(), place );
    Frame();
    EXPECT_EQ( MouseCursorManager::Instance()->GetPointerPosition(), place );
}

TEST_F( MouseTest, ChoosingACursorDoesNotShowAHiddenOne )
{
    mouse.SetSystemCursor( MOUSE_CURSOR_HAND );
    mouse.SetVisible( false );
    Frame();
    EXPECT_EQ( desktop.cursor, nullptr );

    mouse.SetVisible( true );
    mouse.SetMode( MOUSE_MODE_RELATIVE );
    Frame();
    mouse.SetSystemCursor( MOUSE_CURSOR_IBEAM );
    Frame();
    EXPECT_EQ( desktop.cursor, nullptr );
}

TEST_F( MouseTest, ThePointerIsWhereTheRelativeModeLeftTheCursor )
{
    MoveTo( 10, 20 );
    mouse.SetMode( MOUSE_MODE_RELATIVE );
    Frame();
    mouse.SetMode( MOUSE_MODE_FREE );
    Frame();
    EXPECT_EQ( MouseCursorManager::Instance()->GetPointerPosition(), Math::Vector2( 0.5f ) );
}
