#include "Playground.h"

#include <platform/physx/PxController.h>

using namespace physx;

namespace
{

constexpr int cCount = 100;

struct Thing
{
    const char* name;
    PxGeometryHolder geometry;
    float height; ///< of its centre when it lies
};

std::vector<Thing> MakeThings()
{
    return { { "ball", PxSphereGeometry{ 0.3f }, 0.3f },
        { "crate", PxBoxGeometry{ { 0.5f, 0.5f, 0.5f } }, 0.5f },
        { "board", PxBoxGeometry{ { 1, 0.02f, 0.15f } }, 0.02f },
        { "rifle", PxBoxGeometry{ { 0.5f, 0.1f, 0.03f } }, 0.1f },
        { "pole", PxCapsuleGeometry{ 0.05f, 1 }, 0.05f },
        { "stone", MakeHullBox( { 0.3f, 0.2f, 0.4f } ), 0.2f } };
}

/// 11 cm high and 8 cm wide.
PxGeometryHolder MakeTin()
{
    std::vector<PxVec3> rim;
    for ( int i = 0; i < 24; ++i )
        rim.push_back(
            Turn( { 0, 1, 0 }, float( i / 2 ) * 30 ).rotate( { 0.04f, i % 2 ? 0.055f : -0.055f, 0 } ) );
    return PxConvexMeshGeometry{ createConvexMesh( cookConvexMesh( rim ) ) };
}

struct Motion
{
    const char* name;
    float friction;
    float speed;     ///< along the ground; without any they fall as from ten metres
    float mostHop;   ///< higher than on a box
    float speedLoss; ///< more than on a box
};

struct Outcome
{
    int lostCount = 0;
    float highest = 0;
    float meanSpeed = 0;
};

Outcome Play( const PxShapeDesc& ground, const Thing& thing, const Motion& motion )
{
    PxScene scene;
    scene.createActor(
        { .shapes = { ground }, .material = { .friction = motion.friction }, .contacts = cGroundOnly } );
    std::vector<PxRigidActor*> actors;
    for ( int i = 0; i < cCount; ++i )
    {
        const float angle = 0.71f * float( i );
        PxActorDesc desc{ .kind = PxActorKind::eDYNAMIC,
            .pose = { { 3.1f * float( i % 10 - 5 ), thing.height, 3.3f * float( i / 10 - 5 ) } },
            .shapes = { { thing.geometry } },
            .material = { .friction = motion.friction },
            .contacts = cThing,
            .linearDamping = 0.05f,
            .angularDamping = 0.05f };
        if ( motion.speed > 0 )
            desc.linearVelocity = PxVec3{ std::cos( angle ), 0, std::sin( angle ) } * motion.speed;
        else
        {
            desc.pose.p.y = 2;
            desc.linearVelocity.y = -12.5f;
            desc.pose.q = Turn( { 1, float( i % 7 ), float( i % 3 ) }, 17 * float( i ) );
            desc.angularVelocity = { float( i % 5 ), float( i % 3 ), -2 };
        }
        if ( thing.geometry.get<PxSphereGeometry>() && motion.friction > 0 )
            desc.angularVelocity = PxVec3{ desc.linearVelocity.z, 0, -desc.linearVelocity.x } / thing.height;
        actors.push_back( scene.createActor( desc ) );
    }
    Outcome outcome;
    for ( int step = 0; step < 60; ++step )
    {
        scene.simulate( cStep );
        if ( motion.speed > 0 )
            for ( const PxRigidActor* actor : actors )
                outcome.highest = std::max( outcome.highest, actor->getGlobalPose().p.y - thing.height );
    }
    for ( const PxRigidActor* actor : actors )
    {
        const PxVec3 velocity = actor->getLinearVelocity();
        outcome.lostCount += !( actor->getGlobalPose().p.y > 0 );
        outcome.meanSpeed += std::hypot( velocity.x, velocity.z ) / cCount;
    }
    return outcome;
}

} // namespace

