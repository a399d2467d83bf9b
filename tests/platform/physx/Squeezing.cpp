#include "Playground.h"

#include <platform/physx/PxController.h>

using namespace physx;

namespace
{

struct Press
{
    const char* name;
    PxVec3 half, start, end;
};

/// Whether a player, or that many crates on each other, stay on their side of the ground and of a wall.
bool StayInside( const PxShapeDesc& ground, const Press& press, float speed, int crateCount )
{
    PxScene scene;
    scene.createActor( { .shapes = { ground } } );
    constexpr PxVec3 cWall{ 0.1f, 3, 6 };
    AddStatic( scene, ground.geometry.isConvex() ? PxBoxGeometry{ cWall } : MakeMeshBox( cWall ),
        { { 2 + cWall.x, cWall.y, 0 } } );
    PxRigidActor* moved = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
        .pose = { press.start },
        .shapes = { { PxBoxGeometry{ press.half } } } } );
    std::vector<const PxRigidActor*> victims;
    for ( int i = 0; i < crateCount; ++i )
        victims.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
            .pose = { { 0.9f, float( i ) + 0.5f, 0 } },
            .shapes = { { PxBoxGeometry{ { 0.5f, 0.5f, 0.5f } } } },
            .mass = 100,
            .name = std::uint64_t( i ) + 1 } ) );
    PxController* player =
        PxController::create( scene, { .geometry = PxCapsuleGeometry{ 0.4f, 0.5f },
                                         .position = { crateCount > 0 ? -50.f : 0.9f, 1, 0 } } );
    victims.push_back( player->getActor() );

    const PxVec3 way = press.end - press.start;
    const float length = way.magnitude();
    bool areInside = true;
    for ( float gone = 0; gone < length + speed / 2; gone += speed * cStep )
    {
        moved->setKinematicTarget( { press.start + way * std::min( gone / length, 1.f ) } );
        player->move( { 0, -0.05f, 0 } );
        scene.simulate( cStep );
        for ( const PxRigidActor* victim : victims )
        {
            const PxVec3 place = victim->getGlobalPose().p;
            areInside &= place.y > -0.05f && !( place.x > 2 && std::abs( place.z ) < cWall.z );
        }
    }
    player->release();
    return areInside;
}

} // namespace

TEST( Playground, NothingIsSqueezedThroughTheGroundOrAWall )
{
    constexpr Press cPresses[] = {
        { "block", { 1.5f, 1, 1.5f }, { 0.3f, 4.5f, 0.2f }, { 0.3f, 1.05f, 0.2f } },
        { "lift", { 2, 0.05f, 2 }, { 0.3f, 3.5f, 0.2f }, { 0.3f, 0.1f, 0.2f } },
        { "door", { 0.1f, 1.5f, 1.5f }, { -1, 1.6f, 0.2f }, { 1.85f, 1.6f, 0.2f } } };
    for ( const auto& [name, ground] : MakeLevelGrounds() )
        for ( const Press& press : cPresses )
            for ( const float speed : { 0.5f, 2.f, 4.f, 8.f } )
                for ( const int crateCount : { 0, 1, 2 } )
                    EXPECT_TRUE( StayInside( ground, press, speed, crateCount ) )
                        << crateCount << " crates and a " << press.name << " at " << speed << " on a "
                        << name;
}

TEST( Playground, LiftsAndCarsTakeAPlayerAlongAlsoInLongFrames )
{
    constexpr struct
    {
        Press press; ///< in a second
        float size;  ///< of one metre
    } cCases[] = { { { "lift out of the ground", { 200, 2, 200 }, { 0, -3, 0 }, { 0, 200, 0 } }, 50 },
        { { "car", { 1.5f, 0.5f, 1 }, { -3, 0.7f, 0 }, { 12, 0.7f, 0 } }, 1 } };

    for ( const auto& [press, size] : cCases )
    {
        const auto& [name, half, start, end] = press;
        PxScene scene;
        scene.createActor( { .shapes = { { PxBoxGeometry{ { 1e3f, 1, 1e3f } }, { { 0, -1, 0 } } } } } );
        PxRigidActor* moved = scene.createActor(
            { .kind = PxActorKind::eKINEMATIC, .pose = { start }, .shapes = { { PxBoxGeometry{ half } } } } );
        PxController* player =
            PxController::create( scene, { .geometry = PxCapsuleGeometry{ 0.4f * size, 0.5f * size },
                                             .position = { 0, 0.9f * size + 0.1f, 0 } } );
        for ( int step = 0; step <= 30; ++step )
        {
            moved->setKinematicTarget( { start + ( end - start ) * ( float( step ) / 30 ) } );
            scene.simulate( 1 / 30.f );
            player->move( { 0, -0.1f, 0 } );
        }
        const PxVec3 ahead = player->getPosition() - end;
        EXPECT_GT( start.y < 0 ? ahead.y - half.y : ahead.x - half.x, 0 ) << name;
        player->release();
    }
}

