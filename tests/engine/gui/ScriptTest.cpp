#include "GuiTest.h"

#include <vorl/gui/definition/GuiDatabase.h>
#include <vorl/gui/definition/GuiMovieDef.h>
#include <vorl/gui/navigation/GuiNavMachine.h>
#include <vorl/gui/script/GuiScriptCommands.h>

using testing::Contains;
using testing::HasSubstr;

namespace
{

struct GuiScriptTest
    : GuiTest
    , GuiScriptEventListener
{
    GuiScriptTest()
    {
        gui.GetMedia().playSound = [this]( UtfStringView name ) { heard += name; };
    }

    void OnScriptEnded( GuiItem&, IdString event ) override { ended.emplace_back( event.GetString() ); }

    /// Opens a screen with the group "a", whose animation group "go" moves it by 10 in a second.
    GuiItem& OpenWith( const std::string& scripts, const std::string& children = "" )
    {
        screen =
            &Open( "a { type group; AnimationGroups { go { this } } animations { this@go { 0 { offset_x 0 "
                   "} 30 { offset_x 10 } } } scripts {" +
                   scripts + "}" + children + "} b { type quad }" );
        return *screen->FindChild( "a" );
    }

    static void Run( GuiItem& item, StringHash event ) { item.StartScript( item.FindScript( event ) ); }

    void Frames( int count, float seconds = 0 )
    {
        while ( count-- )
            Frame( seconds );
    }

    bool IsIdle()
    {
        return gui.GetScene().GetScriptHost().IsIdle() && gui.GetScene().GetAnimationsSystem().IsIdle();
    }

    GuiRootGroup* screen = nullptr;
    std::string heard;
    Texts ended;
};

struct Film
{
    bool plays = false;
    bool repeats = false;
    bool isDone = false;
};

struct Clip : GuiClip
{
    explicit Clip( Film& film )
        : film( film )
    {
    }

    void Play() override { film.plays = true; }

    void Pause() override { film.plays = false; }

    bool Repeats() const override { return film.repeats; }

    bool IsDone() const override { return film.isDone; }

    Film& film;
};

} // namespace

TEST_F( GuiScriptTest, CommandsWriteWhatTheyHaveRead )
{
    const char* const cases[][3] = {
        { "gui_play_anim", "this fade 2 forward normal 0.5", "this fade 2 forward normal 0.5" },
        { "gui_play_anim", "this fade", "this fade 1 reverse random 1" },
        { "gui_play_anim", "a.b fade -1 Reverse 1 -2 more", "a.b fade -1 forward random 1" },
        { "gui_play_anim", "this", "  1 reverse random 1" },
        { "gui_play_stop", "..@b fade more", "..@b fade" }, { "set_visible", "panel 1 more", "panel 1" },
        { "set_visible", "this yes", "this 0" }, { "play_movie", "intro more", "intro" },
        { "sound_play", "two words", "two words" }, { "wait", "0.1", "0.100000001" } };
    for ( const auto& [name, read, written] : cases )
    {
        const auto def = GuiDatabase::Instance()->GetCommandFactories().CreateDef( name );
        PTree node;
        node.SetValue( read );
        EXPECT_TRUE( def->Load( node ) );
        def->Save( node );
        EXPECT_EQ( node.GetValue(), written );
    }
}

TEST_F( GuiScriptTest, BranchesGoOnSideBySide )
{
    GuiItem& a = OpenWith( R"(Go { wait 0.5 { sound_play b; wait 0.25 { sound_play c } } sound_play a
        gui_play_anim "this go 1 forward normal 1" { sound_play d } })" );
    a.SetScriptEventListener( this );
    Run( a, "Go" );
    for ( const char* sounds : { "a", "a", "ab", "abc", "abc", "abc", "abcd" } )
    {
        EXPECT_EQ( heard, sounds );
        Frame( 0.25f );
    }
    EXPECT_EQ( ended, Texts{ "Go" } );
    EXPECT_TRUE( IsIdle() );
}

TEST_F( GuiScriptTest, FinishingDoesTheRestInSilenceAndStoppingDoesNot )
{
    const std::string script = R"({ gui_play_anim "this go -1 forward normal 1" {
        sound_play a; wait 9 { set_visible "..@b 0" } } })";
    for ( const bool finishes : { true, false } )
    {
        GuiItem& a = OpenWith( "Go" + script );
        const auto run = gui.GetScene().GetScriptHost().RunScript( a.FindScript( "Go" ), a );
        EXPECT_EQ( run->GetState(), GUI_SCRIPT_STATE_READY );
        Frame( 0.5f );
        finishes ? run->Finish() : run->Stop();
        EXPECT_EQ( run->GetState(), GUI_SCRIPT_STATE_FINISHED );
        Frame( 0.25f );
        EXPECT_EQ( a.GetAnimated().offset.x, finishes ? 10 : 5 );
        EXPECT_EQ( screen->FindChild( "b" )->IsVisible(), !finishes );
        EXPECT_TRUE( IsIdle() );
    }
    EXPECT_EQ( heard, "" );
}

