#include "EffectStage.h"

#include <vorl/effect/DissolveSystem.h>
#include <vorl/scene/MeshComponent.h>

using namespace Vorl;
using testing::ElementsAre, testing::FloatNear, testing::Pointwise;

namespace
{

static_assert( StringHash::CalcHash( GetTypeName<FadeObserver>() ) == 0x6F909CF1 );

struct Dissolve : EffectStage
{
    /// In each of the next frames; -1 where the mesh has none.
    std::vector<float> GetAmounts( int frames )
    {
        std::vector<float> amounts;
        while ( frames-- )
        {
            Run();
            const auto amount =
                world.GetComponent<MeshComponent>( wreck )->GetCustomParameters().Find( "cDissolveAmount" );
            amounts.push_back( amount.empty() ? -1 : amount[0] );
        }
        return amounts;
    }

    static auto Are( const std::vector<float>& amounts ) { return Pointwise( FloatNear( 1e-5f ), amounts ); }

    bool IsFading() { return world.GetComponent<DissolveComponent>( wreck ); }

    const Entity wreck = Spawn( {}, MeshComponent() );
};

TEST_F( Dissolve, AFadeRunsItsTimeAndEnds )
{
    world.SendEvent( FadeEntityOutRequest{ { wreck }, 0.5f } );
    EXPECT_THAT( GetAmounts( 4 ), Are( { 0, 0.25f, 0.5f, 0.75f } ) );
    EXPECT_TRUE( IsFading() );
    EXPECT_THAT( GetAmounts( 1 ), ElementsAre( 1 ) );
    EXPECT_FALSE( IsFading() );

    world.SendEvent( FadeEntityInRequest{ { wreck }, 0.25f } );
    EXPECT_THAT( GetAmounts( 4 ), Are( { 1, 0.5f, 0, 0 } ) );

    for ( const float duration : { 0.0f, -1.0f, NAN } )
    {
        world.SendEvent( FadeEntityOutRequest{ { wreck }, duration } );
        EXPECT_THAT( GetAmounts( 2 ), ElementsAre( 0, 1 ) ) << duration;
        EXPECT_FALSE( IsFading() );
    }
}

TEST_F( Dissolve, TheLastRequestOfAFrameCountsWhetherAFadeRunsOrNot )
{
    for ( int round = 0; round < 2; ++round )
    {
        world.SendEvent( FadeEntityOutRequest{ { wreck }, 10 } );
        world.SendEvent( FadeEntityInRequest{ { wreck }, 1 } );
        EXPECT_THAT( GetAmounts( 3 ), Are( { 1, 0.875f, 0.75f } ) );
    }
}

TEST_F( Dissolve, AHeldAmountStaysAndOtherDirectionsDoNothing )
{
    world.AddComponent( wreck, DissolveComponent{ .value = 0.25f, .direction = DissolveDirection( 7 ) } );
    EXPECT_THAT( GetAmounts( 1 ), ElementsAre( -1 ) );
    world.GetComponent<DissolveComponent>( wreck )->direction = DissolveDirection::Hold;
    EXPECT_THAT( GetAmounts( 2 ), ElementsAre( 0.25f, 0.25f ) );

    world.SendEvent( FadeEntityOutRequest{ { wreck }, 1 } );
    EXPECT_THAT( GetAmounts( 1 ), ElementsAre( 0 ) );
    EXPECT_EQ( world.GetComponent<DissolveComponent>( wreck )->value, 0.25f );
}

TEST_F( Dissolve, WhatHasNoMeshDoesNotFade )
{
    const Entity bare = Spawn( {} );
    world.SendEvent( FadeEntityOutRequest{ { bare }, 1 } );
    world.SendEvent( FadeEntityInRequest{ { Entity() }, 1 } );
    Run( 2 );
    EXPECT_FALSE( world.GetComponent<DissolveComponent>( bare ) );
}

TEST_F( Dissolve, AWreckGoesOnDissolvingInAnotherRun )
{
    world.SendEvent( DissolveEntityRequest{ { wreck }, 1, 0.25f } );
    EXPECT_THAT( GetAmounts( 5 ), Are( { -1, -1, -1, 0, 0.125f } ) );
    SaveAndLoad( world, world, true );
    EXPECT_THAT( GetAmounts( 2 ), Are( { 0.25f, 0.375f } ) );
    SaveAndLoad( world, world, false );
    EXPECT_THAT( GetAmounts( 2 ), Are( { 0.5f, 0.625f } ) );
    Run();
    EXPECT_FALSE( world.IsAlive( wreck ) );
}

TEST_F( Dissolve, ARequestThatHasBeenHeardIsSaved )
{
    // A handler that comes after the system's saves the world.
    World loaded;
    AddEffectSystems( loaded );
    WorldEventNode node;
    node.Connect( world.GetEventBus() );
    node.Subscribe<FadeEntityInRequest>( [&]( const auto& ) { SaveAndLoad( world, loaded, true ); } );
    world.SendEvent( FadeEntityOutRequest{ { wreck }, 1 } );
    world.SendEvent( FadeEntityInRequest{ { Entity() }, 1 } );
    Run();
    RunFrames( loaded, 1 );
    ASSERT_TRUE( loaded.GetComponent<DissolveComponent>( wreck ) );
    EXPECT_EQ( loaded.GetComponent<DissolveComponent>( wreck )->direction, DissolveDirection::Out );
}

} // namespace
