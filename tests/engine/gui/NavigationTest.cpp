#include <engine/gui/GuiInputTest.h>

#include <vorl/gui/navigation/GuiKnobNode.h>
#include <vorl/gui/navigation/GuiScrollList.h>
#include <vorl/gui/navigation/GuiSliderNode.h>
#include <vorl/gui/navigation/GuiTab.h>
#include <vorl/gui/navigation/GuiTextEditNode.h>

namespace
{

struct GuiNavigation : GuiInputTest
{
    void OpenMenu()
    {
        menu = gui.OpenScreen( "menu", model );
        GuiNavMachine& machine = menu->GetNavMachine();
        list = machine.Find<GuiScrollList>( "levels" );
        volume =
            machine.Find<GuiTab>( "options" )->GetPageMachine( "sound" )->Find<GuiSliderNode>( "volume" );
        password = machine.Find<GuiTab>( "options" )
                       ->GetPageMachine( "account" )
                       ->Find<GuiTextEditNode>( "password" );
        machine.Find<GuiButtonNode>( "quit" )->GetActivationCallbacks().Add(
            [this] { return !gui.CloseScreen( "menu" ); } );
        Tick();
    }

    float GetScroll() { return list->GetArea().GetContent().GetOffset().y; }

    void WorkMenu( std::uint32_t down, std::uint32_t right, std::uint32_t nextPage, std::uint32_t accept,
        std::uint32_t cancel )
    {
        OpenMenu();
        for ( int i = 0; i < 3; ++i )
            Press( down );
        EXPECT_EQ( GetScroll(), -80 );
        Press( down );
        Press( right );
        EXPECT_FLOAT_EQ( volume->GetValue(), 0.6f );
        Press( nextPage );
        EXPECT_TRUE( password->IsShownInTree() && !volume->IsShownInTree() );
        Press( accept );
        Press( down );
        EXPECT_TRUE( password->IsEditing() );
        Press( cancel );
        EXPECT_FALSE( password->IsEditing() );
        Press( down );
        Press( accept );
        EXPECT_TRUE( gui.FindScreen( "confirm" ) );
        Press( cancel );
        EXPECT_TRUE( gui.FindScreen( "menu" ) && !gui.FindScreen( "confirm" ) );
        Press( accept );
        Press( accept );
        EXPECT_TRUE( gui.GetScene().GetScreens().empty() );
        EXPECT_FALSE( GetActionMapperStack( "" )->FindMapper( "gui" ) );
    }

    GuiRootGroup* menu = nullptr;
    GuiScrollList* list = nullptr;
    GuiSliderNode* volume = nullptr;
    GuiTextEditNode* password = nullptr;
};

} // namespace

TEST_F( GuiNavigation, KeysAloneWorkTheMenu )
{
    WorkMenu( VK_DOWN, VK_RIGHT, VK_NEXT, VK_RETURN, VK_ESCAPE );
}

TEST_F( GuiNavigation, APadAloneWorksTheMenu )
{
    WorkMenu( PAD_DPAD_DOWN, PAD_DPAD_RIGHT, PAD_RIGHT_SHOULDER, PAD_A, PAD_B );
}

TEST_F( GuiNavigation, ThePointerOfAMouseOrAPadAloneWorksTheMenu )
{
    for ( const std::uint32_t key : { MOUSE_LEFT, PAD_A } )
    {
        clickKey = key;
        OpenMenu();
        Move( 510, 210 );
        Hold( key, true );
        Move( 900, 230 );
        Hold( key, false );
        Move( 510, 270 );
        EXPECT_NEAR( GetScroll(), -40, 0.1 );
        Wheel( -1 );
        EXPECT_EQ( GetScroll(), -80 );
        Click( 561, 255 );
        EXPECT_EQ( volume->GetValue(), 0 );
        Click( 800, 220 );
        Click( 600, 270 );
        Type( "ab" );
        Click( 569, 270 );
        EXPECT_TRUE( password->IsEditing() );
        Type( "c" );
        EXPECT_EQ( password->GetText(), "cab" );
        Click( 50, 50 );
        EXPECT_FALSE( password->IsEditing() );
        Click( 350, 360 );
        Click( 700, 420 );
        EXPECT_TRUE( gui.FindScreen( "menu" ) && !gui.FindScreen( "confirm" ) );
        Click( 350, 360 );
        Click( 500, 420 );
        EXPECT_TRUE( gui.GetScene().GetScreens().empty() );
    }
}

