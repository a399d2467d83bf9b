#include <engine/gui/GuiWidgetTest.h>

#include <random>

#include <vorl/gui/navigation/GuiKnobNode.h>
#include <vorl/gui/navigation/GuiSliderNode.h>

TEST_F( GuiWidgets, KeysFindAListAndItsSelectionWhateverThePointerDidThere )
{
    const GuiNavMachine& machine = OpenGraph(
        List( Widget( "0", 0, 0, Quad( "disabled" ) ) + Widget( "1", 0, 100 ) ) + Widget( "z", 0, 600 ),
        "l scroll_list { down z;" + Graph( "0 button { down 1 } 1 button { up 0 }" ) +
            "} z button { up l }" );
    GuiScrollList& list = *machine.Find<GuiScrollList>( "l" );
    Move( 50, 20 );
    Press( VK_DOWN, 2 );
    EXPECT_EQ( GetSelected( machine ), "z" );
    list.GetInnerMachine().Find<GuiButtonNode>( "0" )->SetState( GUI_BUTTON_STATE_DISABLED );
    Press( VK_UP );
    EXPECT_EQ( GetSelected( list.GetInnerMachine() ), "1" );
    Wheel( 1 );
    EXPECT_EQ( GetScroll( list ).y, 0 );
    Press( VK_UP );
    EXPECT_EQ( GetScroll( list ).y, -40 );
}

TEST_F( GuiWidgets, ListsFollowTheirSelection )
{
    const struct
    {
        const char* keys;
        bool horizontal;
        Vector2 scroll;
    } cases[] = { { "list_type buttons", false, { 0, -200 } }, { "list_type custom", false, { 0, -200 } },
        { "list_type buttons; direction horizontal", true, { -200, 0 } },
        { "list_type custom", true, { -200, 0 } }, { "list_type buttons", true, { 0, 0 } },
        { "list_type buttons; animation_type linear", false, { 0, 0 } },
        { "list_type custom; animation_type linear", false, { 0, -240 } } };

    for ( const auto& [keys, horizontal, scroll] : cases )
    {
        GuiScrollList& list = OpenList( keys, horizontal );
        Press( horizontal ? VK_RIGHT : VK_DOWN, 2 );
        EXPECT_EQ( GetSelected( list.GetInnerMachine() ), "2" ) << keys;
        EXPECT_NEAR( ( GetScroll( list ) - scroll ).Length(), 0, 0.01 ) << keys;
    }
}

TEST_F( GuiWidgets, KeysComeBackToTheEntryTheyLeft )
{
    GuiScrollList& list = OpenList( "" );
    Move( 20, 20 );
    Press( VK_DOWN, 4 );
    EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "z" );
    Press( VK_UP );
    EXPECT_EQ( GetSelected( list.GetInnerMachine() ), "3" );
    Press( VK_DOWN );
    list.GetArea().GetContent().RemoveChild( *list.GetArea().GetContent().FindChild( "3" ) );
    Press( VK_UP );
    EXPECT_EQ( GetSelected( list.GetInnerMachine() ), "2" );
    Press( VK_DOWN );
    EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "z" );
}

TEST_F( GuiWidgets, AListThatChangesWhileItIsOpenIsWorkedByKeys )
{
    GuiScrollList& list = OpenList( "" );
    GuiNavMachine& machine = list.GetInnerMachine();
    const auto remove = [&]( const char* id )
    {
        list.GetArea().GetContent().RemoveChild( *list.GetArea().GetContent().FindChild( id ) );
        Tick();
        return GetSelected( machine );
    };
    const auto add = [&]( const std::string& id, const char* after, GuiInputCode direction )
    {
        const auto file = ReadGuiFile( MakeFile( Widget( id, 0, 0 ) ) );
        const GuiGroup* entry = list.GetArea().GetContent().AddChild( *file->FindDef( id ) )->AsGroup();
        const auto def = MakeShared<GuiButtonDef>();
        def->path = id;
        machine.AddNode( def, machine.GetNode( after ), direction );
        EXPECT_FALSE( entry->FindChild( "neutral_selected" )->IsVisible() );
    };
    Press( VK_DOWN );
    EXPECT_EQ( remove( "1" ), "2" );
    EXPECT_EQ( remove( "3" ), "2" );
    add( "new", "2", GUI_DOWN );
    add( "first", "0", GUI_UP );
    add( "second", "first", GUI_DOWN );
    std::string way;
    for ( const std::uint32_t key : { VK_UP, VK_UP, VK_UP, VK_UP, VK_DOWN, VK_DOWN, VK_DOWN, VK_DOWN } )
    {
        Press( key );
        way += GetSelected( machine ) + " ";
    }
    EXPECT_EQ( way, "0 second first first second 0 2 new " );
    Press( VK_DOWN );
    EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "z" );
    for ( const char* id : { "0", "2", "new", "first", "second" } )
        remove( id );
    add( "only", "none", GUI_DOWN );
    Press( VK_UP );
    EXPECT_EQ( GetSelected( machine ), "only" );
}

