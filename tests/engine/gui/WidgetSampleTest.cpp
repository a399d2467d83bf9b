#include <engine/gui/GuiInputTest.h>

#include <vorl/gui/navigation/GuiScrollList.h>
#include <vorl/gui/navigation/GuiSliderNode.h>
#include <vorl/gui/navigation/GuiTab.h>
#include <vorl/gui/navigation/GuiTextEditNode.h>

using WidgetSampleTest = GuiInputTest;

// docs/data.md shows them, for others to begin with.
TEST_F( WidgetSampleTest, EachWidgetDoesWhatItIsFor )
{
    gui.GetMedia().findPicture = []( IdString ) { return Optional( GuiPicture{ { 200, 16 } } ); };
    screen = gui.OpenScreen( "widgets", model );
    ASSERT_TRUE( screen );
    Tick();
    const GuiNavMachine& machine = screen->GetNavMachine();

    Move( 200, 80 );
    Tick( 1 );
    ASSERT_TRUE( gui.GetScene().GetTooltipScreen() );
    EXPECT_TRUE( gui.GetScene().GetTooltipScreen()->Find<GuiTextLine>( "hint.text" ) );

    Click( 120, 160 );
    EXPECT_EQ( machine.Find<GuiButtonNode>( "music" )->GetState(), GUI_BUTTON_STATE_ACTIVE_SELECTED );
    Click( 260, 228 );
    EXPECT_EQ( machine.Find<GuiSliderNode>( "volume" )->GetValue(), 8 );

    auto& name = *machine.Find<GuiTextEditNode>( "name" );
    Click( 280, 400 );
    Type( "m" );
    Press( VK_RETURN );
    EXPECT_EQ( name.GetText(), "Adam" );

    auto& songs = *machine.Find<GuiScrollList>( "songs" );
    Move( 600, 80 );
    Wheel( -1 );
    Click( 600, 120 );
    EXPECT_EQ( GetSelected( songs.GetInnerMachine() ), "dusk" );

    Click( 700, 240 );
    EXPECT_TRUE( screen->FindItemByPath( "pages.subtabs.more" )->IsShownInTree() );
    EXPECT_FALSE( screen->FindItemByPath( "pages.subtabs.about" )->IsShownInTree() );
}
