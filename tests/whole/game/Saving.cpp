#include "Session.h"
#include "Telling.h"

#include <support/WholeFiles.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/component/FadeRequests.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/physics/PhysicsComponent.h>

using namespace Vorl;
using namespace Pads;

namespace
{

constexpr int cComparedFrames = 300;

/// Set for the second process: the home folder of the first.
constexpr char cFirstHome[] = "YARD_FIRST_HOME";

/// What the hand does in a frame, counted from the save: it goes round in a circle, rests, and fires now and then.
void HoldPad( int frame )
{
    const float turn = frame * 0.02f, tilt = frame % 120 < 90 ? 32767 : 0;
    auto& pad = Session::GetPad().state;
    pad.sticks[0] = { std::int16_t( tilt * std::sin( turn ) ), std::int16_t( tilt * std::cos( turn ) ) };
    pad.buttons = frame % 70 == 0 ? XINPUT_GAMEPAD_A : 0;
}

Entity SpawnCrate( World& world, const Math::Vector3& position )
{
    return SpawnFromBlueprint( world, "crate", { .position = position, .scale = { 0.01f, 0.01f, 0.01f } } );
}

void PlayToTheMiddle( Session& game )
{
    World& world = game.GetWorld();
    game.Play();
    game.Wait( 25 );
    game.Press( XINPUT_GAMEPAD_A ); // at the wreck
    ASSERT_TRUE( game.WalkTo( -3, -2 ) );
    Session::GetPad().state.sticks[0].y = 32767; // into the gate
    game.Wait( 5 );
    SpawnCrate( world, { 2, 3, 2 } );
    SpawnFromBlueprint( world, "torch", { .position = { 0, 0, 4 } } );
    world.SendEvent( DissolveEntityRequest{ { game.FindNamed( "rival_gate" ) }, 1 }, 2 );
    game.Wait( 10 );
    game.Press( XINPUT_GAMEPAD_A );
    world.SendEvent( FadeEntityInRequest{ { game.FindAll( "crate" ).at( 0 ) }, 1 } );
}

/// So that the play does not grow tame unnoticed when the game's data changes.
void ExpectAllToBeUnderWay( const Telling& telling )
{
    std::string all;
    for ( const auto& [subject, lines] : telling )
        all += subject + lines;
    for ( const char* sign : { "/Integers/walking=1", "/moving=1", "cAlpha=0.", "cDissolveAmount=0.",
              "/SpawnOrAttachEffectRequest/delay=0.", "FadeEntityInRequest/delay=0\n",
              "DissolveEntityRequest/delay=1.", "/linear_velocity/y=-2." } )
        EXPECT_NE( all.find( sign ), all.npos ) << sign;
}

/// Plays on, and hands over what the world tells after each frame.
void GoOn( Session& game, const std::function<void( Telling )>& hear )
{
    for ( int frame = 0; frame < cComparedFrames; ++frame )
    {
        HoldPad( frame );
        game.Wait( 1 );
        hear( Tell( game.GetWorld() ) );
    }
}

/// Begins the running test in another process.
FILE* StartSecondProcess( const TemporaryFolder& home )
{
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    std::ostringstream command;
    command << cFirstHome << "='" << home / ""
            << "' " << std::filesystem::read_symlink( "/proc/self/exe" )
            << " --gtest_filter=" << test.test_suite_name() << '.' << test.name() << " >'" << home / "output"
            << "' 2>&1";
    return popen( command.str().c_str(), "r" );
}

/// Only blends under way and the last digits of the physics may differ.
bool MayDiffer( const Difference& difference, int frame, const Telling& saved, const Telling& now )
{
    const auto& [path, first, second] = difference;
    if ( first == cNoValue || second == cNoValue )
        return false;
    const auto isAbout = [&]( const char* part )
    { return difference.path.find( part ) != std::string::npos; };
    const std::string entity = path.substr( 0, path.find( '/' ) + 1 );
    const auto origin = now.find( entity + "BlueprintComponent" );
    const bool isHole = origin != now.end() && origin->second == "/blueprint=hole\n";
    const bool wasSaved = saved.contains( entity + "has" );

    // Blends are over in a loaded world: that of a hole lasts a second, those of the graph a quarter.
    if ( isHole && wasSaved && ( isAbout( "/cAlpha" ) || isAbout( "/CustomParamEntry/data/" ) ) )
        return frame < Session::cFramesPerSecond && std::stof( second ) >= std::stof( first );
    if ( isAbout( "/bone " ) )
        return frame < Session::cFramesPerSecond / 4;

    // Bodies go on exactly alike, but where a ray meets them may be rounded otherwise.
    return ( isAbout( "/position/" ) || isAbout( "/orientation/" ) || isAbout( "/lastPos/" ) ) &&
           std::abs( std::stof( first ) - std::stof( second ) ) < 0.0005f;
}

std::filesystem::path FindSavedGame( const TemporaryFolder& home )
{
    for ( const auto& file : std::filesystem::recursive_directory_iterator( home / "" ) )
        if ( file.path().filename() == "saved_game.kvp" )
            return file;
    return {};
}

/// Plays up to a moment, saves, and compares what follows with what another process makes of the saved game.
void ExpectAnotherProcessToGoOnAlike( WholeGame& machine, const Session::Script& playToTheMoment )
{
    const TemporaryFolder& home = machine.home;
    if ( const char* const firstHome = getenv( cFirstHome ) )
    {
        setenv( "HOME", firstHome, true );
        std::ofstream file( std::string( firstHome ) + "told" );
        return machine.Play(
            [&]( Session& game )
            {
                game.Resume();
                GuiManager::Instance()->Update( 0 ); // the closed menu lets go of the pad
                GoOn( game, [&]( const Telling& telling ) { Write( file, telling ); } );
            } );
    }

    Telling saved;
    std::vector<Telling> told;
    FILE* second = nullptr;
    machine.Play(
        [&]( Session& game )
        {
            playToTheMoment( game );
            ASSERT_TRUE( game.Save() );
            second = StartSecondProcess( home );
            saved = Tell( game.GetWorld() );
            GoOn( game, [&]( Telling telling ) { told.push_back( std::move( telling ) ); } );
        } );
    ASSERT_TRUE( second );
    ASSERT_EQ( pclose( second ), 0 ) << ReadWholeFile( home / "output" );

    std::ifstream file( home / "told" );
    for ( int frame = 0; frame < cComparedFrames; ++frame )
    {
        std::string faults;
        for ( const Difference& difference : Compare( told[frame], ReadTelling( file ) ) )
            if ( !MayDiffer( difference, frame, saved, told[frame] ) )
                faults += difference.path + ": " + difference.first + ", loaded " + difference.second + "\n";
        ASSERT_TRUE( faults.empty() ) << "in frame " << frame << "\n" << faults;
    }
}

} // namespace

