#include <engine/gui/GuiWidgetTest.h>

#include <vorl/gui/navigation/GuiSliderNode.h>

// What somebody does while the game crawls.

namespace
{

struct GuiSlowFrames : GuiWidgets
{
    void Point( float x, float y ) { input.Dispatch( MouseMoveEvent{ x / 1280, y / 720, 1, 1 } ); }

    void Send( std::uint32_t key, bool down )
    {
        input.DispatchKey( { key >= MOUSE_RIGHT     ? INPUT_DEVICE_MOUSE
                               : key >= PAD_DPAD_UP ? INPUT_DEVICE_PAD
                                                    : INPUT_DEVICE_KEYBOARD },
            key, down );
    }

    /// All within one frame.
    void Tap( const std::vector<std::uint32_t>& keys )
    {
        for ( const std::uint32_t key : keys )
            for ( const bool down : { true, false } )
                Send( key, down );
        Tick( 0.3f );
    }

    void Wait()
    {
        for ( int i = 0; i < 4; ++i )
            Tick( 0.3f );
    }
};

} // namespace

TEST_F( GuiSlowFrames, ADragEndsWhereItWasLetGo )
{
    auto& slider = *OpenGraph(
        Slider( "direction right" ) + Widget( "z", 0, 600 ), "s slider { direction horizontal } z button" )
                        .Find<GuiSliderNode>( "s" );
    for ( const std::uint32_t key : { MOUSE_LEFT, PAD_A } )
        for ( const bool isHeldBefore : { true, false } )
        {
            Move( 30, 50 );
            Send( key, true );
            if ( isHeldBefore )
                Tick( 0.3f );
            Point( 70, 50 );
            Send( key, false );
            Point( 20, 50 );
            Wait();
            EXPECT_FLOAT_EQ( slider.GetValue(), 0.7f ) << key << isHeldBefore;
            EXPECT_EQ( gui.GetScene().GetPointer(), At( 20, 50 ) );
        }
}

TEST_F( GuiSlowFrames, AnItemIsDroppedWhereItWasLetGo )
{
    const GuiNavMachine& machine = OpenGraph(
        Widget( "a", 0, 0 ) + Widget( "b", 0, 100 ) + Widget( "c", 0, 200 ), "a button; b button; c button" );
    std::string dropped;
    for ( const auto& node : machine.GetNodes() )
        node->GetInputCallbacks().Add(
            [&, slot = node.get()]( GuiInputCode code, float value )
            {
                if ( code == GUI_MOUSE_BUTTON_LEFT && value == 0 )
                    dropped += slot->GetPath().View();
                return false;
            } );
    Point( 20, 20 );
    Send( MOUSE_LEFT, true );
    Point( 20, 120 );
    Send( MOUSE_LEFT, false );
    Point( 20, 220 );
    Wait();
    EXPECT_EQ( dropped, "b" );
    EXPECT_EQ( GetSelected( machine ), "c" );
}

TEST_F( GuiSlowFrames, EachClickCountsWhereItWas )
{
    Watch( OpenGraph( Widget( "a", 0, 0 ) + Widget( "b", 0, 100 ), "a button; b button" ) );
    for ( const float y : { 20.0f, 120.0f, 120.0f } )
    {
        Point( 20, y );
        Send( MOUSE_LEFT, true );
        Send( MOUSE_LEFT, false );
    }
    Point( 600, 600 );
    Wait();
    EXPECT_EQ( pressed, "abb" );
}

TEST_F( GuiSlowFrames, KeysCountInTheirOrderAndAsOftenAsTheyCame )
{
    GuiNavMachine& machine =
        OpenGraph( Widget( "a", 0, 0 ) + Widget( "b", 0, 100 ) + Widget( "c", 0, 200 ) + Slider(),
            "a button { down b } b button { up a; down c } c button { up b; down s }"
            "s slider { direction horizontal; up c }" );
    Watch( machine );
    Tap( { VK_DOWN, VK_DOWN, VK_RETURN, VK_UP, VK_RETURN } );
    Tap( { VK_UP, VK_RETURN } );
    Tap( { VK_DOWN, VK_DOWN, VK_DOWN, VK_RIGHT, VK_RIGHT, VK_LEFT, VK_RIGHT } );
    Wait();
    EXPECT_EQ( pressed, "cba" );
    EXPECT_FLOAT_EQ( machine.Find<GuiSliderNode>( "s" )->GetValue(), 0.2f );
}

TEST_F( GuiSlowFrames, WhatFollowsAPressIsMeantForTheScreenThatItLeadsTo )
{
    Write( "sure.gui", MakeFile( Widget( "y", 500, 500 ), Graph( "y button" ) ) );
    GuiNavMachine& machine = OpenGraph( Widget( "a", 0, 0 ) + Widget( "b", 0, 100 ),
        "a button { down b; popup_gui_id sure; popup_confirmation_node y } b button" );
    Watch( machine );
    Tap( { VK_RETURN, VK_ESCAPE, VK_DOWN, VK_RETURN } );
    Wait();
    EXPECT_FALSE( gui.FindScreen( "sure" ) );
    EXPECT_EQ( pressed, "b" );
}

TEST_F( GuiSlowFrames, WhatIsPressedAnewInTheFrameOfItsReleaseCountsAsAnyPress )
{
    GuiNavMachine& machine = OpenGraph(
        Widget( "a", 0, 0 ) + Widget( "b", 0, 100 ) + Widget( "c", 0, 200 ) + Widget( "d", 0, 300 ),
        "a button { down b } b button { down c } c button { down d } d button" );
    Watch( machine );
    const auto tapTwice = [this]( std::uint32_t key )
    {
        Send( key, true );
        Tick( 0.5f );
        Send( key, false );
        Point( 600, 600 );
        Send( key, true );
        Tick( 0.5f );
        Send( key, false );
        Tick( 0.5f );
        Wait();
    };
    Move( 20, 20 );
    tapTwice( PAD_A ); // beside everything, it only shows what it would press
    EXPECT_EQ( pressed, "a" );
    tapTwice( VK_DOWN );
    EXPECT_EQ( GetSelected( machine ), "c" );
}

TEST_F( GuiSlowFrames, APressCountsOnceWhateverOthersPressMeanwhile )
{
    Watch( OpenGraph( Widget( "a", 0, 0 ), "a button" ) );
    constexpr ControllerId cOwn{ INPUT_DEVICE_PAD, 0 }, cOther{ INPUT_DEVICE_PAD, 1 };
    for ( const bool isHeard : { true, false } )
    {
        if ( !isHeard )
            GetActionMapperStack( "" )->SetControllers( { cOwn } );
        pressed.clear();
        for ( const auto& [pad, down] :
            { std::pair( cOwn, true ), { cOther, true }, { cOther, false }, { cOwn, false } } )
        {
            input.DispatchKey( pad, PAD_A, down );
            Tick();
        }
        EXPECT_EQ( pressed, "a" ) << isHeard;
    }
}