TEST_F( GuiScriptTest, PlayStopEndsTheGroupsOfItsTargetAndWhoWaitsForThemGoesOn )
{
    const std::string scripts = R"(OnShow { gui_play_anim "this go -1 forward normal 1" { sound_play a } })";
    GuiItem& other = OpenWith( scripts );
    GuiItem& a = OpenWith( scripts, R"(c { type quad; scripts {
        Miss { gui_play_stop ".. gone" } Hit { gui_play_stop ".. go" } } })" );
    for ( const char* event : { "Miss", "Hit" } )
    {
        Frame( 0.25f );
        Run( *screen->FindItemByPath( "a.c" ), StringHash( UtfStringView( event ) ) );
    }
    Frame( 0.25f );
    EXPECT_EQ( a.GetAnimated().offset.x, 5 );
    EXPECT_EQ( other.GetAnimated().offset.x, 7.5 );
    EXPECT_EQ( heard, "a" );
}

TEST_F( GuiScriptTest, FilmsAreShownWhileTheyPlay )
{
    Film film;
    gui.GetMedia().openClip = [&]( const GuiMovieDef& ) { return MakeUnique<Clip>( film ); };
    GuiItem& a = OpenWith( "Go { play_movie m { sound_play a } }", "m { type movie; visible 0 }" );
    GuiItem& movie = *screen->FindItemByPath( "a.m" );
    const auto state = [&] { return std::tuple( film.plays, movie.IsVisible(), heard ); };
    Run( a, "Go" );
    Frame( 9 );
    EXPECT_EQ( state(), std::tuple( true, true, "" ) );
    film.isDone = true;
    Frame();
    EXPECT_EQ( state(), std::tuple( false, false, "a" ) );

    film = { .repeats = true };
    Run( a, "Go" );
    EXPECT_EQ( state(), std::tuple( true, true, "aa" ) );

    film = {};
    Run( a, "Go" );
    gui.GetScene().Remove( movie );
    Frame();
    EXPECT_EQ( heard, "aaa" );
}

TEST_F( GuiScriptTest, WhatIsMissingIsReportedAndTheScriptGoesOn )
{
    GuiItem& a = OpenWith( R"(Go { gui_play_anim "x go" { gui_play_stop "x go" { set_visible "x 1" {
        play_movie x { play_movie ..@b { gui_play_anim "this gone" { set_visible "..@..@.. 0" {
        sound_play a } } } } } } } })" );
    Run( a, "Go" );
    EXPECT_EQ( heard, "a" );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "invalid path", "invalid path", "invalid path", "invalid path", "false" } ) );
    const Texts lines = reports.TakeLines();
    for ( const char* text : { "GUI script error: Child not found - x", " in - test.a",
              "Error: item b is not movie type!", "Error: Unable to get animation: gone in: a" } )
        EXPECT_THAT( lines, Contains( HasSubstr( text ) ) );

    GuiScriptCommandSoundPlayDef impostor;
    impostor.type = "wait";
    EXPECT_FALSE( GuiDatabase::Instance()->GetCommandFactories().CreateCommand( impostor, a ) );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "def->GetType() == GUI_SCRIPT_COMMAND_WAIT" } );
}

TEST_F( GuiScriptTest, AnotherScriptLeavesAPulseThatNeverEnds )
{
    GuiItem& a = OpenWith( R"(OnShow { gui_play_anim "this go -1 forward normal 1" } Go { sound_play a })" );
    Frame( 0.25f );
    Run( a, "Go" );
    Frame( 0.25f );
    EXPECT_EQ( heard, "a" );
    EXPECT_EQ( a.GetAnimated().offset.x, 5 );
    a.SetVisible( false );
    Frames( 2 );
    EXPECT_TRUE( IsIdle() );
}

TEST_F( GuiScriptTest, AHighlightFadesInAndOutEachTime )
{
    const std::string plays = "type quad; scripts { OnShow { sound_play + } OnHide { sound_play - } }";
    screen = &Open( "a { type group; neutral { type quad } neutral_selected {" + plays +
                        "} } b { type group; neutral { type quad } neutral_selected { type quad } }",
        "navigation { nodes { a button; b button } }" );
    for ( const char* id : { "b", "a", "b", "a" } )
    {
        Frames( 2 );
        GuiNavNode* node = screen->FindChild( id )->GetNavNode();
        node->GetMachine().SelectNode( node );
    }
    EXPECT_EQ( heard, "+-+-" );
}

TEST_F( GuiScriptTest, AnEventWithoutScriptLeavesTheRunningOne )
{
    GuiItem& a = OpenWith( "Go { wait 1 { sound_play a } }" );
    Run( a, "Go" );
    Run( a, "Unknown" );
    Frame( 1 );
    EXPECT_EQ( heard, "a" );
}