TEST( Playground, MarblesStayInAMovingWagon )
{
    // The walls stand beside the floor.
    constexpr std::pair<PxVec3, PxVec3> cParts[] = { { { 0, -0.1f, 0 }, { 0.5f, 0.1f, 0.3f } },
        { { 0, 0.6f, 0 }, { 0.7f, 0.1f, 0.5f } }, { { -0.6f, 0.25f, 0 }, { 0.1f, 0.25f, 0.5f } },
        { { 0.6f, 0.25f, 0 }, { 0.1f, 0.25f, 0.5f } }, { { 0, 0.25f, -0.4f }, { 0.5f, 0.25f, 0.1f } },
        { { 0, 0.25f, 0.4f }, { 0.5f, 0.25f, 0.1f } } };
    for ( const bool isMesh : { false, true } )
        for ( const float speed : { 1.f, 2.f, 5.f } )
        {
            PxScene scene;
            PxActorDesc desc{ .kind = PxActorKind::eKINEMATIC };
            for ( const auto& [center, half] : cParts )
                desc.shapes.push_back( { isMesh ? MakeMeshBox( half ) : PxBoxGeometry{ half }, { center } } );
            PxRigidActor* wagon = scene.createActor( desc );
            std::vector<PxRigidActor*> marbles;
            for ( int i = 0; i < 80; ++i )
                marbles.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                    .pose = { { 0.08f * float( i % 10 ) - 0.36f, 0.02f + 0.03f * float( i / 40 ),
                        0.1f * float( i / 10 % 4 ) - 0.15f } },
                    .shapes = { { PxSphereGeometry{ 0.01f } } },
                    .name = std::uint64_t( i ) + 1 } ) );
            float place = 0;
            for ( int step = 0; step < 240; ++step )
            {
                place += ( step / 40 % 2 ? -speed : speed ) * cStep;
                wagon->setKinematicTarget( { { place, 0, 0 } } );
                scene.simulate( cStep );
            }
            const auto isOut = [&]( const PxRigidActor* marble )
            {
                const PxVec3 p = marble->getGlobalPose().p;
                return !( p.y > 0 && std::abs( p.x - place ) < 0.5f && std::abs( p.z ) < 0.3f );
            };
            EXPECT_EQ( std::ranges::count_if( marbles, isOut ), 0 )
                << "at " << speed << ( isMesh ? " in one of meshes" : " in one of boxes" );
        }
}

TEST( Playground, WhatTheEntityTreeTakesAlongStaysInItsWagon )
{
    constexpr std::uint32_t cOwner = 7;
    const std::pair<const char*, PxGeometryHolder> kinds[] = { { "marble", PxSphereGeometry{ 0.02f } },
        { "die", PxBoxGeometry{ { 0.02f, 0.02f, 0.02f } } },
        { "bottle", PxCapsuleGeometry{ 0.02f, 0.04f } } };
    for ( const auto& [name, geometry] : kinds )
    {
        PxScene scene;
        PxRigidActor* wagon = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
            .shapes = { { PxBoxGeometry{ { 1, 0.1f, 1 } }, { { 0, -0.1f, 0 } } },
                { PxBoxGeometry{ { 0.05f, 0.5f, 1 } }, { { 1.05f, 0.5f, 0 } } } },
            .contacts = { .owner = cOwner } } );
        const float front = 0.999f - geometry.getBounds( {} ).maximum.x;
        std::vector<PxRigidActor*> things;
        for ( int i = 0; i < 9; ++i )
        {
            things.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                .pose = { { front, 0.021f, 0.2f * float( i - 4 ) } },
                .shapes = { { geometry } } } ) );
            things.back()->setCarrier( cOwner );
        }
        constexpr float cWay = 8 * cStep;
        for ( int step = 1; step <= 60; ++step )
        {
            wagon->setKinematicTarget( { { cWay * float( step ), 0, 0 } } );
            for ( PxRigidActor* thing : things )
                thing->setGlobalPose( PxTransform{ { cWay, 0, 0 } } * thing->getGlobalPose() );
            scene.simulate( cStep );
        }
        const auto isOut = [&]( const PxRigidActor* thing )
        {
            const PxVec3 place = wagon->getGlobalPose().transformInv( thing->getGlobalPose().p );
            return !( place.y > 0 && std::abs( place.x ) < 1 );
        };
        EXPECT_EQ( std::ranges::count_if( things, isOut ), 0 ) << name;
    }
}