TEST_F( GuiWidgets, AListFollowsEntriesInRowsAndNeverGoesBlank )
{
    std::string rows, nodes;
    for ( int i = 0; i < 4; ++i )
    {
        const std::string id = "row" + std::to_string( i );
        rows += id + " { type group; offset_y " + std::to_string( i * 100 ) + ";" +
                Widget( "b", 50, 0, "", 100, 100 ) + "}";
        nodes += id + ".b button {" + ( i < 3 ? "down row" + std::to_string( i + 1 ) + ".b" : "" ) + "}";
    }
    const std::string items = Widget( "l", 0, 0,
        "mask { type group; width 200; height 100; allow_overflow 0;"
        "content_group { type group; " +
            rows + "} }" );
    GuiScrollList& list =
        *OpenGraph( items, "l scroll_list { navigation { default_id row1.b; nodes {" + nodes + "} } }" )
             .Find<GuiScrollList>( "l" );
    EXPECT_EQ( GetScroll( list ).y, -100 ); // opens with its selection in view
    Press( VK_DOWN, 2 );
    EXPECT_EQ( GetScroll( list ).y, -300 );
    for ( const char* id : { "row3", "row2" } )
        list.GetArea().GetContent().RemoveChild( *list.GetArea().GetContent().FindChild( id ) );
    Tick();
    Tick();
    EXPECT_EQ( GetScroll( list ).y, -100 );
}

TEST_F( GuiWidgets, AnAutoListScrollsByItself )
{
    GuiScrollList& list = OpenList( "list_type auto" );
    float farthest = 0;
    for ( int i = 0; i < 40; ++i )
    {
        Tick( 0.05f );
        farthest = std::min( farthest, list.GetArea().GetContent().GetAnimated().offset.y );
    }
    EXPECT_NEAR( farthest, -300, 30 );
    EXPECT_FALSE( list.HandleScroll( -1, gui.GetScene().GetViewData() ) );
    list.Detach();
    Tick();
    EXPECT_TRUE( gui.GetScene().GetAnimationsSystem().IsIdle() );
}

TEST_F( GuiWidgets, ThePointerWorksAList )
{
    GuiScrollList& list = OpenList( "" );
    Watch( list.GetInnerMachine() );
    Click( 420, 70 );
    Press( MOUSE_LEFT );
    Click( 420, 20 );
    EXPECT_NEAR( GetScroll( list ).y, -100, 0.01 );
    Click( 20, 20 );
    Click( 210, 99 ); // below the thumb
    Click( 20, 20 );
    EXPECT_EQ( pressed, "13" );

    Move( 210, 90 );
    Hold( MOUSE_LEFT, true );
    Move( 420, 65 );
    Hold( MOUSE_LEFT, false ); // over a scroll button
    Move( 210, 10 );
    EXPECT_NEAR( GetScroll( list ).y, -200, 0.1 );
}

TEST_F( GuiWidgets, ASliderThatFillsItsListIsClicked )
{
    GuiScrollList& list =
        *OpenGraph( List( Slider() ), "l scroll_list {" + Graph( "s slider { direction horizontal }" ) + "}" )
             .Find<GuiScrollList>( "l" );
    Click( 70, 50 );
    EXPECT_FLOAT_EQ( list.GetInnerMachine().Find<GuiSliderNode>( "s" )->GetValue(), 0.7f );
    Wheel( -1 );
    Press( VK_DOWN );
    EXPECT_EQ( GetScroll( list ), Vector2() );
    EXPECT_FALSE( screen->FindItemByPath( "l.vertical_scroll_bar" )->IsVisible() );
}

