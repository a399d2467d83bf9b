#include "DecalTest.h"

#include <engine/world/SavedGame.h>

#include <vorl/component/FadeRequests.h>
#include <vorl/scene/MeshComponent.h>

struct DecalFades : DecalTest
{
    DecalFades() { world.SpawnGround(); }

    void FadeOut( Entity ent, float seconds )
    {
        world.SendEventTo( ent, FadeEntityOutRequest{ { ent }, seconds } );
    }

    /// Its alpha after each of some spans of time, until it is gone.
    std::vector<float> Watch( Entity ent, float span )
    {
        std::vector<float> alphas;
        for ( world.Run( span ); world.IsAlive( ent ) && alphas.size() < 20; world.Run( span ) )
            alphas.push_back( world.GetAlpha( ent ) );
        return alphas;
    }

    DecalWorld world;
};

TEST_F( DecalFades, ALongFrameEndsTheFadeInOpaque )
{
    const Entity decal = world.Shoot( hole );
    EXPECT_EQ( world.GetAlpha( decal ), 0 );
    world.Run( 0.25f );
    EXPECT_EQ( world.GetAlpha( decal ), 0.25f );
    world.Update( 5 );
    EXPECT_EQ( world.GetAlpha( decal ), 1 );
}

TEST_F( DecalFades, OutInTheLastSecondOfARequestOrALifetime )
{
    EXPECT_THAT( Watch( world.Shoot( splash ), 0.5f ), ElementsAre( 0.5f, 1, 1, 1, 0.5f ) );

    const Entity decal = world.Shoot( hole ), other = world.Shoot( hole, 5 );
    world.Run( 1 );
    FadeOut( decal, 2 );
    world.SendEvent( FadeEntityOutRequest{ { other }, 1 } ); // that bus is for dissolving
    EXPECT_THAT( Watch( decal, 0.5f ), ElementsAre( 1, 1, 0.5f ) );
    EXPECT_EQ( world.GetAlpha( other ), 1 );
}

TEST_F( DecalFades, OfSeveralAtOnceTheDarkestShows )
{
    const Entity decal = world.Shoot( hole );
    world.Run( 0.25f );
    FadeOut( decal, 1 );
    FadeOut( decal, 1.25f );
    EXPECT_THAT( Watch( decal, 0.25f ), ElementsAre( 0.5f, 0.5f, 0.25f ) );
}

TEST_F( DecalFades, WithoutTimeOrMeshThereIsNoWaiting )
{
    const Entity bare = world.Shoot( hole, 5 );
    world.RemoveComponents<MeshComponent>( bare );
    FadeOut( bare, 1 );
    world.Run( 0.125f );
    EXPECT_FALSE( world.IsAlive( bare ) );

    Configure( "decal_remove_time", "0" );
    world.Shoot( hole );
    const Entity newer = world.Shoot( hole );
    EXPECT_EQ( world.GetAlpha( newer ), 1 );
    world.Update( 0 );
    EXPECT_THAT( world.GetDecals(), ElementsAre( newer ) );
    EXPECT_EQ( world.GetAlpha( newer ), 1 );
}

TEST_F( DecalFades, ADecalThatLosesItsOwnDecalComponentIsForgotten )
{
    const IdString selfPlacing = AddBlueprint( "self_placing", "DecalComponent\n{\n}" );
    const Entity decal = world.Shoot( selfPlacing );
    FadeOut( decal, 3 );
    world.Run( 0.25f ); // it is still appearing
    world.RemoveComponents<DecalComponent>( decal );
    world.Run( 3 );
    EXPECT_EQ( world.GetAlpha( decal ), 1 );
}

TEST_F( DecalFades, NothingIsKeptOfDecalsThatHaveGone )
{
    const auto measure = [&]
    {
        SavedGame game{ false };
        BinarySerializer archive( game.stream, SerializationArchive::Mode::Writing );
        world.FindSystem( "DecalSystem" )->Save( archive );
        return game.stream.GetSize();
    };
    const auto clear = [&]
    {
        world.Run( 4 );
        for ( const Entity decal : world.GetDecals() )
            world.RemoveEntity( decal );
        world.Run( 0.125f );
    };
    world.Shoot( hole );
    clear();
    const auto empty = measure();
    for ( const IdString blueprint : { hole, hole, crater, splash, sign } )
        FadeOut( world.Shoot( blueprint ), 100 );
    EXPECT_GT( measure(), empty + 100 );
    clear();
    EXPECT_LT( measure(), empty + sizeof( Entity ) ) << "the state of the chance has more or fewer digits";
}

TEST_F( DecalFades, ALoadForgetsTheTimersOfWhatWasThere )
{
    const Entity decal = world.Shoot( hole );
    SavedGame game{ false };
    ASSERT_TRUE( game.Save( world ) );
    world.Shoot( crater );
    ASSERT_TRUE( game.Load( world ) );
    world.Run( 2 );
    EXPECT_EQ( world.GetAlpha( decal ), 1 );
    EXPECT_TRUE( world.Shoot( hole ).IsValid() );
    world.Run( 1 );
    EXPECT_FALSE( world.IsAlive( decal ) );
}