TEST_P( WholeGame, AnotherProcessGoesOnFromTheSavedGameAsThisOneDoes )
{
    ExpectAnotherProcessToGoOnAlike( *this,
        []( Session& game )
        {
            PlayToTheMiddle( game );
            ExpectAllToBeUnderWay( Tell( game.GetWorld() ) );
        } );
}

TEST_P( WholeGame, AnotherProcessGoesOnFromACratesImpact )
{
    ExpectAnotherProcessToGoOnAlike( *this,
        []( Session& game )
        {
            PlayToTheMiddle( game );
            game.Press( XINPUT_GAMEPAD_A ); // so that one hole gives way to another
            const Entity crate = game.FindAll( "crate" ).at( 0 );
            ASSERT_GT( game.GetPosition( crate ).y, 1 );
            ASSERT_TRUE( game.WaitUntil( [&] { return game.GetPosition( crate ).y < 0.05f; } ) );
        } );
}

TEST_P( WholeGame, AnotherProcessGoesOnFromBesideASleepingCrate )
{
    ExpectAnotherProcessToGoOnAlike( *this,
        []( Session& game )
        {
            game.Play();
            const Entity crate = SpawnCrate( game.GetWorld(), { -3, 0.1f, 2.05f } );
            ASSERT_TRUE( game.WalkTo( -3, 1 ) );
            const auto& body =
                *game.GetWorld().GetComponent<PhysicsComponent>( crate )->GetFirstObject()->actor;
            ASSERT_TRUE( game.WaitUntil( [&] { return body.isSleeping(); } ) );
        } );
}

