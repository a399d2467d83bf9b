#include <engine/component/WorldFixture.h>

#include <vorl/blueprint/EntityTemplate.h>
#include <vorl/component/BoundsComponent.h>
#include <vorl/component/BoundsSystem.h>
#include <vorl/component/DatabaseComponent.h>
#include <vorl/component/DatabaseRequests.h>
#include <vorl/component/FadeRequests.h>
#include <vorl/component/LifeTimeComponent.h>
#include <vorl/component/LifeTimeSystem.h>
#include <vorl/component/TeamComponents.h>
#include <vorl/identity/TeamManager.h>

using namespace Vorl;
using namespace testing;

namespace
{

using ComponentSystemsTest = WorldFixture;

TEST_F( ComponentSystemsTest, LifetimesFadeOnceAndEnd )
{
    world.AddSystem<LifeTimeSystem>();

    const struct
    {
        LifeTimeComponent life;
        int fadeFrame; ///< in which it is heard
        float fadeLength;
        int lastFrame;
    } cases[] = {
        { { Timer( 4 ), 2, LifeTimeType::Normal }, 0, 0, 4 },
        { { Timer( 4 ), 2, LifeTimeType::Effect }, 0, 0, 4 },
        { { Timer( 4 ), 2, LifeTimeType::PreDissolve }, 3, 2, 4 },
        { { Timer( 3 ), 9, LifeTimeType::PreDissolve }, 1, 3, 3 },
        { { Timer( 4 ), 2, LifeTimeType::PostDissolve }, 5, 2, 6 },
        { { Timer( 2 ), 0, LifeTimeType::PostDissolve }, 0, 0, 2 },
    };

    for ( const auto& [life, fadeFrame, fadeLength, lastFrame] : cases )
    {
        Heard<FadeEntityOutRequest> fades( world );
        const Entity ent = Spawn( {}, life );
        for ( int frame = 1; frame <= lastFrame; ++frame )
        {
            Run( 1, 1 );
            Run( 2, 0 ); // a pause delivers the request, and does not repeat it
            EXPECT_EQ( fades.size(), fadeFrame && frame >= fadeFrame ) << frame << " of " << lastFrame;
            EXPECT_EQ( world.IsAlive( ent ), frame < lastFrame );
        }
        EXPECT_THAT( fades, Each( testing::Field( &FadeEntityOutRequest::duration, fadeLength ) ) );
    }
}

TEST_F( ComponentSystemsTest, RequestsAreHeardOnBothBuses )
{
    world.AddSystem<LifeTimeSystem>();
    Heard<FadeEntityOutRequest> fades( world );
    const Entity ent = Spawn( {} );
    const Entity dead = Spawn( {} );
    world.SendEventTo( ent, DissolveEntityRequest{ { ent }, 2, 1 } );
    world.SendEvent( DissolveEntityRequest{ { dead } } );
    world.SendEvent( SetDatabaseIntEntryRequest{ { ent }, "ammo", -5 } );
    world.SendEventTo( ent, SetDatabaseFloatEntryRequest{ { ent }, "heat", 0.5f } );
    world.SendEvent( SetDatabaseStringEntryRequest{ { ent }, "mood", "calm" } );
    world.SendEvent( SetDatabaseIntEntryRequest{ { dead }, "ammo", 1 } );
    world.RemoveEntity( dead );
    Run( 5, 0.5f );

    const Database& database = world.GetComponent<DatabaseComponent>( ent )->GetDatabase();
    EXPECT_EQ( database.Get<int>( "ammo" ), -5 );
    EXPECT_EQ( database.Get<float>( "heat" ), 0.5f );
    EXPECT_EQ( database.Get<UtfString>( "mood" ), "calm" );
    EXPECT_THAT( fades, ElementsAre( testing::Field( &FadeEntityOutRequest::duration, 2 ) ) );
    Run( 1, 0.5f );
    EXPECT_FALSE( world.IsAlive( ent ) );
}

TEST_F( ComponentSystemsTest, WhatDissolvesTakesAllUnderItAndNoFurtherRequestPutsItOff )
{
    world.AddSystem<LifeTimeSystem>();
    Heard<FadeEntityOutRequest> fades( world );
    const Entity wreck = Spawn( {} );
    world.AttachToParent( Spawn( {} ), wreck );
    for ( int shot = 0; shot < 4; ++shot )
    {
        EXPECT_TRUE( world.IsAlive( wreck ) );
        world.SendEvent( DissolveEntityRequest{ { wreck }, 2 } );
        Run( 1, 0.5f );
    }
    Run( 2, 0.5f );
    EXPECT_FALSE( world.IsAlive( wreck ) );
    EXPECT_EQ( fades.size(), 2 );
}

TEST_F( ComponentSystemsTest, BoundsFollowTheWorldTransformIfThereIsALocalBox )
{
    world.AddSystem<BoundsSystem>();
    const Math::Aabb box{ { 1, 0, 0 }, { 1, 2, 3 } };
    const Math::Transform place{ TurnAboutY( 90 ), { 0, 10, 0 }, { 2, -1, 1 } };
    const Entity moved = Spawn( place, BoundsComponent{ .aabb = box } );
    const Entity fixed = Spawn( place, BoundsComponent{ .world_aabb = box } );
    Run( 1, 0 );
    const Math::Aabb& bounds = world.GetComponent<BoundsComponent>( moved )->world_aabb;
    EXPECT_THAT( bounds.center, IsNear( 0, 10, -2 ) );
    EXPECT_THAT( bounds.halfExtents, IsNear( 3, 2, 2 ) );
    EXPECT_EQ( world.GetComponent<BoundsComponent>( fixed )->world_aabb, box );
}

TEST_F( ComponentSystemsTest, DescriptionsBecomeComponentsAndBack )
{
    const TeamId team = TeamManager::Instance().AddTeam( "miners" );
    EntityTemplate source;
    source.AddComponent<TeamDesc>()->team = "miners";
    *source.AddComponent<LifeTimeDesc>() = { 3, LifeTimeType::Camera };
    source.AddComponent<LocalAabbDesc>()->local_aabb.halfExtents = Math::Vector3( 2 );
    const Entity ent = SpawnFromTemplate( world, source, {} );
    EXPECT_EQ( world.GetComponent<TeamComponent>( ent )->team, team );

    EntityTemplate packed;
    PackEntity( world, ent, packed );
    EXPECT_EQ( packed.FindComponent<TeamDesc>()->team, "miners" );
    EXPECT_EQ( packed.FindComponent<LifeTimeDesc>()->time, 3 );
    EXPECT_EQ( packed.FindComponent<LifeTimeDesc>()->type, LifeTimeType::Camera );
    EXPECT_EQ( packed.FindComponent<LocalAabbDesc>()->local_aabb.halfExtents.y, 2 );
}

} // namespace
