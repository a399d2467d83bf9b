#include "Geometries.h"

#include <platform/physx/PxBatchQuery.h>

#include <random>

using namespace physx;

namespace
{

constexpr PxVec3 cDown{ 0, -1, 0 };

PxHitBuffer Cast( const PxScene& scene, const PxVec3& origin, const PxVec3& direction, float distance = 100 )
{
    PxHitBuffer hits;
    scene.raycast( origin, direction, distance, hits );
    return hits;
}

PxHitBuffer Sweep( const PxScene& scene, const PxGeometryHolder& geometry, const PxTransform& pose,
    const PxVec3& direction, float distance = 100 )
{
    PxHitBuffer hits;
    scene.sweep( geometry, pose, direction, distance, hits, PxHitFlag::eMTD );
    return hits;
}

bool Overlaps( const PxScene& scene, const PxGeometryHolder& geometry, const PxTransform& pose )
{
    PxQueryHit room[1];
    PxHitBuffer hits{ room };
    scene.overlap( geometry, pose, hits );
    return hits.nbTouches > 0;
}

/// Each reaches 0.5 down from its centre.
std::vector<PxGeometryHolder> MakeSolids()
{
    return { PxSphereGeometry{ 0.5f }, PxCapsuleGeometry{ 0.5f, 1 }, PxBoxGeometry{ { 1, 0.5f, 0.7f } },
        MakeHullBox( { 1, -0.5f, 0.7f } ) };
}

struct Dice
{
    float Roll() { return std::uniform_real_distribution( -1.f, 1.f )( engine ); }

    PxVec3 RollPoint() { return { Roll(), Roll(), Roll() }; }

    PxQuat RollTurn() { return Turn( RollPoint(), Roll() * 180 ); }

    std::mt19937 engine{ 7 };
};

} // namespace

TEST( Queries, EveryKindFindsEveryGround )
{
    for ( const PxShapeDesc& ground : MakeGrounds() )
    {
        SCOPED_TRACE( ground.geometry.getType() );
        PxScene scene;
        const PxRigidActor* actor = scene.createActor( { .shapes = { ground } } );
        const PxQueryHit ray = Cast( scene, { -3, 4, 1 }, { 0.6f, -0.8f, 0 }, INFINITY ).block;
        EXPECT_EQ( ray.actor, actor );
        EXPECT_NEAR( ray.distance, 5, 1e-4f );
        EXPECT_THAT( ray.position, IsAt( { 0, 0, 1 } ) );
        EXPECT_THAT( ray.normal, IsAt( -cDown ) );
        EXPECT_FALSE( Cast( scene, { 0, 4, 0 }, cDown, 3.99f ).hasBlock );

        for ( const PxGeometryHolder& solid : MakeSolids() )
        {
            SCOPED_TRACE( solid.getType() );
            const PxQueryHit swept =
                Sweep( scene, solid, { { 1, 4.5f, 2 } }, { 0.6f, -0.8f, 0 }, INFINITY ).block;
            EXPECT_NEAR( swept.distance, 5, 1e-3f );
            EXPECT_NEAR( swept.position.y, 0, 1e-3f );
            EXPECT_THAT( swept.normal, IsAt( -cDown ) );
            const PxQueryHit sunk = Sweep( scene, solid, { { 1, 0.3f, 2 } }, { 1, 0, 0 } ).block;
            EXPECT_NEAR( sunk.distance, -0.2f, 1e-3f );
            EXPECT_THAT( sunk.normal, IsAt( -cDown ) );
            EXPECT_FALSE( Sweep( scene, solid, { { 1, 0.501f, 2 } }, { 1, 0, 0 } ).hasBlock );
            EXPECT_TRUE( Overlaps( scene, solid, { { 1, 0.49f, 2 } } ) );
            EXPECT_FALSE( Overlaps( scene, solid, { { 1, 0.51f, 2 } } ) );

            // The other way round: the ground asks.
            PxScene other;
            AddStatic( other, solid, { { 1, 0.49f, 2 } } );
            EXPECT_TRUE( Overlaps( other, ground.geometry, ground.localPose ) );
            EXPECT_FALSE(
                Overlaps( other, ground.geometry, PxTransform{ { 0, -0.02f, 0 } } * ground.localPose ) );
        }
    }
}

