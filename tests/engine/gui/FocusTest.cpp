#include <engine/gui/GuiInputTest.h>

#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/gui/navigation/GuiSliderNode.h>
#include <vorl/input/MouseCursorManager.h>

namespace
{

struct GuiFocus : GuiInputTest
{
    GuiNavMachine& OpenPair( const std::string& keys = "" )
    {
        GuiNavMachine& machine = OpenGraph(
            Widget( "a", 0, 0 ) + Widget( "b", 0, 100 ), "a button { down b } b button { up a }", keys );
        Watch( machine );
        return machine;
    }

    /// Answers with "y" at 500, 500.
    void WritePopup( const char* file )
    {
        Write( file, MakeFile( Widget( "y", 500, 500 ), Graph( "y button" ) ) );
    }

    SharedPtr<ActionMapper> AddGame()
    {
        const auto game = MakeShared<ActionMapper>();
        game->AddKeyAction( "use", VK_RETURN );
        game->SetStickAction( "walk", PAD_LEFT, 1 );
        game->m_triggerActions[PAD_RIGHT] = "fire";
        GetActionMapperStack( "" )->AddMapper( "game", game );
        Tick();
        return game;
    }
};

} // namespace

TEST_F( GuiFocus, TheTopmostShownScreenHasIt )
{
    GuiNavMachine& high = OpenPair( "priority 2" );
    GuiRootGroup* highScreen = screen;
    GuiNavMachine &first = OpenPair(), &second = OpenPair();
    const auto selected = [&] {
        return Texts{ GetSelected( high ), GetSelected( first ), GetSelected( second ) };
    };
    Press( VK_DOWN );
    EXPECT_EQ( selected(), ( Texts{ "b", "", "" } ) );
    highScreen->SetVisible( false );
    Tick();
    EXPECT_EQ( selected(), ( Texts{ "", "", "a" } ) );
    highScreen->SetVisible( true );
    Tick();
    EXPECT_EQ( selected(), ( Texts{ "b", "", "" } ) );
}

TEST_F( GuiFocus, AMenuKeepsItsInputsFromTheGame )
{
    const auto game = AddGame();
    const auto heard = [&] {
        return std::array{ game->GetValue( "use" ), game->GetValue( "walk" ), game->GetValue( "fire" ) };
    };
    input.Dispatch( StickEvent{ { INPUT_DEVICE_PAD }, PAD_LEFT, 0, 1 } );
    input.Dispatch( TriggerEvent{ { INPUT_DEVICE_PAD }, PAD_RIGHT, 1 } );
    Tick();
    OpenPair();
    Hold( VK_RETURN, true );
    EXPECT_THAT( heard(), testing::ElementsAre( 0, 0, 0 ) );
    gui.GetScene().Remove( *screen );
    Tick();
    Tick();
    EXPECT_THAT( heard(), testing::ElementsAre( 0, 1, 1 ) ); // the key that closed it does nothing more
}

TEST_F( GuiFocus, AKeyThatOpensAMenuDoesNotActInIt )
{
    const auto game = AddGame();
    Hold( VK_RETURN, true );
    OpenPair();
    Tick( 1 );
    Hold( VK_RETURN, false );
    EXPECT_EQ( pressed, "" );
    EXPECT_FALSE( game->IsActionActive( "use" ) );

    // Nor is one that was held when the last menu closed taken to be held still.
    Hold( VK_RETURN, true );
    gui.GetScene().Remove( *screen );
    Hold( VK_RETURN, false );
    Watch( Open( Widget( "c", 0, 0 ), Graph( "c button" ) ).GetNavMachine() );
    Press( VK_RETURN );
    EXPECT_EQ( pressed, "ac" );
}

TEST_F( GuiFocus, AKeyThatClosesAMenuPressesNothingInTheNext )
{
    for ( const unsigned key : { unsigned( VK_RETURN ), unsigned( MOUSE_LEFT ), unsigned( PAD_A ) } )
    {
        pressed.clear();
        Watch( OpenGraph( Widget( "a", 0, 0 ), "a button" ) );
        Move( 20, 20 );
        Hold( key, true );
        gui.GetScene().Remove( *screen );
        Tick();
        screen = &Open( Widget( "b", 0, 0 ), Graph( "b button" ) );
        Watch( screen->GetNavMachine() );
        Tick();
        Hold( key, false );
        EXPECT_EQ( pressed, "a" ) << key;
        Press( key );
        EXPECT_EQ( pressed, "ab" ) << key;
        gui.GetScene().Remove( *screen );
        Tick();
    }
}