TEST( Playground, ThingsMoveOnTrianglesAsOnABox )
{
    constexpr Motion cMotions[] = {
        { "dropped", 0.5f, 0, 0, 0 }, { "rolled", 0.5f, 10, 0.15f, 0.5f }, { "slid", 0, 8, 0.15f, 0.1f } };
    const auto grounds = MakeLevelGrounds();
    for ( const Thing& thing : MakeThings() )
        for ( const Motion& motion : cMotions )
        {
            const Outcome onBox = Play( grounds.at( "box" ), thing, motion );
            for ( const char* ground : { "mesh", "field" } )
            {
                SCOPED_TRACE( testing::Message() << thing.name << ' ' << motion.name << " on a " << ground );
                const Outcome outcome = Play( grounds.at( ground ), thing, motion );
                EXPECT_EQ( outcome.lostCount, 0 );
                EXPECT_LE( outcome.highest, onBox.highest + motion.mostHop );
                if ( motion.speed > 0 )
                {
                    EXPECT_NEAR( outcome.meanSpeed, onBox.meanSpeed, motion.speedLoss );
                }
            }
        }
}

TEST( Playground, SmallThingsLieStillWhereTheyFall )
{
    const std::pair<const char*, PxGeometryHolder> kinds[] = {
        { "bottle", PxCapsuleGeometry{ 0.04f, 0.08f } }, { "pipe", PxCapsuleGeometry{ 0.02f, 0.13f } },
        { "tin", MakeTin() }, { "book", PxBoxGeometry{ { 0.1f, 0.02f, 0.07f } } },
        { "phone", PxBoxGeometry{ { 0.075f, 0.005f, 0.035f } } },
        { "keys", PxBoxGeometry{ { 0.03f, 0.005f, 0.02f } } } };
    for ( const auto& [ground, shape] : MakeLevelGrounds() )
        for ( const auto& [thing, geometry] : kinds )
        {
            PxScene scene;
            scene.createActor( { .shapes = { shape }, .contacts = cGroundOnly } );
            std::vector<std::pair<PxRigidActor*, PxVec3>> things;
            for ( int i = 0; i < 40; ++i )
            {
                const PxVec3 start{ 0.37f * float( i ), 1, 0.13f * float( i % 7 ) };
                things.emplace_back(
                    scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                        .pose = { start, Turn( { 1, float( i % 7 ), float( i % 3 ) }, 17 * float( i ) ) },
                        .shapes = { { geometry } },
                        .contacts = cThing,
                        .linearDamping = 0.5f,
                        .angularDamping = 0.1f } ),
                    start );
            }
            scene.simulate( cStep, 600 );
            const auto liesThere = []( const auto& fallen )
            {
                const PxVec3 way = fallen.first->getGlobalPose().p - fallen.second;
                return fallen.first->isSleeping() && std::abs( way.y + 1 ) < 0.16f &&
                       std::hypot( way.x, way.z ) < 1;
            };
            EXPECT_EQ( std::ranges::count_if( things, liesThere ), std::ssize( things ) )
                << thing << " on a " << ground;
        }
}