TEST( Queries, RaysAndSweepsEndWhereOverlapsBegin )
{
    Dice dice;
    std::vector<PxGeometryHolder> obstacles = MakeSolids();
    obstacles.push_back( MakeMeshBox( { 1, 0.5f, 2 } ) );
    int hitCount = 0;
    for ( const PxGeometryHolder& obstacle : obstacles )
    {
        PxScene scene;
        const PxVec3 center{ 30, -20, 10 };
        AddStatic( scene, obstacle, { center, dice.RollTurn() } );
        for ( const PxGeometryHolder& mover : MakeSolids() )
            for ( int i = 0; i < 100; ++i )
            {
                const PxTransform from{ center + dice.RollPoint().getNormalized() * 6, dice.RollTurn() };
                const PxVec3 direction = ( center + dice.RollPoint() * 2 - from.p ).getNormalized();
                const PxHitBuffer swept = Sweep( scene, mover, from, direction );
                const PxVec3 end = from.p + direction * ( swept.hasBlock ? swept.block.distance : 6 );
                const PxVec3 aside = swept.block.normal * 1e-3f;
                ASSERT_FALSE( Overlaps( scene, mover, { end + aside, from.q } ) );
                ASSERT_EQ( Overlaps( scene, mover, { end - aside, from.q } ), swept.hasBlock );

                const PxHitBuffer ray = Cast( scene, from.p, direction );
                const PxHitBuffer thin = Sweep( scene, PxSphereGeometry{ 1e-6f }, from, direction );
                ASSERT_EQ( ray.hasBlock, thin.hasBlock );
                ASSERT_NEAR( ray.block.distance, thin.block.distance, 1e-3f );
                ASSERT_THAT( ray.block.normal, IsAt( thin.block.normal, 1e-2f ) );
                hitCount += ray.hasBlock + swept.hasBlock;
            }
    }
    EXPECT_GT( hitCount, 1000 );
}

TEST( Queries, FindExactlyWhatIsThereWhateverCameMovedAndWent )
{
    PxScene scene;
    Dice dice;
    std::vector<PxRigidActor*> balls;
    const auto rollPlace = [&] { return PxTransform{ dice.RollPoint() * 10 }; };
    for ( int round = 0; round < 3000; ++round )
    {
        const std::size_t chosen = balls.empty() ? 0 : dice.engine() % balls.size();
        if ( balls.empty() || dice.Roll() > 0.4f )
            balls.push_back( scene.createActor( { .kind = PxActorKind::eKINEMATIC,
                .pose = rollPlace(),
                .shapes = { { PxSphereGeometry{ 0.5f } } } } ) );
        else if ( dice.Roll() > 0 )
            balls[chosen]->setKinematicTarget( rollPlace() );
        else
        {
            balls[chosen]->release();
            balls.erase( balls.begin() + std::ptrdiff_t( chosen ) );
        }
        if ( round % 100 == 0 )
            scene.simulate( 0 ); // sorts what has come

        const PxTransform place = rollPlace();
        std::vector<PxQueryHit> room( balls.size() );
        PxHitBuffer hits{ room };
        scene.overlap( PxSphereGeometry{ 2 }, place, hits );
        ASSERT_EQ(
            hits.nbTouches, std::ranges::count_if( balls, [&]( const PxRigidActor* ball )
                                { return ( ball->getGlobalPose().p - place.p ).magnitude() < 2.5f; } ) );
    }
}

TEST( Queries, OfTwoThatAreAsNearTheSameIsHitWhicheverCameFirst )
{
    const auto getNormal = []( const PxGeometryHolder& moved, float firstSide )
    {
        PxScene scene;
        for ( const float side : { firstSide, -firstSide } )
            AddStatic( scene, PxBoxGeometry{ { 1, 1, 1 } }, { { 0, 0, 1.2f * side } } );
        return Sweep( scene, moved, { { 5.3f, 0, 0 } }, { -1, 0, 0 } ).block.normal;
    };
    for ( const PxGeometryHolder& solid : MakeSolids() )
        EXPECT_EQ( getNormal( solid, 1 ), getNormal( solid, -1 ) ) << solid.getType();
}