TEST( Playground, NothingJumpsToWhatTurnsRoundAtOnce )
{
    PxScene scene;
    scene.createActor( { .shapes = { MakeLevelGrounds().at( "box" ) } } );
    PxRigidActor* car = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
        .pose = { { 0, 0.8f, 0 } },
        .shapes = { { PxBoxGeometry{ { 2, 0.7f, 0.9f } } } } } );
    std::vector<std::pair<PxRigidActor*, PxVec3>> things;
    for ( int i = 0; i < 24; ++i )
    {
        const PxVec3 place{ 0.4f * float( i / 2 ) - 2.2f, 0.15f, i % 2 ? 1.2f : -1.2f };
        things.emplace_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                                 .pose = { place },
                                 .shapes = { { i % 4 < 2 ? PxGeometryHolder( PxSphereGeometry{ 0.15f } )
                                                         : PxBoxGeometry{ { 0.15f, 0.15f, 0.15f } } } } } ),
            place );
    }
    for ( int step = 0; step < 20; ++step )
    {
        car->setKinematicTarget( { { 0, 0.8f, 0 }, Turn( { 0, 1, 0 }, step < 10 ? 0 : 180 ) } );
        scene.simulate( cStep );
    }
    for ( const auto& [thing, place] : things )
        EXPECT_THAT( thing->getGlobalPose().p, IsAt( place, 0.05f ) );
}

TEST( Playground, NothingIsPushedThroughADeckThatRests )
{
    const std::pair<const char*, PxGeometryHolder> kinds[] = { { "ball", PxSphereGeometry{ 0.03f } },
        { "brick", PxBoxGeometry{ { 0.125f, 0.03f, 0.06f } } },
        { "tin", MakeHullBox( { 0.03f, 0.05f, 0.03f } ) } };
    for ( const bool isMesh : { false, true } )
        for ( const auto& [name, geometry] : kinds )
        {
            constexpr PxVec3 cDeck{ 4, 0.02f, 4 };
            PxScene scene;
            scene.createActor( { .kind = PxActorKind::eKINEMATIC,
                .pose = { { 0, -cDeck.y, 0 } },
                .shapes = { { isMesh ? MakeMeshBox( cDeck ) : PxBoxGeometry{ cDeck } } } } );
            // To and fro, lowest at either end, where it dips into the deck.
            const auto swing = []( int step )
            {
                const float angle = 0.067f * float( step );
                return PxTransform{
                    { 1.5f * std::sin( angle ), 0.25f + 0.3f * std::abs( std::cos( angle ) ), 0 } };
            };
            PxRigidActor* carried = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
                .pose = swing( 0 ),
                .shapes = { { PxBoxGeometry{ { 0.3f, 0.3f, 0.3f } } } } } );
            std::vector<PxRigidActor*> things;
            for ( int i = 0; i < 60; ++i )
                things.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                    .pose = { { 0.2f * float( i % 15 ) - 1.4f, 0.06f, 0.15f * float( i / 15 ) - 0.2f } },
                    .shapes = { { geometry } },
                    .contacts = cThing } ) );
            for ( int step = 1; step < 120; ++step )
            {
                carried->setKinematicTarget( swing( step ) );
                scene.simulate( cStep );
            }
            const auto isThrough = [&]( const PxRigidActor* thing )
            {
                const PxVec3 place = thing->getGlobalPose().p;
                return place.y < -cDeck.y && std::abs( place.x ) < cDeck.x && std::abs( place.z ) < cDeck.z;
            };
            EXPECT_EQ( std::ranges::count_if( things, isThrough ), 0 )
                << name << ( isMesh ? " on one of triangles" : "" );
        }
}