TEST( Playground, SmallThingsDoNotFreezeInHollows )
{
    const std::pair<const char*, PxGeometryHolder> kinds[] = { { "bead", PxSphereGeometry{ 0.01f } },
        { "marble", PxSphereGeometry{ 0.02f } }, { "ball", PxSphereGeometry{ 0.03f } },
        { "nut", MakeHullBox( { 0.01f, 0.014f, 0.01f } ) } };
    // How much the ground rises along each axis.
    constexpr std::tuple<const char*, float, float> cHollows[] = {
        { "bowl", 0.3f, 0.3f }, { "rail", 0.1f, 1.5f } };
    constexpr int cSide = 60;
    constexpr float cSquare = 0.1f, cHalf = cSquare * cSide / 2;
    for ( const auto& [hollow, riseX, riseZ] : cHollows )
    {
        const auto getHeight = [&]( float x, float z ) { return riseX * x * x + riseZ * z * z; };
        std::vector<float> heights;
        for ( int z = 0; z <= cSide; ++z )
            for ( int x = 0; x <= cSide; ++x )
                heights.push_back( getHeight( cSquare * float( x ) - cHalf, cSquare * float( z ) - cHalf ) );
        const PxHeightFieldGeometry ground{
            createHeightField( cookHeightField( cSide + 1, cSide + 1, heights ) ), { cSquare, 1, cSquare } };
        for ( const auto& [name, geometry] : kinds )
        {
            PxScene scene;
            scene.createActor(
                { .pose = { { -cHalf, 0, -cHalf } }, .shapes = { { ground } }, .contacts = cGroundOnly } );
            std::vector<PxRigidActor*> things;
            for ( int i = 0; i < 30; ++i )
            {
                const float angle = 0.71f * float( i ), way = 0.3f + 0.05f * float( i );
                const PxVec3 aside{ std::cos( angle ), 0, std::sin( angle ) };
                const float x = way * aside.x, z = riseZ > riseX ? 0.6f * aside.z : way * aside.z;
                things.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                    .pose = { { x, getHeight( x, z ) + 0.05f, z } },
                    .shapes = { { geometry } },
                    .contacts = cThing,
                    .linearVelocity = PxVec3{ -aside.z, -1, aside.x } * 3 } ) );
            }
            scene.simulate( cStep, 240 );
            std::vector<PxVec3> places;
            for ( const PxRigidActor* thing : things )
                places.push_back( thing->getGlobalPose().p );
            scene.simulate( cStep, 30 );
            int frozenCount = 0;
            for ( std::size_t i = 0; i < things.size(); ++i )
                frozenCount += things[i]->getLinearVelocity().magnitude() > 0.1f &&
                               ( things[i]->getGlobalPose().p - places[i] ).magnitude() < 1e-3f;
            EXPECT_EQ( frozenCount, 0 ) << name << " in a " << hollow;
        }
    }
}

TEST( Playground, MostMarblesComeToRestAtTheBottomOfABowl )
{
    constexpr int cSide = 20;
    constexpr float cSquare = 0.05f, cHalf = cSquare * cSide / 2;
    std::vector<float> heights;
    for ( int z = 0; z <= cSide; ++z )
        for ( int x = 0; x <= cSide; ++x )
            heights.push_back(
                std::hypot( cSquare * float( x ) - cHalf, cSquare * float( z ) - cHalf ) * 0.03f );
    PxScene scene;
    scene.createActor( { .pose = { { -cHalf, 0, -cHalf } },
        .shapes = { { PxHeightFieldGeometry{
            createHeightField( cookHeightField( cSide + 1, cSide + 1, heights ) ),
            { cSquare, 1, cSquare } } } },
        .contacts = cGroundOnly } );
    std::vector<PxRigidActor*> marbles;
    for ( int i = 0; i < 60; ++i )
    {
        const float size = 0.01f * float( 1 + i / 10 % 3 );
        marbles.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
            .pose = { { 0.01f * float( i % 10 ) - 0.04f, 0.05f, 0.013f } },
            .shapes = { { i < 30 ? PxGeometryHolder( PxSphereGeometry{ size } )
                                 : PxCapsuleGeometry{ size / 2, 0.005f } } },
            .contacts = cThing,
            .linearDamping = 0.5f,
            .angularDamping = 0.1f } ) );
    }
    scene.simulate( cStep, 1200 );
    EXPECT_GT( std::ranges::count_if( marbles, &PxRigidActor::isSleeping ), 50 );
}

