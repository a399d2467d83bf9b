// The game on a display, with somebody at the keyboard and the mouse.

#include <chrono>

#include "Session.h"

#include <platform/gpu/Presentation.h>
#include <platform/win32/Keyboard.h>
#include <support/OtherProgram.h>
#include <support/VirtualDisplay.h>
#include <support/WholeFiles.h>
#include <vorl/desktop/PlayersDesktop.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/item/GuiRootGroup.h>
#include <vorl/gui/navigation/GuiNavMachine.h>
#include <vorl/gui/navigation/GuiTextEditNode.h>
#include <vorl/input/InputContext.h>
#include <vorl/input/Mouse.h>

using namespace Vorl;

namespace
{

constexpr char cTextField[] = R"(GUI
{
    id "name"
    width 1280
    height 720
    layout
    {
        field
        {
            type "group"
            width 200
            height 40
            neutral
            {
                type "quad"
            }
            neutral_selected
            {
                type "quad"
            }
            active
            {
                type "quad"
            }
            active_selected
            {
                type "quad"
            }
            text
            {
                type "text_line"
            }
        }
    }
    navigation
    {
        default_id "field"
        nodes
        {
            field "text_edit"
        }
    }
})";

class SeenSession final : public Session
{
public:
    using Session::Session;

private:
    bool Initialize( Vector<UtfString> arguments ) override
    {
        m_desktop.emplace();
        return m_desktop->IsThere() && Session::Initialize( std::move( arguments ) );
    }

    Optional<PlayersDesktop> m_desktop;
};

/// Adds up how far the mouse goes to the right, in widths of the window.
struct MouseWay final : InputListener
{
    void OnMouseMove( float, float, float dx, float ) override { sum += dx; }

    float sum = 0;
};

/// Whether the display shows what the card has drawn, at the window's place.
bool IsSeen( const VirtualDisplay& display, Win32::HWND window )
{
    const Win32::Bitmap drawn = Gpu::ReadWindow( window );
    const std::vector<std::uint32_t> seen = display.Read();
    Win32::POINT corner;
    Win32::ClientToScreen( window, &corner );
    std::size_t equal = 0;
    for ( int y = 0; y < drawn.height; ++y )
        for ( int x = 0; x < drawn.width; ++x )
            equal += drawn.pixels[std::size_t( y * drawn.width + x )] ==
                     seen[std::size_t( ( corner.y + y ) * VirtualDisplay::cWidth + corner.x + x )];
    constexpr std::size_t cPointer = 32 * 32; // the display draws it into its picture
    return !drawn.pixels.empty() && equal + cPointer >= drawn.pixels.size();
}

/// A click after a look at another window presses what the mouse is on by then.
void ComeBackAndClick( const VirtualDisplay& display, const OtherProgram& other, Session& game )
{
    const auto pointAt = [&]( int row )
    {
        Win32::POINT place{ 160, row };
        Win32::ClientToScreen( game.GetWindow().handle, &place );
        display.Do( "mousemove " + std::to_string( place.x ) + ' ' + std::to_string( place.y ) );
        game.Wait( 5 );
    };
    constexpr int cBack = 60, cQuit = 120;
    const auto isMenuOpen = [] { return GuiManager::Instance()->FindScreen( "menu" ) != nullptr; };
    display.Do( "key Escape" );
    ASSERT_TRUE( game.WaitUntil( isMenuOpen ) );
    pointAt( cQuit );
    ASSERT_TRUE( other.ComeToFront() );
    pointAt( cBack );
    display.Do( "search --onlyvisible --name Yard windowfocus --sync" );
    game.Wait( 5 );
    display.Do( "click 1" );
    EXPECT_TRUE( game.WaitUntil( std::not_fn( isMenuOpen ) ) );
}