TEST( Queries, SolidsAreHitFromInsideAndBacksOfMeshesPassed )
{
    for ( const PxGeometryHolder& solid : MakeSolids() )
    {
        PxScene scene;
        AddStatic( scene, solid );
        const PxHitBuffer ray = Cast( scene, { 0, 0.1f, 0 }, cDown );
        EXPECT_TRUE( ray.hasBlock );
        EXPECT_EQ( ray.block.distance, 0 );
        EXPECT_EQ( ray.block.normal, -cDown );
        EXPECT_NEAR( Sweep( scene, PxSphereGeometry{ 0.1f }, {}, cDown ).block.distance, -0.6f, 1e-2f );
    }
    PxScene scene;
    AddStatic( scene, MakeMeshBox( { 1, 1, 1 } ) );
    EXPECT_FALSE( Cast( scene, {}, cDown ).hasBlock );
    EXPECT_FALSE( Sweep( scene, PxSphereGeometry{ 0.1f }, {}, cDown ).hasBlock );
    EXPECT_FALSE( Cast( scene, { NAN, 5, 0 }, cDown ).hasBlock );
}

TEST( Queries, WhatIsInAWideSlopeIsNoDeeperThanItReaches )
{
    const PxQuat turn = Turn( { 0, 0, 1 }, 30 );
    PxScene scene;
    AddStatic( scene, MakeMeshBox( { 40, 1, 40 } ), { turn.rotate( { 0, -1, 0 } ), turn } );
    Dice dice;
    for ( int i = 0; i < 20'000; ++i )
    {
        const PxVec3 half = dice.RollPoint().abs() / 2 + PxVec3{ 0.1f, 0.1f, 0.1f };
        const float depth = 0.05f + 0.04f * dice.Roll(),
                    height = turn.rotateInv( { -half.x, half.y, 0 } ).y - depth;
        const PxVec3 center = turn.rotate( { 9 * dice.Roll(), height, 9 * dice.Roll() } );
        ASSERT_NEAR( Sweep( scene, PxBoxGeometry{ half }, { center }, {}, 0 ).block.distance, -depth, 0.02f );
    }
}

TEST( Queries, ColumnsOfAHeightFieldRunAlongX )
{
    PxScene scene;
    const std::vector<float> heights{ 0, 1, 2, 10, 11, 12 };
    AddStatic( scene,
        PxHeightFieldGeometry{ createHeightField( cookHeightField( 3, 2, heights ) ), { 2, 0.5f, 4 } } );
    EXPECT_NEAR( Cast( scene, { 3, 20, 1 }, cDown ).block.position.y, ( 1.5f + 2.5f ) / 2, 1e-4f );
    EXPECT_THAT( Cast( scene, { -5, 2, 1 }, { 1, 0, 0 } ).block.position, IsAt( { 3, 2, 1 } ) );
    EXPECT_FALSE( Cast( scene, { 3, 20, 4.1f }, cDown ).hasBlock );
}

TEST( Queries, ABatchKeepsTheNearestTouchesAndTellsWhatItDropped )
{
    PxScene scene;
    for ( float y : { -7, -3, -9, -1, -5 } )
        AddStatic( scene, MakeMeshBox( { 1, 0.5f, 1 } ), { { 0, y, 0 } } );
    PxBatchQuery batch( scene, { 3, 4, []( const PxFilterData&, const PxFilterData&, PxHitFlags ) {
                                    return PxQueryHitType::eTOUCH;
                                } } );
    batch.raycast( {}, cDown, 100, 3, PxHitFlag::eMESH_MULTIPLE, {}, nullptr );
    batch.skip( &scene );
    batch.overlap( PxSphereGeometry{ 4 }, {}, 2, {}, nullptr );
    batch.skip( nullptr );
    const auto results = batch.execute();
    ASSERT_EQ( results.size(), 3u );
    ASSERT_EQ( results[0].nbTouches, 3u );
    for ( int i = 0; i < 3; ++i )
        EXPECT_FLOAT_EQ( results[0].room[i].distance, 0.5f + 2.f * float( i ) );
    EXPECT_TRUE( results[0].hasDroppedTouches && !results[0].isOverflow );
    EXPECT_EQ( results[1].userData, &scene );
    EXPECT_TRUE( results[2].nbTouches == 1 && results[2].isOverflow );
    EXPECT_TRUE( batch.execute().empty() );
}