TEST( Playground, MarblesRollThroughAFinelyMadeCurve )
{
    // Half a turn downhill, between two walls, in parts of 13 mm.
    constexpr std::uint32_t cParts = 120;
    constexpr float cRadius = 0.5f, cFall = 0.3f, cAngle = 3.14159265f;
    constexpr std::pair<float, float> cProfile[] = {
        { -0.05f, 0.06f }, { -0.05f, 0 }, { 0.05f, 0 }, { 0.05f, 0.06f } };
    const auto getPlace = []( float angle, float aside, float up )
    {
        return PxVec3{ ( cRadius + aside ) * std::sin( angle ), up - cFall * cRadius * angle,
            -( cRadius + aside ) * std::cos( angle ) };
    };
    std::vector<PxVec3> points;
    std::vector<PxTriangle> triangles;
    for ( std::uint32_t part = 0; part <= cParts; ++part )
        for ( std::uint32_t side = 0; side < 4; ++side )
        {
            const std::uint32_t a = 4 * part + side, b = a + 4;
            points.push_back(
                getPlace( cAngle * float( part ) / cParts, cProfile[side].first, cProfile[side].second ) );
            if ( part < cParts && side < 3 )
                triangles.insert( triangles.end(), { { a, b, a + 1 }, { a + 1, b, b + 1 } } );
        }
    PxScene scene;
    scene.createActor( { .shapes = { { PxTriangleMeshGeometry{
                             createTriangleMesh( cookTriangleMesh( points, triangles ) ) } } },
        .contacts = cGroundOnly } );
    std::vector<PxRigidActor*> marbles;
    for ( int i = 0; i < 12; ++i )
        marbles.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
            .pose = { getPlace( 0.02f + 0.01f * float( i ), 0.015f * float( i % 5 - 2 ), 0.01f ) },
            .shapes = { { PxSphereGeometry{ 0.008f } } },
            .contacts = cThing,
            .linearVelocity = { 2, 0, 0 } } ) );
    scene.simulate( cStep, 300 );
    const auto isThrough = []( const PxRigidActor* marble )
    {
        const PxVec3 place = marble->getGlobalPose().p;
        return place.x < 0 && place.y < -cFall * cRadius * cAngle;
    };
    EXPECT_EQ( std::ranges::count_if( marbles, isThrough ), std::ssize( marbles ) );
}

TEST( Playground, WhatSlidesAlongAFloorStopsAtTheWallBehindIt )
{
    const std::pair<const char*, PxVec3> kinds[] = {
        { "die", { 0.01f, 0.01f, 0.01f } }, { "coin", { 0.01f, 0.002f, 0.01f } } };
    for ( const auto& [name, half] : kinds )
        for ( const float speed : { 10.f, 25.f } )
        {
            PxScene scene;
            scene.createActor( { .shapes = { MakeLevelGrounds().at( "box" ) }, .contacts = cGroundOnly } );
            scene.createActor( { .pose = { { 3, 1, 0 } },
                .shapes = { { PxBoxGeometry{ { 0.03f, 1, 30 } } } },
                .contacts = cGroundOnly } );
            std::vector<PxRigidActor*> things;
            for ( int i = 0; i < cCount; ++i )
                things.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                    .pose = { { 0.013f * float( i ), half.y, 0.1f * float( i ) - 5 },
                        Turn( { 0, 1, 0 }, 23 * float( i ) ) },
                    .shapes = { { PxBoxGeometry{ half } } },
                    .contacts = cThing,
                    .linearVelocity =
                        Turn( { 0, 1, 0 }, 6 * float( i % 10 ) - 27 ).rotate( { speed, 0, 0 } ) } ) );
            scene.simulate( cStep, 120 );
            EXPECT_EQ(
                std::ranges::count_if( things, []( auto* thing ) { return thing->getGlobalPose().p.x > 3; } ),
                0 )
                << name << " at " << speed;
        }
}

TEST( Playground, HighStacksOfThinThingsStand )
{
    const std::pair<const char*, PxGeometryHolder> kinds[] = {
        { "book", PxBoxGeometry{ { 0.1f, 0.02f, 0.07f } } },
        { "board", MakeHullBox( { 0.5f, 0.02f, 0.1f } ) } };
    for ( const auto& [ground, shape] : MakeLevelGrounds() )
        for ( const auto& [thing, geometry] : kinds )
        {
            PxScene scene;
            scene.createActor( { .shapes = { shape } } );
            const PxRigidActor* top = nullptr;
            const PxVec3 place{ 0.3f, 0.02f * 23, 0.4f };
            for ( float height = 0.02f; height <= place.y + 0.01f; height += 0.04f )
                top = scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                    .pose = { { place.x, height, place.z } },
                    .shapes = { { geometry } },
                    .name = std::uint64_t( 1000 * height ) } );
            scene.simulate( cStep, 400 );
            EXPECT_THAT( top->getGlobalPose().p, IsAt( place, 0.05f ) ) << thing << " on a " << ground;
        }
}

