#include "Session.h"

#include <set>

#include <vorl/animation/AnimationGraphComponent.h>
#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/item/GuiRootGroup.h>
#include <vorl/gui/item/GuiTextLine.h>
#include <vorl/label/GuiSystem.h>
#include <vorl/world/SkeletonComponent.h>

using namespace Vorl;
using namespace Pads;

namespace
{

UtfString ReadMenu( const char* path )
{
    return GuiManager::Instance()->FindScreen( "menu" )->Find<GuiTextLine>( path )->GetShownText();
}

/// What the draws of a fragment program were given for one of its variables, each once.
std::set<std::vector<std::byte>> GetValues(
    const std::vector<Gpu::Work>& work, const char* program, const char* name )
{
    std::set<std::vector<std::byte>> values;
    for ( const Gpu::Work& draw : work )
        if ( Uses( draw, program ) )
            values.insert( draw.Get( name, Gpu::Stage::Pixel ).bytes );
    return values;
}

} // namespace

TEST_P( WholeGame, TheMenuIsWorkedWithThePad )
{
    Play(
        []( Session& game )
        {
            EXPECT_EQ( ReadMenu( "title" ), "The yard" );
            EXPECT_TRUE( game.WaitUntil( [&] { return !game.Watch().empty(); } ) );
            for ( const auto button :
                { XINPUT_GAMEPAD_DPAD_DOWN, XINPUT_GAMEPAD_DPAD_DOWN, XINPUT_GAMEPAD_A } )
                game.Press( button );
            EXPECT_NE( ReadMenu( "player" ), "" );
            game.Press( XINPUT_GAMEPAD_DPAD_UP );
            game.Press( XINPUT_GAMEPAD_A );
            EXPECT_EQ( ReadMenu( "title" ), "Der Hof" );
            EXPECT_EQ( game.GetWorld().GetEntityCount(), 0u );

            for ( const auto button : { XINPUT_GAMEPAD_DPAD_UP, XINPUT_GAMEPAD_A } )
                game.Press( button );
            EXPECT_FALSE( GuiManager::Instance()->FindScreen( "menu" ) );
            EXPECT_TRUE( game.FindNamed( "player" ).IsValid() );
            EXPECT_THAT( game.FindAll( "impact" ), testing::IsEmpty() ) << "the same button fires";
        } );
    Play(
        []( Session& game )
        {
            EXPECT_EQ( ReadMenu( "title" ), "The yard" );
            game.SignIn();
            game.Wait( 1 );
            EXPECT_EQ( ReadMenu( "title" ), "Der Hof" );
        } );
}

TEST_P( WholeGame, ThePlayerWalksThroughItsOwnGateAndNotThroughTheOther )
{
    Play(
        []( Session& game )
        {
            game.Play();
            game.Wait( 25 );
            World& world = game.GetWorld();
            const Entity player = game.FindNamed( "player" );
            const auto getAnimation = [&]
            {
                const auto& graph = *world.GetComponent<const AnimationGraphComponent>( player )->running;
                return UtfString( graph.FindLayer( "base" )->GetCurrentState()->node->GetName() );
            };
            EXPECT_EQ( getAnimation(), "standing" );

            ASSERT_TRUE( game.WalkTo( -3, 2.5f ) );
            EXPECT_FALSE( game.WalkTo( 1, 2.5f ) );
            EXPECT_NEAR( game.GetPosition( player ).x, -1.4f, 0.1f );
            ASSERT_TRUE( game.WalkTo( -3, 1 ) && game.WalkTo( -3.5f, -2.5f ) && game.WalkTo( -3, -2.5f ) );
            game.Press( XINPUT_GAMEPAD_A );
            const std::vector<Entity> holes = game.FindAll( "hole" );
            ASSERT_EQ( holes.size(), 1u );
            const float height = game.GetPosition( holes[0] ).y;
            EXPECT_TRUE( game.WalkTo( 1, -2.5f ) );
            EXPECT_LT( game.GetPosition( holes[0] ).y, height - 1 ) << "it goes down with the gate";
            EXPECT_NEAR( game.GetPosition( player ).y, 0, 0.35f );

            Session::GetPad().state.sticks[0].x = 32767;
            game.Wait( 25 );
            EXPECT_EQ( getAnimation(), "walking" );
            const auto getNod = [&]
            {
                const auto& bones = *world.GetComponent<const SkeletonComponent>( player );
                return bones.GetPose( SkeletonComponent::POSE_MODEL )[bones.GetSkeletonPoseCount() - 1]
                    .orientation.w;
            };
            const float nod = getNod();
            game.Wait( 5 );
            EXPECT_GT( std::abs( getNod() - nod ), 0.001f );
            const GuiItem* const tag =
                world.FindSystem<GuiSystem>()->FindScreen( player )->FindChild( "text" );
            EXPECT_THAT( dynamic_cast<const GuiTextLine&>( *tag ).GetShownText().c_str(),
                testing::MatchesRegex( "[1-9][0-9]* steps" ) );
        } );
}