TEST_F( GuiFocus, APressCountsOnceThoughAnotherPlayerHoldsTheKeyFromBeforeTheMenu )
{
    constexpr ControllerId cOwn{ INPUT_DEVICE_PAD, 0 }, cOther{ INPUT_DEVICE_PAD, 1 };
    input.DispatchKey( cOther, PAD_A, true );
    Tick();
    Watch( OpenGraph( Widget( "a", 0, 0 ), "a button" ) );
    for ( const bool down : { true, false } )
    {
        input.DispatchKey( cOwn, PAD_A, down );
        Tick();
        Tick();
    }
    EXPECT_EQ( pressed, "a" );
}

TEST_F( GuiFocus, ARepeatedEventIsNoPress )
{
    OpenPair();
    for ( int i = 0; i < 3; ++i )
        Hold( VK_RETURN, true );
    EXPECT_EQ( pressed, "a" );
}

TEST_F( GuiFocus, AMenuThatOpensOverTheGameHasItsDefaultSelected )
{
    Move( 600, 600 );
    Press( PAD_START );
    EXPECT_EQ( GetSelected( OpenPair() ), "a" );
}

TEST_F( GuiFocus, AMouseThatOnlyRestsThereSelectsNothing )
{
    MouseCursorManager::Instance()->GetGamepadPointer().Rest(); // as when the program starts
    Tick();
    GuiNavMachine& machine = OpenPair();
    Move( 20, 120 );
    EXPECT_EQ( GetSelected( machine ), "a" );
    Move( 21, 120 );
    EXPECT_EQ( GetSelected( machine ), "b" );
}

TEST_F( GuiFocus, AScreenWithoutAnythingToPressLeavesTheGameItsInputs )
{
    const auto game = AddGame();
    const auto isHeard = [&]
    {
        Hold( VK_RETURN, true );
        const bool isActive = game->IsActionActive( "use" );
        Hold( VK_RETURN, false );
        return isActive;
    };
    OpenPair();
    const auto show = [&]( bool isShown )
    {
        for ( const char* id : { "a", "b" } )
            screen->FindChild( id )->SetVisible( isShown );
        Tick();
    };
    show( false );
    EXPECT_TRUE( isHeard() );
    show( true );
    EXPECT_FALSE( isHeard() );
    EXPECT_EQ( pressed, "a" );
    gui.GetScene().Remove( *screen );

    OpenPair( "shortcuts { Accept b }" );
    show( false );
    EXPECT_FALSE( isHeard() );
    EXPECT_EQ( pressed, "ab" );
}

TEST_F( GuiFocus, AScreenThatThePointerHasOpenedHighlightsWhatItIsOn )
{
    WritePopup( "pointed.gui" );
    OpenGraph( Widget( "a", 500, 500 ), "a button { popup_gui_id pointed; popup_confirmation_node y }" );
    Click( 520, 520 );
    Tick();
    ASSERT_TRUE( gui.FindScreen( "pointed" ) );
    EXPECT_EQ( GetSelected( gui.FindScreen( "pointed" )->GetNavMachine() ), "y" );
}

TEST_F( GuiFocus, KeysGetASelectionBackFromThePointerAndFromRemovedNodes )
{
    GuiNavMachine& machine = OpenPair();
    Move( 600, 600 );
    EXPECT_EQ( GetSelected( machine ), "" );
    Press( VK_UP );
    EXPECT_EQ( GetSelected( machine ), "a" );
    screen->RemoveChild( *screen->FindChild( "a" ) );
    Press( VK_UP );
    EXPECT_EQ( GetSelected( machine ), "b" );
}

TEST_F( GuiFocus, WhatComesToLieUnderThePointerIsHighlighted )
{
    GuiNavMachine& machine =
        OpenGraph( "s { type group; container_type 2;" + Widget( "a", 0, 0, "z_order 1" ) +
                       Widget( "b", 0, 0, "z_order 2" ) + "}" + Widget( "cover", 0, 0, "z_order 9" ),
            "s.a button; s.b button; cover button" );
    Move( 20, 20 );
    EXPECT_EQ( GetSelected( machine ), "cover" );
    screen->FindChild( "cover" )->SetVisible( false );
    Tick();
    Tick();
    EXPECT_EQ( GetSelected( machine ), "s.a" );
    screen->Find<GuiGroup>( "s" )->RemoveChild( *screen->FindItemByPath( "s.a" ) );
    Tick();
    Tick();
    EXPECT_EQ( GetSelected( machine ), "s.b" );
}