TEST_F( GuiWidgets, AClickSetsASliderTheWayItsBarFills )
{
    const struct
    {
        const char *bar, *keys;
        float value;
    } cases[] = { { "direction right", "direction horizontal", 0.3f },
        { "direction left", "direction horizontal", 0.7f }, { "direction up", "", 1 },
        { "direction down", "default 1", 0 }, { "direction up", "change 0.3", 0.9f },
        { "", "direction horizontal; change 0", 0.32f }, { "", "min 2; max 2", 2 } };

    for ( const auto& [bar, keys, value] : cases )
    {
        auto* slider =
            OpenGraph( Slider( bar ), std::string( "s slider {" ) + keys + "}" ).Find<GuiSliderNode>( "s" );
        Click( 32, 2 );
        EXPECT_NEAR( slider->GetValue(), value, 0.001 ) << bar << ", " << keys;
    }
}

TEST_F( GuiWidgets, ASliderIsSteppedAndForgetsWhereThePointerWas )
{
    GuiNavMachine& machine = OpenGraph( Slider( "direction up", ScrollButtons() ) + Widget( "z", 0, 600 ),
        "s slider { right z } z button { left s }" + ScrollNodes( "s" ) );
    GuiSliderNode& slider = *machine.Find<GuiSliderNode>( "s" );
    Press( VK_UP, 2 );
    Click( 420, 20 );
    Press( MOUSE_LEFT );
    Click( 420, 70 );
    EXPECT_FLOAT_EQ( slider.GetValue(), 0.3f );
    Move( 50, 1 );
    Press( VK_RIGHT );
    Move( 20, 620 );
    Press( VK_LEFT );
    Press( VK_RETURN );
    EXPECT_FLOAT_EQ( slider.GetValue(), 0.3f );
    slider.Detach();
    EXPECT_EQ( machine.GetNodes().size(), 1u );
}

TEST_F( GuiWidgets, ATabMovesOneHeaderAPress )
{
    OpenTab( Widget( "a", 0, 0 ), "a button" );
    Press( PAD_RIGHT_SHOULDER );
    EXPECT_EQ( GetPage(), "p1" );
    Click( 820, 70 );
    EXPECT_EQ( GetPage(), "p2" );
    Click( 820, 20 );
    EXPECT_EQ( GetPage(), "p1" );

    // Another screen comes and goes while the pointer leaves the button.
    GuiRootGroup& other = Open( Widget( "a", 0, 0 ), Graph( "a button" ) );
    Move( 600, 600 );
    gui.GetScene().Remove( other );
    Press( VK_LEFT, 2 );
    EXPECT_EQ( GetPage(), "p1" );

    screen->RemoveChild( *screen->FindChild( "t" ) );
    Click( 820, 20 );
    EXPECT_EQ( screen->GetNavMachine().GetNodes().size(), 1u );
}

TEST_F( GuiWidgets, ATabWithoutDefaultShowsItsFirstPage )
{
    std::string headers, pages;
    for ( const std::string page : { "0", "1", "2" } )
    {
        headers += "h" + page + " tab_header { subtab p" + page + " }";
        pages += "p" + page + " subtab {" + Graph( "a button" ) + "}";
    }
    OpenGraph(
        Tab( Widget( "a", 0, 0 ) ), "t tab { buttons {" + Graph( headers ) + "} subtabs {" + pages + "} }" );
    EXPECT_EQ( GetPage(), "p0" );
    EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "t" );
}

TEST_F( GuiWidgets, TheOnlyNodeOfAPageKeepsTheDirectionsThatItUses )
{
    GuiTab& tab = OpenTab( List( Entries() ), "l scroll_list {" + EntryGraph() + "}" );
    Press( VK_DOWN, 3 );
    EXPECT_EQ(
        GetSelected( tab.GetPageMachine( "p0" )->Find<GuiScrollList>( "l" )->GetInnerMachine() ), "3" );
    Press( VK_DOWN );
    EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "z" );
}

TEST_F( GuiWidgets, KeysTakeAPageOverFromThePointer )
{
    GuiTab& tab = OpenTab( Widget( "a", 0, 0 ) + Widget( "b", 0, 50 ), "a button { down b } b button" );
    Watch( *tab.GetPageMachine( "p0" ) );
    Move( 600, 600 );
    Press( VK_DOWN );
    Press( VK_RETURN );
    EXPECT_EQ( pressed, "b" );
}