TEST_P( WholeGame, ShotsDissolveTheWreckAndLeaveHoles )
{
    Play(
        []( Session& game )
        {
            game.Play();
            game.Wait( 25 );
            const Entity wreck = game.FindNamed( "wreck" );
            ASSERT_EQ( game.FindAll( "smoke" ).size(), 1u );
            const auto countAmounts = [&]
            {
                constexpr std::size_t cOffset = 13 * sizeof( float ); // of cDissolveAmount
                std::set<std::vector<std::byte>> amounts;
                for ( const auto& all : GetValues( game.Watch(), "Paint", "Constants" ) )
                    amounts.emplace( all.begin() + cOffset, all.begin() + cOffset + sizeof( float ) );
                return amounts.size();
            };
            EXPECT_TRUE( game.WaitUntil( [&] { return countAmounts() == 1; } ) ) << "all is whole";
            game.Press( XINPUT_GAMEPAD_A );
            game.Wait( Session::cFramesPerSecond );
            EXPECT_TRUE( game.WaitUntil( [&] { return countAmounts() > 2; }, 10 ) );
            game.Wait( Session::cFramesPerSecond );
            EXPECT_FALSE( game.GetWorld().IsAlive( wreck ) );
            EXPECT_EQ( game.FindAll( "smoke" ).size(), 1u ) << "that of the torch";

            game.Press( XINPUT_GAMEPAD_A );
            const std::vector<Entity> holes = game.FindAll( "hole" );
            ASSERT_EQ( holes.size(), 1u );
            const Math::Vector3 place = game.GetPosition( holes[0] );
            EXPECT_NEAR( place.y, 0.2f * std::sin( place.x ) * std::cos( place.z ), 0.1f );
            EXPECT_TRUE( game.IsDrawn( "PlaceDecal" ) );
            game.Press( XINPUT_GAMEPAD_A );
            EXPECT_TRUE( game.WaitUntil( [&] { return !game.GetWorld().IsAlive( holes[0] ); } ) );
            EXPECT_EQ( game.FindAll( "hole" ).size(), 1u );
        } );
}

TEST_P( WholeGame, TheTorchIsSeenAndHeardFromWhereItStandsAndTheFilmPlays )
{
    Play(
        []( Session& game )
        {
            game.Play();
            ASSERT_TRUE( game.WaitUntil( [&] { return game.Listen( 1 )[1] > 0; } ) );
            const auto [left, right] = game.Listen( 25 );
            EXPECT_GT( right, 1.5f * left );
            ASSERT_TRUE( game.WalkTo( -3, 4.5f ) && game.WalkTo( -4, 4.5f ) );
            const auto [leftBehind, rightBehind] = game.Listen( 25 );
            EXPECT_GT( leftBehind, 1.5f * rightBehind );
            EXPECT_GT( leftBehind, right );

            for ( const char* program : { "PlaceSkinned", "PaintDepth", "PaintSpark" } )
                EXPECT_TRUE( game.IsDrawn( program ) ) << program;

            constexpr std::size_t cRange = 14, cPlace = 16, cRed = 20; // of the torch, among the constants
            std::set<float> reds;
            EXPECT_TRUE( game.WaitUntil(
                [&]
                {
                    for ( const Gpu::Work& draw : game.Watch() )
                        if ( Uses( draw, "Paint" ) )
                            if ( const auto values = draw.Get( "Constants", Gpu::Stage::Pixel ).As<float>();
                                 values[cRange] == 4 && values[cPlace] == -4 )
                                reds.insert( values[cRed] );
                    return reds.size() > 3;
                } ) )
                << "its light flickers";

            std::set<std::vector<std::byte>> pictures;
            EXPECT_TRUE( game.WaitUntil(
                [&]
                {
                    pictures.merge( GetValues( game.Watch(), "PaintFilm", "map" ) );
                    return pictures.size() > 3;
                } ) );
        } );
}