TEST( Playground, ThingsLieStillOnTheRimOfATable )
{
    const PxVec3 half{ 1, 0.5f, 1 };
    const std::pair<const char*, PxGeometryHolder> tables[] = {
        { "box", PxBoxGeometry{ half } }, { "hull", MakeHullBox( half ) }, { "mesh", MakeMeshBox( half ) } };
    const Thing kinds[] = {
        { "book", PxBoxGeometry{ { 0.1f, 0.02f, 0.07f } }, 0.02f }, { "tin", MakeTin(), 0.055f } };
    for ( const auto& [table, ground] : tables )
        for ( const auto& [thing, geometry, height] : kinds )
        {
            PxScene scene;
            scene.createActor( { .shapes = { { ground, { { 0, -half.y, 0 } } } }, .contacts = cGroundOnly } );
            std::vector<PxRigidActor*> things;
            for ( int i = 0; i < 24; ++i )
                things.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                    .pose = { { half.x - 0.025f, height, 0.03f },
                        Turn( { 0, 1, 0 }, 15 * float( i ) + 0.5f ) },
                    .shapes = { { geometry } },
                    .contacts = cThing } ) );
            scene.simulate( cStep, 300 );
            const auto liesStill = [&]( const PxRigidActor* actor )
            { return actor->isSleeping() && std::abs( actor->getGlobalPose().p.y - height ) < 0.01f; };
            // One that is all but parallel to the rim may tremble.
            EXPECT_GE( std::ranges::count_if( things, liesStill ), std::ssize( things ) - 1 )
                << thing << " on a " << table;
        }
}

TEST( Playground, ThingsSlideOverTheSeamsOfAFloor )
{
    const std::pair<PxGeometryHolder, float> kinds[] = {
        { PxBoxGeometry{ { 0.5f, 0.5f, 0.5f } }, 3 }, { PxBoxGeometry{ { 0.5f, 0.03f, 0.1f } }, 6 } };
    for ( const auto& [geometry, speed] : kinds )
    {
        const auto slide = [&]( float tile )
        {
            PxScene scene;
            for ( float x = -24 + tile / 2; x < 24; x += tile )
                for ( float z = -24 + tile / 2; z < 24; z += tile )
                    scene.createActor( { .pose = { { x, -0.5f, z } },
                        .shapes = { { MakeMeshBox( { tile / 2, 0.5f, tile / 2 } ) } },
                        .contacts = cGroundOnly } );
            std::vector<PxRigidActor*> things;
            for ( int i = 0; i < cCount; ++i )
            {
                const float angle = 0.71f * float( i );
                things.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                    .pose = { { 2.1f * float( i % 10 - 5 ), geometry.get<PxBoxGeometry>()->halfExtents.y,
                                  2.3f * float( i / 10 - 5 ) },
                        Turn( { 0, 1, 0 }, 31 * float( i ) ) },
                    .shapes = { { geometry } },
                    .contacts = cThing,
                    .linearVelocity = PxVec3{ std::cos( angle ), 0, std::sin( angle ) } * speed } ) );
            }
            std::vector<PxVec3> starts;
            for ( const PxRigidActor* thing : things )
                starts.push_back( thing->getGlobalPose().p );
            scene.simulate( cStep, 90 );
            std::vector<float> ways;
            for ( int i = 0; i < cCount; ++i )
                ways.push_back( ( things[i]->getGlobalPose().p - starts[i] ).magnitude() );
            return ways;
        };
        const std::vector<float> inOnePiece = slide( 48 ), inTiles = slide( 4 );
        int tripped = 0;
        for ( int i = 0; i < cCount; ++i )
            tripped += inTiles[i] < inOnePiece[i] * 2 / 3;
        EXPECT_LE( tripped, cCount / 12 ) << speed;
    }
}