TEST_F( GuiNavigation, KeysWorkTheMenuWhereverThePointerRests )
{
    for ( float x = 310; x < 980; x += 40 )
        for ( const float y : { 210.0f, 220.0f, 250.0f, 270.0f, 360.0f } )
        {
            SCOPED_TRACE( testing::Message() << x << ", " << y );
            Move( 1279, 719 );
            OpenMenu();
            Click( 1279, 719 );
            Move( x, y );
            Press( VK_UP, 9 );
            Press( VK_PRIOR, 2 );
            Press( VK_DOWN, 4 );
            volume->SetValue( 0.3f );
            Press( VK_RIGHT, 3 );
            EXPECT_FLOAT_EQ( volume->GetValue(), 0.6f );
            Press( VK_RETURN );
            EXPECT_FLOAT_EQ( volume->GetValue(), 0.6f );
            Press( VK_NEXT );
            Press( VK_RETURN );
            EXPECT_TRUE( password->IsEditing() );
            Press( VK_ESCAPE );
            Press( VK_DOWN );
            Press( VK_RETURN, 2 ); // "quit" and "yes"
            EXPECT_TRUE( gui.GetScene().GetScreens().empty() );
            gui.CloseScreen( "menu" );
        }
}

TEST_F( GuiNavigation, TheMenuFadesInAndHeldDirectionsRepeat )
{
    OpenMenu();
    const GuiItem* curtain = menu->FindChild( "curtain" );
    Hold( VK_DOWN, true );
    Tick( 0.23f );
    EXPECT_NEAR( curtain->GetAnimated().alpha, -0.5, 0.01 );
    EXPECT_EQ( list->GetInnerMachine().GetSelectedNode()->GetPath(), "desert" );
    Tick( 0.3f );
    EXPECT_EQ( list->GetInnerMachine().GetSelectedNode()->GetPath(), "harbour" );
    Tick( 0 );
    EXPECT_FALSE( curtain->IsVisible() );
    EXPECT_TRUE( gui.GetScene().GetScriptHost().IsIdle() && gui.GetScene().GetAnimationsSystem().IsIdle() );
}

TEST_F( GuiNavigation, APasswordIsTypedAndPasted )
{
    OpenMenu();
    Click( 800, 220 );
    Click( 600, 270 );
    Type( "ab\U0001F600\bc" );
    EXPECT_EQ( password->GetItem().Find<GuiTextLine>( "text" )->GetShownText(), "***" );
    GetHost().clipboardText = "\t0123456789abcdef";
    Hold( VK_LCONTROL, true );
    Press( 'V' );
    EXPECT_EQ( password->GetText(), "abc0123456789abc" );
    Press( 'Z' );
    EXPECT_EQ( password->GetText(), "abc0123456789ab" );
    password->GetActivationCallbacks().Add( [this] { return !gui.CloseScreen( "menu" ); } );
    Press( VK_RETURN );
    Type( "x" );
    EXPECT_TRUE( gui.GetScene().GetScreens().empty() );
}

TEST_F( GuiNavigation, ABrokenGraphKeepsItsSoundNodesAndCallbacksMayRemoveThem )
{
    const std::string button = " { type group; neutral { type quad } neutral_selected { type quad } }";
    screen = &Open( "a" + button + "b" + button + "list" + button + "knob" + button + "flat { type quad }",
        "navigation { default_id a; nodes { a button { down b; up gone } b button; gone button; flat button;"
        "list scroll_list; knob knob { value1 0 } } }" );
    GuiNavMachine& machine = screen->GetNavMachine();
    EXPECT_THAT( reports.TakeAssertions(), testing::ElementsAre( "subgroupItem->GetType() == \"group\"",
                                               "m_maskGroup", "m_value1 - m_value0 > 0.f" ) );
    ASSERT_EQ( machine.GetNodes().size(), 2u );
    Press( VK_UP );
    EXPECT_EQ( machine.GetSelectedNode(), machine.GetNode( "a" ) );
    machine.GetNode( "b" )->GetSelectionCallbacks().Add(
        [&]( bool ) { screen->RemoveChild( *screen->FindChild( "b" ) ); } );
    Press( VK_DOWN );
    Press( VK_RETURN );
    EXPECT_EQ( machine.GetNodes().size(), 1u );
    EXPECT_EQ( machine.GetSelectedNode(), machine.GetNode( "a" ) );
}