TEST_F( GuiWidgets, WidgetsThatLackPartsDoNothing )
{
    GuiNavMachine& machine = OpenGraph(
        Widget( "s", 0, 0 ) + Widget( "t", 0, 100, "buttons { type group } subtabs { type group }" ) +
            Widget( "u", 0, 200 ) + "b { type group }",
        "s slider { down t; direction horizontal } t tab; u tab; b button" );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "false", "m_headerGroup", "false", "m_visualState != GUI_BUTTON_STATE_INVALID",
            "m_visualState & GUI_BUTTON_STATE_MASK" } ) );
    Click( 20, 120 );
    Click( 70, 20 );
    Press( VK_DOWN );
    EXPECT_FALSE( machine.GetNode( "t" )->HandleInput( GUI_RB, 1 ) );
    EXPECT_EQ( GetSelected( machine ), "s" );
    EXPECT_EQ( machine.Find<GuiSliderNode>( "s" )->GetValue(), 0 );
}

TEST_F( GuiWidgets, AnyCallbackMayRemoveAnyItem )
{
    constexpr std::uint32_t cKeys[] = {
        VK_DOWN, VK_UP, VK_LEFT, VK_RIGHT, VK_RETURN, VK_ESCAPE, VK_NEXT, VK_PRIOR };
    std::mt19937 random( 1 );
    int removals = 0;
    const auto removeOne = [&]
    {
        std::vector<GuiItem*> groups;
        screen->Visit( [&]( GuiItem& item )
            { groups.insert( groups.end(), item.AsGroup() && &item != screen, &item ); } );
        if ( random() % 4 == 0 && !groups.empty() && ++removals )
            gui.GetScene().Remove( *groups[random() % groups.size()] );
    };
    for ( int round = 0; round < 10; ++round )
    {
        OpenTab( List( Entries() ), "l scroll_list {" + EntryGraph() + "}" + ScrollNodes( "l" ) );
        screen->Visit(
            [&]( GuiItem& item )
            {
                if ( GuiNavNode* node = item.GetNavNode() )
                {
                    node->GetSelectionCallbacks().Add( [&]( bool ) { removeOne(); } );
                    node->GetInputCallbacks().Add( [&]( GuiInputCode, float ) { removeOne(); } );
                }
            } );
        for ( int step = 0; step < 30; ++step )
            if ( random() % 2 )
                Press( cKeys[random() % std::size( cKeys )] );
            else
                Click( std::array{ 20.f, 210.f, 420.f, 820.f }[random() % 4],
                    std::array{ 20.f, 70.f, 320.f }[random() % 3] );
        gui.GetScene().Remove( *screen );
    }
    EXPECT_GT( removals, 50 );
    EXPECT_THAT( reports.TakeAssertions(),
        testing::Each( testing::StartsWith( "Warning: Unable to find selectable" ) ) );
}

TEST_F( GuiWidgets, AKnobInAListOnAPageHoldsThePointerAndTellsItsListener )
{
    struct Counter : GuiButtonEventListener
    {
        void OnValueChanged( GuiNavNode& ) override { ++changes; }

        int changes = 0;
    };

    GuiTab& tab = OpenTab( List( "k { type group; " + Quad( "rotor" ) + "}" ),
        "l scroll_list {" + Graph( "k knob { value1 8 }" ) + "}" + ScrollNodes( "l" ) );
    GuiKnobNode& knob =
        *tab.GetPageMachine( "p0" )->Find<GuiScrollList>( "l" )->GetInnerMachine().Find<GuiKnobNode>( "k" );
    const auto counter = MakeShared<Counter>();
    knob.SetListener( counter );
    Move( 20, 8 );
    Hold( MOUSE_LEFT, true );
    Move( 420, 20 ); // the scroll buttons of the list and of the tab
    Move( 820, 80 );
    Hold( MOUSE_LEFT, false );
    Move( 20, 30 );
    EXPECT_NEAR( knob.GetValue(), 3.5, 0.01 );
    Press( MOUSE_RIGHT );
    EXPECT_EQ( knob.GetValue(), 1 );
    EXPECT_EQ( counter->changes, 3 );
}