TEST( Playground, TowersAndWallsStandAndHeavyThingsPressNothingIntoTheGround )
{
    struct Pile
    {
        const char* name;
        PxVec3 half; ///< of its pieces
        int length, height;
        float topMass;
        float mostLean;
    };

    constexpr Pile cPiles[] = { { "tower", { 0.5f, 0.5f, 0.5f }, 1, 10, 1, 0.3f },
        { "wall", { 0.25f, 0.125f, 0.125f }, 20, 15, 1, 0.3f },
        { "tank on a crate", { 0.5f, 0.5f, 0.5f }, 1, 2, 1000, 10 } };
    for ( const auto& [name, ground] : MakeLevelGrounds() )
        for ( const Pile& pile : cPiles )
        {
            SCOPED_TRACE( testing::Message() << pile.name << " on a " << name );
            PxScene scene;
            scene.createActor( { .shapes = { ground } } );
            std::vector<std::pair<PxRigidActor*, PxVec3>> pieces;
            for ( int i = 0; i < pile.length * pile.height; ++i )
            {
                const int row = i / pile.length;
                const PxVec3 place{ ( float( i % pile.length ) + 0.3f * float( row % 2 ) ) * 0.505f,
                    ( 2 * float( row ) + 1 ) * pile.half.y, 0.2f };
                const PxVec3 center = pile.length > 1 ? place : PxVec3{ 0.3f, place.y, 0.2f };
                pieces.emplace_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                                         .pose = { center },
                                         .shapes = { { PxBoxGeometry{ pile.half } } },
                                         .mass = row + 1 == pile.height ? pile.topMass : 1,
                                         .name = std::uint64_t( i ) + 1 } ),
                    center );
            }
            scene.simulate( cStep, 240 );
            for ( const auto& [piece, start] : pieces )
            {
                EXPECT_GT( piece->getGlobalPose().p.y, 0 );
                EXPECT_THAT( piece->getGlobalPose().p, IsAt( start, pile.mostLean ) );
            }
        }
}

TEST( Playground, DiceStayWhereTheyFall )
{
    for ( const auto& [name, ground] : MakeLevelGrounds() )
        for ( const float half : { 0.03f, 0.1f } )
        {
            SCOPED_TRACE( testing::Message() << half << " on a " << name );
            PxScene scene;
            scene.createActor( { .shapes = { ground }, .contacts = cGroundOnly } );
            std::vector<PxRigidActor*> dice;
            for ( int i = 0; i < 100; ++i )
                dice.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                    .pose = { { 0.07f * float( i ), 1, 0.2f },
                        Turn( { 1, float( i % 3 ), float( i % 7 ) }, i < 50 ? 0 : 13 * float( i ) ) },
                    .shapes = { { PxBoxGeometry{ { half, half, half } } } },
                    .contacts = cThing } ) );
            float fastest = 0;
            for ( int step = 0; step < 90; ++step )
            {
                scene.simulate( cStep );
                for ( const PxRigidActor* die : dice )
                    fastest = std::max( fastest, die->getLinearVelocity().magnitude() );
            }
            EXPECT_LT( fastest, 4.6f ); // as after a fall of a metre
        }
}