TEST_F( GuiFocus, AClickGoesToWhatThePointerIsOn )
{
    GuiNavMachine& machine = OpenPair();
    Move( 20, 20 );
    Press( VK_DOWN );
    Press( MOUSE_LEFT );
    EXPECT_EQ( pressed, "a" );

    int doubleClicks = 0;
    machine.Find<GuiButtonNode>( "a" )->GetDoubleClickCallbacks().Add( [&] { return ++doubleClicks < 0; } );
    for ( int i = 0; i < 2; ++i )
    {
        Hold( MOUSE_DOUBLE_CLICK, true );
        Tick();
    }
    EXPECT_EQ( doubleClicks, 2 );
}

TEST_F( GuiFocus, AShortcutPressesItsNode )
{
    GuiNavMachine& machine = OpenPair( "shortcuts { Alter_1 b; Cancel gone }" );
    Press( PAD_B );
    Press( PAD_X, 2 );
    EXPECT_EQ( pressed, "bb" );
    EXPECT_EQ( GetSelected( machine ), "b" );
    Press( VK_UP );
    screen->FindChild( "b" )->SetVisible( false );
    Press( PAD_X );
    EXPECT_EQ( pressed, "bbb" );
    EXPECT_EQ( GetSelected( machine ), "a" );
}

TEST_F( GuiFocus, KeysReachOnlyWhatIsShown )
{
    GuiNavMachine& machine = OpenGraph( Widget( "a", 0, 0, "visible 0;" ) + Widget( "b", 0, 100 ) +
                                            Widget( "c", 0, 200, "visible 0;" ) + Widget( "d", 0, 300 ),
        "a button { down b } b button { up a; down c } c button { up b; down d } d button { up c }" );
    const auto show = [&]( const char* id, bool isShown )
    {
        screen->FindChild( id )->SetVisible( isShown );
        Tick();
        return GetSelected( machine );
    };
    Watch( machine );
    Press( VK_RETURN );
    Press( VK_UP );
    Press( VK_DOWN );
    Press( VK_RETURN );
    EXPECT_EQ( pressed, "bd" );
    EXPECT_EQ( show( "d", false ), "b" );
    EXPECT_EQ( show( "b", false ), "" );
    Press( VK_RETURN );
    EXPECT_EQ( pressed, "bd" );
    EXPECT_EQ( show( "b", true ), "b" );
}

TEST_F( GuiFocus, TheNearestThatIsShownGetsTheSelectionOfAHiddenRow )
{
    std::string rows, nodes;
    for ( int i = 0; i < 6; ++i )
    {
        const std::string id( 1, char( 'a' + i ) );
        rows += Widget( id, 0, i * 50, i == 1 ? "visible 0;" : "" );
        nodes += id + " button {" + ( i > 0 ? " up " + std::string( 1, char( 'a' + i - 1 ) ) + ";" : "" ) +
                 ( i < 5 ? " down " + std::string( 1, char( 'a' + i + 1 ) ) : "" ) + "}";
    }
    GuiNavMachine& machine = OpenGraph( rows, nodes );
    Watch( machine );
    for ( const char* id : { "a", "c", "d" } )
    {
        screen->FindChild( id )->SetVisible( false );
        Press( VK_RETURN );
    }
    EXPECT_EQ( pressed, "cde" );
}

TEST_F( GuiFocus, WhatIsEnabledAgainWhileItIsSelectedShowsThat )
{
    GuiNavMachine& machine = OpenGraph( Widget( "a", 0, 0, Quad( "disabled" ) ), "a button" );
    auto& button = *machine.Find<GuiButtonNode>( "a" );
    button.SetState( GUI_BUTTON_STATE_DISABLED );
    button.SetState( GUI_BUTTON_STATE_NEUTRAL );
    EXPECT_TRUE( button.IsSelected() && screen->FindItemByPath( "a.neutral_selected" )->IsVisible() );
}

TEST_F( GuiFocus, WhatIsDisabledOnlyRaisesItsEvent )
{
    const std::string disabled = Quad( "disabled" ) + Quad( "disabled_selected" );
    GuiNavMachine& machine =
        OpenGraph( Widget( "buy", 0, 0, disabled ) + Widget( "s", 0, 100, disabled + "bar { type bar }" ),
            "buy button { down s } s slider { direction horizontal; default 0.5 }" );
    auto& buy = *machine.Find<GuiButtonNode>( "buy" );
    int bought = 0;
    buy.GetActivationCallbacks().Add(
        [&] { return ++bought, buy.SetState( GUI_BUTTON_STATE_DISABLED_SELECTED ); } );
    Press( VK_RETURN, 3 );
    EXPECT_EQ( bought, 1 );
    auto& slider = *machine.Find<GuiSliderNode>( "s" );
    slider.SetValue( 7 );
    EXPECT_EQ( slider.GetValue(), 1 );
    slider.SetState( GUI_BUTTON_STATE_DISABLED );
    Press( VK_DOWN );
    Press( VK_LEFT );
    EXPECT_EQ( slider.GetValue(), 1 );
}