TEST_P( WholeGame, ThePadSavesTheGameAndTheMenuResumesIt )
{
    Math::Vector3 place;
    Play(
        [&]( Session& game )
        {
            game.Play();
            ASSERT_TRUE( game.WalkTo( -3, 1 ) );
            EXPECT_EQ( FindSavedGame( home ), "" );
            place = game.GetPosition( game.FindNamed( "player" ) );
            Session::GetPad().state.buttons = XINPUT_GAMEPAD_Y; // held, it saves only once
            game.Wait( 1 );
            ASSERT_TRUE( game.WalkTo( -3, 2 ) );
        } );
    Play(
        [&]( Session& game )
        {
            game.Press( XINPUT_GAMEPAD_DPAD_DOWN );
            game.Press( XINPUT_GAMEPAD_A );
            EXPECT_FALSE( GuiManager::Instance()->FindScreen( "menu" ) );
            EXPECT_LT( ( game.GetPosition( game.FindNamed( "player" ) ) - place ).Length(), 0.01f );
            EXPECT_THAT( game.FindAll( "impact" ), testing::IsEmpty() ) << "the same button fires";
            EXPECT_TRUE( game.WaitUntil( [&] { return game.Listen( 1 )[1] > 0; } ) ) << "the torch";
            for ( const char* program : { "PlaceSkinned", "PaintSpark", "PaintFilm" } )
                EXPECT_TRUE( game.IsDrawn( program ) ) << program;
        } );
}

TEST_P( WholeGame, ASavedGameThatCannotBeReadLeavesTheOneThatRuns )
{
    Play(
        [&]( Session& game )
        {
            game.Play();
            game.Wait( 5 );
            ASSERT_TRUE( game.Save() );
            const std::filesystem::path path = FindSavedGame( home );
            std::string text = ReadWholeFile( path );
            text.insert( text.find( "Vector_Entity" ), "No" );
            WriteWholeFile( path, text );

            const std::uint32_t entityCount = game.GetWorld().GetEntityCount();
            game.Press( XINPUT_GAMEPAD_START );
            EXPECT_FALSE( game.Resume() );
            EXPECT_THAT( reports.TakeAssertions(), testing::Not( testing::IsEmpty() ) );
            EXPECT_EQ( game.GetWorld().GetEntityCount(), entityCount );
            game.Press( XINPUT_GAMEPAD_A ); // the menu offers to go back
            game.Wait( 5 );
            EXPECT_FALSE( GuiManager::Instance()->FindScreen( "menu" ) );
            EXPECT_TRUE( game.WalkTo( -3, 1 ) );
        } );
}

TEST_P( WholeGame, ABrokenSavedGameGoesOnAsFarAsItCanBeRead )
{
    std::uint32_t entityCount = 0;
    Play(
        [&]( Session& game )
        {
            game.Play();
            entityCount = game.GetWorld().GetEntityCount();
            game.Wait( 5 );
            ASSERT_TRUE( game.Save() );
        } );
    const std::filesystem::path path = FindSavedGame( home );
    const std::string whole = ReadWholeFile( path );
    const auto cutAt = [&]( const char* text ) { return whole.substr( 0, whole.find( text ) ); };
    const auto spoil = [&]( const std::string& key )
    { return std::string( whole ).insert( whole.find( key + " \"" ) + key.size() + 2, "no number" ); };

    const struct
    {
        const char* name;
        std::string text;
        bool goesOn;
    } cases[] = { { "empty", "", false }, { "no text", { "\0\xff{\1", 4 }, false },
        { "half", whole.substr( 0, whole.size() / 2 ), false }, { "no systems", cutAt( "\nsystems" ), true },
        { "no events", cutAt( "\nevents" ), true }, { "a bad component", spoil( "speed" ), true },
        { "a bad system", spoil( "left_over" ), true } };

    Play(
        [&]( Session& game )
        {
            for ( const auto& [name, text, goesOn] : cases )
            {
                SCOPED_TRACE( name );
                WriteWholeFile( path, text );
                EXPECT_EQ( game.Resume(), goesOn );
                game.Wait( 2 );
                EXPECT_THAT( reports.TakeAssertions(), testing::Not( testing::IsEmpty() ) );
                EXPECT_EQ( GuiManager::Instance()->FindScreen( "menu" ) == nullptr, goesOn );
                EXPECT_EQ( game.GetWorld().GetEntityCount() > 0, goesOn );
                EXPECT_EQ( game.FindNamed( "player" ).IsValid(), goesOn );
            }
            game.Play();
            EXPECT_EQ( game.GetWorld().GetEntityCount(), entityCount );
            EXPECT_TRUE( game.WalkTo( -3, 1 ) );
            EXPECT_TRUE( game.IsDrawn( "PlaceSkinned" ) );
        } );
}