TEST_F( GuiNavigation, AFaultIsToldOnceUntilItsFileChanges )
{
    const auto open = [&]( const char* more )
    {
        GuiRootGroup& faulty =
            Open( Quad( "l" ) + "b { type group }" + more, Graph( "b button { up c }; l scroll_list" ) );
        gui.GetScene().Remove( faulty );
        return reports.TakeAssertions().size() + reports.TakeLines().size();
    };
    const std::size_t count = open( "" );
    EXPECT_GT( count, 0u );
    EXPECT_EQ( open( "" ), 0u );
    EXPECT_EQ( open( Quad( "x" ).c_str() ), count );
}

TEST_F( GuiNavigation, NoMisspeltWordStaysSilent )
{
    const std::string states = " neutral { type quad } neutral_selected { type quad }";
    Open(
        "a { type group; widht 5; AnimationGroups { go { thsi } } scripts { OnShow { gui_play_anim \"this "
        "go\" set_visible this } OnHdie { wait 1 } }" +
            states +
            "} l { type image; material missing } m { type image; material missing } f { type group;" +
            states +
            "} s { type group; mask { type group; content_group { type group } } vertical_scroll_bar { "
            "type group };" +
            states +
            "} t { type text_line; style { font ariel; char_heihgt 3; color \"1,2\" } } q { type quad; "
            "tooltip { gui_idd x } } w { type imgae } c { type group; container_type 7 } k { type text_line; "
            "content bakc_to_game } d { type quad; scripts { OnShow { set_visible \"tetx 1\" } } }",
        "prioritty 3; shortcuts { Cancel bakc; Accpet a } navigation { default_id aa; nodes { a button { "
        "dwon f; up ff;"
        "scripts { OnSelct { wait 1 } } } f text_edit; s scroll_list } }" );
    Frame();
    const Texts lines = reports.TakeLines();
    for ( const char* told : { "`widht` means nothing to a `group`", "plays nothing", "there is no picture",
              "nobody can type into test.f", "there is no font 'ariel'", "`char_heihgt`",
              "`1,2` is no colour", "`gui_idd`", "imgae", "`prioritty`", "no node 'bakc'", "Accpet",
              "no node 'aa'", "`dwon`", "no node 'ff'", "`OnSelct`", "`OnHdie`", "`set_visible", "no 'bar'",
              "`7`", "'bakc_to_game'", "'tetx'", "nobody sees what is typed" } )
        EXPECT_EQ( std::ranges::count_if(
                       lines, [&]( const std::string& line ) { return line.find( told ) != line.npos; } ),
            1 )
            << told;
    reports.TakeAssertions();
}

TEST_F( GuiNavigation, ScriptsOfOnePressAreAllHeardAndHidingWaitsForItsScript )
{
    std::string heard;
    gui.GetMedia().playSound = [&]( UtfStringView name ) { heard += name; };
    screen = &Open( "a { type group; neutral { type quad } neutral_selected { type quad } "
                    "scripts { OnHide { wait 1 { sound_play 3 } } } }",
        "navigation { nodes { a button { scripts { OnExitNeutral { sound_play 1 } OnSelect { sound_play 2 } "
        "} } } }" );
    EXPECT_EQ( heard, "12" );
    GuiItem& item = *screen->FindChild( "a" );
    item.SetVisible( false );
    Tick( 0.6f );
    EXPECT_EQ( item.GetState(), GuiItemState::Hiding );
    Tick( 0.6f );
    EXPECT_EQ( item.GetState(), GuiItemState::Idle );
    EXPECT_EQ( heard, "123" );
}

TEST_F( GuiNavigation, ADraggedKnobHoldsThePointer )
{
    screen = &Open( "k { type group; offset_y 400; rotor { type quad; size_x 50; size_y 50 } }",
        "navigation { nodes { k knob { value1 8 } } }" );
    Move( 20, 420 );
    Hold( MOUSE_LEFT, true );
    Move( 600, 60 );
    Hold( MOUSE_LEFT, false );
    Move( 600, 10 );
    EXPECT_NEAR( screen->GetNavMachine().Find<GuiKnobNode>( "k" )->GetValue(), 6.5, 0.01 );
}