TEST( Playground, CharactersStandWhereTheyArePutOnTheGround )
{
    const std::pair<const char*, PxGeometryHolder> kinds[] = {
        { "capsule", PxCapsuleGeometry{ 0.4f, 0.5f } }, { "box", PxBoxGeometry{ { 0.4f, 0.9f, 0.4f } } } };
    for ( const auto& [name, ground] : MakeLevelGrounds() )
        for ( const auto& [kind, geometry] : kinds )
            for ( const float slope : { 0.f, 30.f, 50.f } )
            {
                PxScene scene;
                scene.createActor( { .pose = { {}, Turn( { 1, 0, 2 }, slope ) }, .shapes = { ground } } );
                PxController* walker = PxController::create( scene, { .geometry = geometry } );
                int lostCount = 0, movedCount = 0;
                for ( int i = 0; i < 144; ++i )
                {
                    const float x = 1.09f * float( i % 12 ) - 6, z = 1.08f * float( i / 12 ) - 6;
                    const auto findGround = [&]( const PxVec3& above )
                    {
                        PxHitBuffer hits;
                        scene.raycast( above, { 0, -1, 0 }, 100, hits );
                        return hits;
                    };
                    walker->setPosition( { 90, 0, 0 } );
                    const PxVec3 place = findGround( { x, 50, z } ).block.position;
                    walker->setPosition( place + PxVec3{ 0, 0.05f * float( i % 2 ), 0 } );
                    for ( int move = 0; move < 5; ++move )
                        walker->move( { 0, -0.02f, 0 } );
                    const PxVec3 foot = walker->getPosition() - PxVec3{ 0, walker->getFootOffset(), 0 };
                    lostCount += foot.y < place.y - 0.2f;
                    movedCount += std::hypot( foot.x - x, foot.z - z ) > 0.01f;
                }
                EXPECT_EQ( lostCount, 0 ) << kind << " on a " << name << " at " << slope;
                if ( slope == 0 )
                {
                    EXPECT_EQ( movedCount, 0 ) << kind << " on a " << name;
                }
                walker->release();
            }
}

TEST( Playground, CharactersStandWhereTheyArePutBesideWallsAndEachOther )
{
    const std::pair<const char*, PxGeometryHolder> kinds[] = {
        { "capsule", PxCapsuleGeometry{ 0.4f, 0.5f } }, { "box", PxBoxGeometry{ { 0.4f, 0.9f, 0.4f } } } };
    for ( const auto& [name, ground] : MakeLevelGrounds() )
        for ( const auto& [kind, geometry] : kinds )
            for ( const bool hasWall : { true, false } )
                for ( int i = 0; i < 40; ++i )
                {
                    PxScene scene;
                    scene.createActor( { .shapes = { ground } } );
                    if ( hasWall )
                        scene.createActor( { .pose = { { 1, 1.5f, 0 } },
                            .shapes = { { MakeMeshBox( { 0.5f, 1.5f, 5 } ) } } } );
                    const PxVec3 place{ 0.45f - 0.05f * float( i % 10 ), 0, 0.7f * float( i / 10 ) - 1 };
                    PxController* const walkers[] = {
                        PxController::create( scene, { .geometry = geometry, .position = place } ),
                        PxController::create( scene,
                            { .geometry = geometry,
                                .position = hasWall ? PxVec3{ -5, 1, 0 } : PxVec3{ 0, 0, place.z } } ) };
                    for ( int step = 0; step < 60; ++step )
                    {
                        for ( PxController* walker : walkers )
                            walker->move( { 0, -0.05f, 0 } );
                        scene.simulate( cStep );
                    }
                    for ( PxController* walker : walkers )
                    {
                        EXPECT_NEAR( walker->getPosition().y, walker->getFootOffset(), 0.05f )
                            << kind << " on a " << name << " at " << place.x << ' ' << place.z;
                        walker->release();
                    }
                }
}