TEST_F( GuiFocus, DirectionsPassWhatCannotBeSelectedAndStopInARing )
{
    std::string items = Widget( "a", 0, 0 ) + Widget( "b", 0, 100 );
    for ( const std::string id : { "x", "y", "z" } )
        items += id + " { type group; " + Quad( "neutral" ) + "}";
    GuiNavMachine& machine =
        OpenGraph( items, "a button { right x; down x } b button; x button { right y; down b }"
                          "y button { right z } z button { right x }" );
    Press( VK_RIGHT );
    EXPECT_EQ( GetSelected( machine ), "a" );
    Press( VK_DOWN );
    EXPECT_EQ( GetSelected( machine ), "b" );
    Move( 20, 20 );
    machine.Clear();
    EXPECT_FALSE( machine.GetHoveredNode() || machine.GetSelectedNode() || machine.GetLastSelectedNode() );
}

TEST_F( GuiFocus, APopupThatGoesOtherwiseCountsAsCancelled )
{
    WritePopup( "goes.gui" );
    GuiNavMachine& machine =
        OpenGraph( Widget( "a", 0, 0 ), "a button { popup_gui_id goes; popup_confirmation_node y }" );
    Watch( machine );
    Press( VK_RETURN );
    gui.CloseScreen( "goes" );
    Press( VK_RETURN );
    ASSERT_TRUE( gui.FindScreen( "goes" ) );
    gui.FindScreen( "goes" )->SetVisible( false );
    Press( VK_RETURN );
    EXPECT_EQ( pressed, "" );
    ASSERT_TRUE( gui.FindScreen( "goes" ) );
    gui.GetScene().Remove( *screen );
    EXPECT_TRUE( gui.GetScene().GetScreens().empty() );
}

TEST_F( GuiFocus, AButtonOfAListIsNotLeftSelectedByItsPopup )
{
    WritePopup( "asks.gui" );
    OpenGraph(
        Widget( "l", 0, 0, "mask { type group; content_group { type group; " + Widget( "a", 0, 0 ) + "} }" ),
        "l scroll_list {" + Graph( "a button { popup_gui_id asks; popup_confirmation_node y }" ) + "}" );
    auto& button =
        dynamic_cast<GuiButtonNode&>( *screen->FindItemByPath( "l.mask.content_group.a" )->GetNavNode() );
    Watch( button.GetMachine() );
    Click( 20, 20 );
    Click( 520, 520 );
    Move( 530, 530 );
    EXPECT_EQ( pressed, "a" );
    EXPECT_FALSE( button.IsSelected() );
}

TEST_F( GuiFocus, WithoutAnOwnerAPopupButtonActsAtOnce )
{
    GuiNavMachine& machine = OpenGraph( Widget( "a", 0, 0 ), "a button { popup_gui_id none }" );
    Watch( machine );
    machine.Show( nullptr );
    Press( VK_RETURN );
    EXPECT_EQ( pressed, "a" );
}

TEST_F( GuiFocus, AToggleRaisesItsEventsInOrder )
{
    struct : GuiNavMachineOwner
    {
        void OnNodeEvent( GuiItem&, GuiNavEvent event ) override
        {
            events.push_back( GetGuiNavEventName( event ) );
        }

        Texts events;
    } owner;

    GuiNavMachine& machine = OpenGraph(
        Widget( "a", 0, 0, Quad( "active" ) + Quad( "active_selected" ) + Quad( "disabled_selected" ) ),
        "a button" );
    machine.Show( &owner );
    Press( VK_RETURN, 2 );
    machine.Find<GuiButtonNode>( "a" )->SetState( GUI_BUTTON_STATE_DISABLED_SELECTED );
    Press( VK_RETURN );
    EXPECT_EQ( owner.events,
        ( Texts{ "OnShow", "OnExitNeutralSelected", "OnNeutralActivatePositive", "OnEnterActiveSelected",
            "OnExitActiveSelected", "OnActiveActivatePositive", "OnEnterNeutralSelected",
            "OnExitNeutralSelected", "OnDisable", "OnEnterDisabled", "OnDisabledActivateNegative" } ) );
    machine.Show( nullptr );
}

TEST( GuiVariables, ThoseOfTheFrameCounterExist )
{
    for ( const char* name : { "r_show_fps", "r_show_fps_config", "r_show_fps_pos" } )
        EXPECT_TRUE( GetConfigVarRegistry()->Find( name ) ) << name;
}