TEST( Playground, WhatATurningWallTakesAlongLeavesAsFastAsThat )
{
    const std::pair<const char*, PxGeometryHolder> kinds[] = { { "ball", PxSphereGeometry{ 0.04f } },
        { "die", PxBoxGeometry{ { 0.04f, 0.04f, 0.04f } } },
        { "brick", PxBoxGeometry{ { 0.125f, 0.03f, 0.06f } } },
        { "capsule", PxCapsuleGeometry{ 0.02f, 0.02f } } };
    for ( const auto& [name, geometry] : kinds )
    {
        PxScene scene;
        scene.createActor( { .shapes = { MakeLevelGrounds().at( "box" ) } } );
        PxRigidActor* blade = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
            .pose = { { 0, 0.12f, 0 } },
            .shapes = { { PxBoxGeometry{ { 1.1f, 0.1f, 0.03f } } } } } );
        PxRigidActor* thing = scene.createActor( { .kind = PxActorKind::eDYNAMIC,
            .pose = { { 0.5f, 0.05f, 0.3f } },
            .shapes = { { geometry } },
            .material = { .friction = 0 } } );
        float fastest = 0;
        for ( int step = 0; step < 300; ++step )
        {
            blade->setKinematicTarget( { { 0, 0.12f, 0 }, Turn( { 0, 1, 0 }, 6 * float( step ) ) } );
            scene.simulate( cStep );
            fastest = std::max( fastest, thing->getLinearVelocity().magnitude() );
        }
        // Its end goes at 7 m/s, and what slides out along it is about as fast in that direction.
        EXPECT_LT( fastest, 10 ) << name;
        const PxVec3 place = thing->getGlobalPose().p;
        EXPECT_GT( std::hypot( place.x, place.z ), 1.1f ) << name << " sticks to it";
    }
}

TEST( Playground, BallsBounceOffMovingWalls )
{
    for ( const float radius : { 0.01f, 0.05f, 0.2f } )
        for ( const float wallSpeed : { 0.01f, 1.f } )
        {
            PxScene scene( { .gravity = {} } );
            constexpr PxMaterial cRubber{ .restitution = 0.8f };
            PxRigidActor* wall = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
                .pose = { { 3, 0, 0 } },
                .shapes = { { PxBoxGeometry{ { 0.1f, 2, 2 } } } },
                .material = cRubber } );
            PxRigidActor* ball = scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                .shapes = { { PxSphereGeometry{ radius } } },
                .material = cRubber,
                .linearVelocity = { 20, 0, 0 } } );
            for ( int step = 1; step <= 60; ++step )
            {
                wall->setKinematicTarget( { { 3 + wallSpeed * cStep * float( step ), 0, 0 } } );
                scene.simulate( cStep );
            }
            EXPECT_LT( ball->getLinearVelocity().x, -13 ) << radius << " against one at " << wallSpeed;
        }
}

TEST( Playground, FastBallsStayInAWagonThatIsHeldWhereItIs )
{
    for ( const float speed : { 10.f, 30.f, 60.f } )
    {
        PxScene scene;
        PxRigidActor* wagon = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
            .shapes = { { PxBoxGeometry{ { 3, 0.1f, 1 } }, { { 0, -0.1f, 0 } } },
                { PxBoxGeometry{ { 0.05f, 1, 1 } }, { { 2, 1, 0 } } } } } );
        PxRigidActor* ball = scene.createActor( { .kind = PxActorKind::eDYNAMIC,
            .pose = { { -2, 0.02f, 0 } },
            .shapes = { { PxSphereGeometry{ 0.02f } } },
            .linearVelocity = { speed, 0, 0 } } );
        for ( int step = 0; step < 60; ++step )
        {
            wagon->setKinematicTarget( { { 0.1f, 0, 0 } } );
            wagon->setKinematicTarget( {} ); // by somebody else
            scene.simulate( cStep );
        }
        EXPECT_LT( ball->getGlobalPose().p.x, 2 ) << speed;
    }
}

TEST( Playground, WhatLeansOverAPlayerPushesHimAlong )
{
    const std::tuple<const char*, PxGeometryHolder, PxTransform> pushers[] = {
        { "boulder", PxSphereGeometry{ 2 }, { { -4, 2, 0 } } },
        { "block", PxBoxGeometry{ { 1, 1.5f, 2 } }, { { -4, 2, 0 }, Turn( { 0, 0, 1 }, -20 ) } } };
    for ( const auto& [name, ground] : MakeLevelGrounds() )
        for ( const auto& [pusherName, geometry, start] : pushers )
            for ( const float speed : { 1.f, 4.f } )
            {
                PxScene scene;
                scene.createActor( { .shapes = { ground } } );
                PxRigidActor* pusher = scene.createActor(
                    { .kind = PxActorKind::eKINEMATIC, .pose = start, .shapes = { { geometry } } } );
                PxController* player = PxController::create(
                    scene, { .geometry = PxCapsuleGeometry{ 0.4f, 0.5f }, .position = { 0, 1, 0 } } );
                PxTransform pose = start;
                for ( ; pose.p.x < 4; pose.p.x += speed * cStep )
                {
                    pusher->setKinematicTarget( pose );
                    scene.simulate( cStep );
                    player->move( { 0, -0.05f, 0 } );
                }
                EXPECT_GT( player->getPosition().x, pose.p.x + 1 )
                    << pusherName << " at " << speed << " on a " << name;
                player->release();
            }
}