void PlayOnDisplay( const VirtualDisplay& display, const OtherProgram& other, Session& game )
{
    const Win32::HWND window = game.GetWindow().handle;
    GuiManager& gui = *GuiManager::Instance();

    ASSERT_TRUE( gui.FindScreen( "menu" ) );
    EXPECT_TRUE( game.WaitUntil( [&] { return IsSeen( display, window ); } ) );

    // This display takes pictures as fast as they come, and yet no more are drawn than a monitor shows, each after one
    // or two steps of the world.
    constexpr int cFrames = 30;
    const auto begin = std::chrono::steady_clock::now();
    game.Wait( cFrames );
    EXPECT_GT(
        std::chrono::steady_clock::now() - begin, std::chrono::milliseconds( 1000 * cFrames / 2 / 75 ) );

    // Nobody manages the windows of this display.
    ASSERT_TRUE( display.Do( "search --onlyvisible --name Yard windowfocus" ) );
    ASSERT_TRUE( display.Do( "key Return" ) );
    ASSERT_TRUE( game.WaitUntil( [&] { return !gui.FindScreen( "menu" ); } ) );
    ASSERT_TRUE( game.WaitUntil( [&] { return game.FindNamed( "player" ).IsValid(); } ) );

    const Math::Vector3 start = game.GetPosition( game.FindNamed( "player" ) );
    const auto hasWalked = [&]
    { return ( game.GetPosition( game.FindNamed( "player" ) ) - start ).Length() > 0.5f; };
    display.Do( "keydown w" );
    EXPECT_TRUE( game.WaitUntil( hasWalked ) );
    display.Do( "keyup w" );
    EXPECT_TRUE( game.WaitUntil( [] { return Win32::GetAsyncKeyState( 'W' ) == 0; } ) );

    // Whoever opens the menu and presses a key too many is still where he was.
    display.Do( "key Escape" );
    ASSERT_TRUE( game.WaitUntil( [&] { return gui.FindScreen( "menu" ); } ) );
    display.Do( "key Return" );
    ASSERT_TRUE( game.WaitUntil( [&] { return !gui.FindScreen( "menu" ); } ) );
    EXPECT_TRUE( hasWalked() );

    ComeBackAndClick( display, other, game );

    // To look around, only the mouse's movements count, each of them once.
    InputContext& input = *InputContext::Instance();
    input.GetMouse().SetMode( MOUSE_MODE_RELATIVE );
    game.Wait( 5 );
    MouseWay way;
    input.AddInputListener( &way );
    display.Do(
        "mousemove_relative 16 0 mousemove_relative 8 0 mousemove_relative 4 0 mousemove_relative 2 0" );
    game.Wait( 10 );
    way.ProcessEvents( 0 );
    EXPECT_NEAR( way.sum * float( game.GetRenderWindow().getWidth() ), 30, 0.01f );
    input.RemoveInputListener( &way );
    input.GetMouse().SetMode( MOUSE_MODE_FREE );

    auto* const field = gui.OpenScreen( "name" )->GetNavMachine().Find<GuiTextEditNode>( "field" );
    field->StartEditing();
    display.Do( "type 'Zoe, 8!'" );
    EXPECT_TRUE( game.WaitUntil( [&] { return field->GetText() == "Zoe, 8!"; } ) ) << field->GetText();

    display.Do( "search --onlyvisible --name Yard windowsize 500 300" );
    EXPECT_TRUE( game.WaitUntil( [&]
        { return game.GetRenderWindow().getWidth() == 500 && game.GetRenderWindow().getHeight() == 300; } ) );
}

} // namespace

TEST_P( WholeGame, IsSeenAndPlayedOnADisplay )
{
    draws = true;
    WriteWholeFile( data + "screens/name.gui", cTextField );
    const VirtualDisplay display;
    const OtherProgram other{ display };
    ASSERT_TRUE( display.Do( "mousemove 640 417" ) ); // at rest over a button, it chooses none
    Launch(
        MakeUnique<SeenSession>( options, [&]( Session& game ) { PlayOnDisplay( display, other, game ); } ) );
}