TEST( Playground, ACharacterWithAShieldKeepsToSlopesStairsAndLifts )
{
    struct Way
    {
        const char* name;
        float degrees;    ///< of the ground
        float stepHeight; ///< of stairs down, a metre long
        float liftSpeed;
    };

    constexpr Way cWays[] = { { "level" }, { "down", -20 }, { "up", 20 }, { "steeply down", -40 },
        { "stairs", 0, 0.3f }, { "sinking lift", 0, 0, -3 }, { "rising lift", 0, 0, 3 } };
    for ( const bool isMesh : { false, true } )
        for ( const Way& way : cWays )
        {
            SCOPED_TRACE( testing::Message() << way.name << ( isMesh ? " of triangles" : " of boxes" ) );
            PxScene scene;
            const auto addBlock = [&]( const PxVec3& center, const PxVec3& half, const PxQuat& turn )
            {
                return scene.createActor( { .kind = PxActorKind::eKINEMATIC,
                    .pose = { center, turn },
                    .shapes = { { isMesh ? MakeMeshBox( half ) : PxBoxGeometry{ half } } } } );
            };
            const PxQuat turn = Turn( { 0, 0, 1 }, way.degrees );
            PxRigidActor* ground = nullptr;
            for ( float step = 0; step < ( way.stepHeight > 0 ? 12 : 1 ); ++step )
                ground = addBlock( turn.rotate( { 0, -5, 0 } ) + PxVec3{ step, -step * way.stepHeight, 0 },
                    { way.stepHeight > 0 ? 0.5f : 40, 5, 10 }, turn );

            constexpr std::uint32_t cOwner = 7;
            PxController* walker = PxController::create( scene, { .geometry = PxCapsuleGeometry{ 0.4f, 0.5f },
                                                                    .position = { 0, 1, 0 },
                                                                    .contacts = { .owner = cOwner } } );
            PxRigidActor* shield = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
                .pose = { { 0.5f, 1, 0 } },
                .shapes = { { PxBoxGeometry{ { 0.1f, 0.5f, 0.4f } } } },
                .contacts = { .owner = cOwner } } );
            int framesInAir = 0;
            float fallSpeed = 0, groundHeight = 0;
            for ( int frame = 0; frame < 120; ++frame )
            {
                const bool hasStarted = frame > 10;
                if ( way.liftSpeed != 0 && hasStarted )
                    ground->setKinematicTarget(
                        { { 0, -5 + ( groundHeight += way.liftSpeed * cStep ), 0 } } );
                fallSpeed += 9.81f * cStep;
                const PxVec3 velocity{ hasStarted ? 5.f : 0.f, -fallSpeed, 0 };
                const bool stands =
                    walker->move( velocity * cStep ) & PxControllerCollisionFlag::eCOLLISION_DOWN;
                framesInAir += hasStarted && !stands;
                fallSpeed = stands ? 0 : fallSpeed;
                shield->setKinematicTarget( { walker->getPosition() + PxVec3{ 0.5f, 0, 0 } } );
                scene.simulate( cStep );
            }
            EXPECT_EQ( framesInAir, 0 );
            EXPECT_GT( walker->getPosition().x, std::cos( way.degrees / 57.3f ) * 8 );
            walker->release();
        }
}

TEST( Playground, APlatformThatIsPutElsewhereThrowsNothing )
{
    PxScene scene;
    AddStatic( scene, MakeMeshBox( { 50, 1, 50 } ), { { 0, -1, 0 } } );
    PxRigidActor* platform = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
        .pose = { { 0, 0.5f, 0 } },
        .shapes = { { PxBoxGeometry{ { 2, 0.5f, 2 } } } } } );
    std::vector<PxRigidActor*> crates;
    for ( const float x : { 0.f, 5.f } ) // on it, and in its way
        crates.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
            .pose = { { x, x > 0 ? 0.5f : 1.5f, 0 } },
            .shapes = { { PxBoxGeometry{ { 0.5f, 0.5f, 0.5f } } } } } ) );
    scene.simulate( cStep, 10 );
    platform->setKinematicTarget( { { 10, 0.5f, 0 } } );
    float fastest = 0;
    for ( int step = 0; step < 60; ++step )
    {
        scene.simulate( cStep );
        for ( const PxRigidActor* crate : crates )
            fastest = std::max( fastest, crate->getLinearVelocity().magnitude() );
    }
    EXPECT_LT( fastest, 5 );
    EXPECT_THAT( crates[0]->getGlobalPose().p, IsAt( { 0, 0.5f, 0 }, 0.3f ) );
    EXPECT_THAT( crates[1]->getGlobalPose().p, IsAt( { 5, 0.5f, 0 }, 0.05f ) );
}
