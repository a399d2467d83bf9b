#include <engine/gui/GuiWidgetTest.h>

#include <vorl/gui/navigation/GuiSliderNode.h>

// Widgets where the pointer has come to rest while keys are used, and where it comes back.

TEST_F( GuiWidgets, KeysWorkATabWhosePointerRestsOnItsScrollButton )
{
    GuiTab& tab = OpenTab( Widget( "a", 0, 0 ), "a button" );
    Watch( *tab.GetPageMachine( "p1" ) );
    Click( 820, 70 );
    Press( VK_RETURN );
    EXPECT_EQ( GetPage() + pressed, "p1b" );
    Press( VK_DOWN );
    EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "z" );
}

TEST_F( GuiWidgets, KeysChangeASliderThatThePointerRestsOn )
{
    auto& slider = *OpenGraph( Slider( "direction right" ), "s slider { direction horizontal }" )
                        .Find<GuiSliderNode>( "s" );
    Click( 50, 50 );
    Press( VK_RIGHT, 3 );
    Press( VK_RETURN );
    EXPECT_FLOAT_EQ( slider.GetValue(), 0.8f );
    Press( MOUSE_LEFT );
    EXPECT_FLOAT_EQ( slider.GetValue(), 0.5f );
}

TEST_F( GuiWidgets, TheWheelScrollsTheListUnderThePointer )
{
    GuiScrollList& list = OpenList( "" );
    Move( 20, 20 );
    Press( VK_DOWN, 4 );
    EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "z" );
    Wheel( 1 );
    EXPECT_NEAR( GetScroll( list ).y, -180, 0.01 );
    EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "z" );
}

TEST_F( GuiWidgets, ThePointerFindsATooltipAgainAfterAHeader )
{
    Write( "tip.gui", MakeFile( "t { type quad; size_x 9; size_y 9 }" ) );
    OpenTab( Widget( "a", 0, 0, "tooltip { gui_id tip }" ), "a button" );
    const auto hasTooltip = [&]( float y )
    {
        Move( 20, y );
        Tick( 1 );
        return gui.GetScene().GetTooltipScreen() != nullptr;
    };
    EXPECT_TRUE( hasTooltip( 20 ) );
    EXPECT_FALSE( hasTooltip( 320 ) );
    EXPECT_TRUE( hasTooltip( 20 ) );
}

TEST_F( GuiWidgets, WhatIsScrolledAwayLosesItsTooltip )
{
    Write( "row.gui", MakeFile( "t { type quad; size_x 9; size_y 9 }" ) );
    GuiScrollList& list = OpenList( "" );
    list.GetArea().GetContent().AddChild(
        *ReadGuiFile( MakeFile( Widget( "tip", 0, 0, "tooltip { gui_id row }" ) ) )->FindDef( "tip" ) );
    gui.GetScene().SetSelectedItem( list.GetArea().GetContent().FindChild( "tip" ) );
    Tick( 1 );
    EXPECT_TRUE( gui.GetScene().GetTooltipScreen() );
    list.GetArea().ScrollToPosition( 1, 1 );
    Tick();
    EXPECT_FALSE( gui.GetScene().GetTooltipScreen() );
}

TEST_F( GuiWidgets, KeysReadATextToItsEndAndThenLeaveIt )
{
    GuiNavMachine& machine =
        OpenGraph( List( "text { type quad; size_x 100; size_y 300 }" ) + Widget( "z", 0, 600 ),
            "l scroll_list { down z } z button { up l }" );
    auto& list = *machine.Find<GuiScrollList>( "l" );
    Press( VK_DOWN, 2 );
    EXPECT_EQ( GetScroll( list ).y, -200 );
    EXPECT_EQ( GetSelected( machine ), "l" );
    Press( VK_DOWN );
    EXPECT_EQ( GetSelected( machine ), "z" );
    Press( VK_UP, 2 );
    EXPECT_EQ( GetScroll( list ).y, -80 );
}

TEST_F( GuiWidgets, AListEndsWithItsLastEntryWhenTheSelectedOneGoes )
{
    GuiScrollList& list = OpenList( "" );
    Press( VK_DOWN, 3 );
    list.GetArea().GetContent().RemoveChild( *list.GetArea().GetContent().FindChild( "3" ) );
    Tick();
    EXPECT_EQ( GetScroll( list ).y, -200 );
}