TEST_F( GuiScriptTest, TheLastWishCountsOverTheRestOfAScript )
{
    GuiItem& a = OpenWith(
        R"(OnShow { wait 1 { set_visible "this 1" } } OnHide { wait 1 { set_visible "this 0" } })" );
    for ( const bool visible : { false, true, false } )
    {
        Frame( 0.5f );
        a.SetVisible( visible );
        EXPECT_EQ( a.IsVisible(), visible );
    }
    Frames( 3, 0.5f );
    EXPECT_EQ( a.GetState(), GuiItemState::Idle );
}

TEST_F( GuiScriptTest, NoScriptStartsOnAnItemThatIsBeingHidden )
{
    GuiItem& a =
        OpenWith( R"(OnShow { wait 1 { set_visible "this 0" } } OnHide { wait 1 } Go { sound_play a })" );
    Frame();
    Run( a, "Go" ); // ends the showing, whose rest hides it
    EXPECT_EQ( a.GetState(), GuiItemState::Hiding );
    Run( a, "Go" );
    EXPECT_EQ( heard, "" );
}

TEST_F( GuiScriptTest, WhatItsModelHidesFromTheStartIsNeverSeen )
{
    model->Set( "off", 0 );
    model->Set( "on", 1 );
    const std::string rest = "type quad; size_x 9; size_y 9; scripts { OnShow { sound_play s { wait 1 } } "
                             "OnHide { sound_play h { wait 1 } } }";
    screen = &Open( "a { bindings { visible { model_field off } }" + rest + "}" +
                    "b { visible 0; bindings { visible { model_field on } }" + rest + "}" );
    screen->FindChild( "b" )->SetScriptEventListener( this );
    Frame();
    EXPECT_TRUE( GetRuns( screen->FindChild( "a" ) ).empty() );
    EXPECT_EQ( heard, "s" );
    EXPECT_EQ( ended, Texts{} );
}

TEST_F( GuiScriptTest, ItemsThatShowEachOtherTakeTurns )
{
    const auto item = []( const std::string& id, const std::string& other )
    {
        return id + " { type quad; scripts { OnShow { sound_play " + id + " { set_visible \"..@" + other +
               " 1\"; set_visible \"this 0\" } } }";
    };
    Open( item( "a", "b" ) + "}" + item( "b", "a" ) + "visible 0 }" );
    Frames( 5 );
    EXPECT_EQ( heard, "ababa" );
}

TEST_F( GuiScriptTest, AScriptOutlivesItsDefinitionButNotItsScreen )
{
    GuiItem& a = OpenWith( "" );
    a.StartScript( OpenWith( R"(Go { gui_play_anim "this go -1 forward normal 1"
        wait 1 { sound_play a { sound_play b } } })" )
                       .FindScript( "Go" ) );
    gui.GetScene().Remove( *screen );
    a.SetScriptEventListener( this );
    gui.GetMedia().playSound = [&]( UtfStringView name )
    {
        heard += name;
        gui.CloseScreen( "test" );
    };
    Frame( 1 );
    EXPECT_EQ( heard, "a" );
    EXPECT_EQ( ended, Texts{} ); // whoever has closed the screen may be gone with it
    EXPECT_TRUE( IsIdle() );
}

TEST_F( GuiScriptTest, ACallbackThatThrowsCostsNoOtherScript )
{
    GuiItem& a = OpenWith( "Done {} Go { wait 1 { sound_play a } }" );
    Run( a, "Done" );
    Run( a, "Go" );
    screen->FindChild( "b" )->StartScript( a.FindScript( "Go" ) );
    gui.GetMedia().playSound = [&]( UtfStringView name )
    {
        if ( ( heard += name ) == "a" )
            throw std::runtime_error( "no sound" );
    };
    EXPECT_THROW( Frame( 1 ), std::runtime_error );
    Frame( 1 );
    EXPECT_EQ( heard, "aa" );
    EXPECT_TRUE( IsIdle() );
}

TEST_F( GuiScriptTest, DefaultEffectsPlayAtOnceOnTheNodesThatWantThem )
{
    const auto effects = MakeShared<GuiScriptDefMap>();
    const GuiItem& source =
        OpenWith( "OnShow { sound_play a } OnSelect { sound_play b; wait 1 { sound_play late } }" );
    for ( const char* event : { "OnShow", "OnSelect" } )
        effects->scripts[IdString( event )] =
            MakeShared<GuiScriptDef>( *source.FindScript( StringHash( UtfStringView( event ) ) ) );
    gui.GetScene().Remove( *screen );
    gui.SetDefaultEffects( effects );
    for ( const std::string wanted : { "1", "0" } )
    {
        Open( "a { type group; neutral { type quad } neutral_selected { type quad } }",
            "navigation { nodes { a button { default_effects " + wanted + " } } }" );
        EXPECT_EQ( heard, "ab" );
    }
    Frame( 2 );
    EXPECT_EQ( heard, "ab" );
}
