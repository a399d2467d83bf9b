#include <engine/gui/GuiTest.h>

#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/gui/text/Dictionary.h>
#include <vorl/io/MemoryStream.h>

#include <OgreLogManager.h>
#include <OgreRoot.h>

namespace
{

/// With the real picture files.
struct MenuSampleTest : GuiTest
{
    MenuSampleTest()
    {
        gui.GetMedia() = {};
        model->Set( "player", "Ada" );
        model->Set( "gold", 12 );
    }

    ~MenuSampleTest() override { g_languages.ResetToDefault(); }

    static UtfString GetText( GuiRootGroup* screen, const char* path )
    {
        return screen->Find<GuiTextLine>( path )->GetShownText();
    }

    Ogre::LogManager logs;
    Ogre::Log* quiet = logs.createLog( "", true, false, true );
    Ogre::Root root{ "", "", "" };
};

} // namespace

TEST_F( MenuSampleTest, HasPicturesBarsAndTextInTheirPlaces )
{
    gui.SetViewSize( { 2560, 1600 } ); // twice the size, and 80 pixels above and below
    GuiRootGroup* menu = gui.OpenScreen( "menu", model );
    ASSERT_TRUE( menu );
    const auto list = Frame();

    EXPECT_EQ( list->runs.front().item, menu->FindChild( "background" )->GetSerial() );
    EXPECT_EQ( GetDrawnBox( menu->FindChild( "background" ) ), ( Box{ 0, 80, 2560, 1520 } ) );
    EXPECT_EQ( GetDrawnBox( menu->FindChild( "logo" ) ), ( Box{ 1216, 120, 1344, 184 } ) );
    EXPECT_EQ( GetRuns( menu->FindChild( "logo" ) ).at( 0 ).material, IdString( "gui/logo" ) );

    const GuiItem* health = menu->FindItemByPath( "status.health" );
    EXPECT_EQ( GetDrawnBox( health ), ( Box{ 40, 1448, 440, 1480 } ) );
    EXPECT_NEAR( GetCorners( health ).at( 1 ).position.x, 340, 0.01 );
    EXPECT_LE( GetDrawnBox( menu->FindItemByPath( "status.gold" ) )[3], 1449 );

    const Box title = GetDrawnBox( menu->FindChild( "title" ) );
    EXPECT_NEAR( double( title[0] + title[2] ) / 2, 1280, 8 );
    EXPECT_GT( title[1], 200 );
    EXPECT_LT( title[3], 300 );
    EXPECT_TRUE( GetRuns( menu->FindChild( "title" ) ).at( 0 ).style->shadow_enabled );

    const GuiItem* news = menu->FindItemByPath( "news.text" );
    EXPECT_EQ( Round( GetRuns( news ).at( 0 ).clip ), ( Box{ 2040, 1292, 2520, 1480 } ) );
    EXPECT_LE( GetDrawnBox( news )[2], 2522 );
    EXPECT_LE( GetDrawnBox( news )[3], 1480 );
}

TEST_F( MenuSampleTest, FollowsTheModelAndTheLanguage )
{
    GuiRootGroup* menu = gui.OpenScreen( "menu", model );
    Frame();
    EXPECT_EQ( GetText( menu, "title" ), "MAIN MENU" );
    EXPECT_EQ( GetText( menu, "status.gold" ), "12 gold" );

    model->Set( "gold", 1200 );
    model->Set( "player", "<br>" );
    model->Set( "health", "0.1, 0.9" );
    Frame();
    EXPECT_EQ( GetText( menu, "status.gold" ), "1200 gold" );
    EXPECT_EQ( GetCorners( menu->FindItemByPath( "status.gold" ) ).size(), 8u * 6 );
    EXPECT_TRUE( GetText( menu, "news.text" ).View().starts_with( "Welcome, <br>! The gates are open" ) );
    EXPECT_NEAR( GetCorners( menu->FindItemByPath( "status.health" ) ).at( 1 ).position.x, 40, 0.01 );

    g_languages.SetValue( "german" );
    Frame();
    EXPECT_EQ( GetText( menu, "title" ), "HAUPTMENÜ" );
    g_localizationPlugin.SetValue( false );
    Frame();
    EXPECT_EQ( GetText( menu, "title" ), "MENU_TITLE" );
    g_localizationPlugin.ResetToDefault();
}

TEST_F( MenuSampleTest, IsTheSameScreenSavedAndLoadedAgain )
{
    PTree tree;
    gui.OpenScreen( "menu", model )->GetDef().Save( tree );
    const auto first = Frame();
    MemoryStream file;
    PTreeWriterKvp( tree ).Write( file );
    Write( "saved_menu.gui", { file.GetData(), std::size_t( file.GetSize() ) } );

    EXPECT_TRUE( gui.CloseScreen( "menu" ) );
    EXPECT_TRUE( Frame()->runs.empty() );
    ASSERT_TRUE( gui.OpenScreen( "saved_menu", model ) );
    EXPECT_TRUE( Frame()->vertices == first->vertices );
    EXPECT_TRUE( Frame()->indices == first->indices );
}

TEST_F( MenuSampleTest, BrokenFilesAreReportedAndLeaveWhatIsOpen )
{
    Write( "edited.gui", MakeFile( "a { type image; material gui/logo }" ) );
    const GuiRootGroup* open = gui.OpenScreen( "edited" );
    const auto before = Frame();

    Write( "edited.gui", MakeFile( "a { type image } a { type quad }" ) );
    EXPECT_TRUE( Eventually(
        [&]
        {
            return testing::Value(
                reports.TakeAssertions(), testing::Contains( testing::HasSubstr( "edited" ) ) );
        } ) );
    Write( "sizeless.gui", Unfold( "GUI { id a; width 1 }" ) );
    EXPECT_FALSE( gui.OpenScreen( "sizeless" ) );
    EXPECT_THAT( reports.TakeAssertions(),
        testing::Contains( "Corrupted GUI file: Missing requiered field: GUI.height" ) );
    EXPECT_EQ( gui.FindScreen( "edited" ), open );
    EXPECT_EQ( Frame(), before );

    Write( "torn.png", "no picture" );
    Write( "shattered.ttf", "no font" );
    GuiRootGroup& screen = Open( "a { type image; material torn; error_material gui/logo }"
                                 "b { type text_line; content Hi; style { font shattered } }" );
    Frame();
    EXPECT_THAT( reports.TakeAssertions(),
        testing::IsSupersetOf( { testing::HasSubstr( "torn" ), testing::HasSubstr( "shattered" ) } ) );
    EXPECT_EQ( GetRuns( screen.FindChild( "a" ) ).at( 0 ).material, IdString( "gui/logo" ) );
    EXPECT_EQ( GetCorners( screen.FindChild( "b" ) ).size(), 12u );
    EXPECT_EQ( GetRuns( open->FindChild( "a" ) ).size(), 1u );
}
