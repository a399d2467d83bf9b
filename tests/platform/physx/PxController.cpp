#include "Geometries.h"

#include <platform/physx/PxController.h>

using namespace physx;

namespace
{

using Flag = PxControllerCollisionFlag;

/// A capsule or a box, 0.5 from its centre to what it touches and 1 to the ground, among boxes or meshes.
class Controller : public testing::TestWithParam<std::tuple<bool, bool>>
{
protected:
    Controller()
    {
        AddBlock( { 0, -1, 0 }, { 50, 1, 50 } );
        const PxGeometryHolder capsule = PxCapsuleGeometry{ 0.4f, 0.5f },
                               box = PxBoxGeometry{ { 0.4f, 0.9f, 0.4f } };
        walker = PxController::create(
            scene, { .geometry = std::get<0>( GetParam() ) ? capsule : box, .position = { 0, 1, 0 } } );
    }

    ~Controller() override { walker->release(); }

    PxRigidActor* AddBlock( const PxVec3& center, const PxVec3& half, const PxQuat& turn = {} )
    {
        return AddStatic( scene, std::get<1>( GetParam() ) ? MakeMeshBox( half ) : PxBoxGeometry{ half },
            { center, turn } );
    }

    PxRigidActor* AddRamp( float degrees )
    {
        const PxQuat turn = Turn( { 0, 0, 1 }, degrees );
        return AddBlock( PxVec3{ 2, 0, 0 } + turn.rotate( { 0, -1, 0 } ), { 20, 1, 20 }, turn );
    }

    /// Answers where its feet are then.
    PxVec3 Walk( const PxVec3& way, int moves = 100 )
    {
        for ( int i = 0; i < moves; ++i )
            flags = walker->move( way / float( moves ) + PxVec3{ 0, -0.02f, 0 } );
        return walker->getPosition() - PxVec3{ 0, walker->getFootOffset(), 0 };
    }

    PxScene scene;
    PxController* walker;
    PxControllerCollisionFlags flags = 0;
};

} // namespace

INSTANTIATE_TEST_SUITE_P(, Controller, testing::Combine( testing::Bool(), testing::Bool() ) );

TEST_P( Controller, SlidesAlongAWallIntoACorner )
{
    const PxRigidActor* wall = AddBlock( { 3, 2, 0 }, { 1, 2, 20 } );
    AddBlock( { 0, 2, 9 }, { 20, 2, 1 } );
    scene.createActor( { .shapes = { { PxBoxGeometry{ { 3, 3, 3 } }, {}, {}, true } } } );
    EXPECT_THAT( Walk( { 5, 0, 5 } ), IsAt( { 1.5f, 0, 5 }, 0.01f ) );
    EXPECT_EQ( flags, Flag::eCOLLISION_SIDES | Flag::eCOLLISION_DOWN );
    EXPECT_THAT( walker->getHits(), testing::Contains( testing::Field( &PxQueryHit::actor, wall ) ) );
    EXPECT_THAT( Walk( { 500, 0, 500 }, 3 ), IsAt( { 1.5f, 0, 7.5f }, 0.01f ) );
}

TEST_P( Controller, ClimbsStepsButNothingHigher )
{
    for ( float step = 0; step < 4; ++step )
        AddBlock( { 12 + 0.4f * step, 0, 0 }, { 10, 0.45f * ( step + 1 ), 5 } );
    AddBlock( { 8, 0, 0 }, { 1, 1.8f + 0.55f, 5 } );
    for ( int moves : { 1500, 100, 20 } )
    {
        walker->setPosition( { 0, 1, 0 } );
        EXPECT_THAT( Walk( { 12, 0, 0 }, moves ), IsAt( { 6.5f, 1.8f, 0 }, 0.01f ) ) << moves;
    }
}

TEST_P( Controller, GetsUpStairsAndJumpsWhilePressedAgainstAWall )
{
    constexpr float cRun = 0.4f, cRise = 0.2f;
    for ( float step = 0; step < 10; ++step )
        AddBlock( { 12 + cRun * step, 0, 0 }, { 10, cRise * ( step + 1 ), 5 } );
    const PxQuat upwards = Turn( { 0, 0, 1 }, 26.565f );
    const std::tuple<const char*, PxVec3, PxQuat> walls[] = {
        { "parapet", PxVec3{ 2, 0.9f + cRise / 2, 1 } - upwards.rotate( { 0, 5, 0 } ), upwards },
        { "wall", { 2, 0, 1 }, upwards }, { "leaning wall", { 2, 0, 1.5f }, Turn( { 1, 0, 0 }, -10 ) } };
    for ( const auto& [name, center, turn] : walls )
    {
        SCOPED_TRACE( name );
        PxRigidActor* wall = AddBlock( center, { 20, 5, 0.1f }, turn );
        for ( const float aside : { 1.f, 4.f } )
        {
            walker->setPosition( { 0, 1, 0 } );
            EXPECT_NEAR( Walk( { 8, 0, aside }, 200 ).y, 2, 0.01f ) << aside;
            const float floor = walker->getPosition().y;
            EXPECT_EQ( walker->move( { 0, 0.1f, 0 } ) & Flag::eCOLLISION_UP, 0 );
            EXPECT_GT( walker->getPosition().y, floor + 0.09f );
        }
        wall->release();
    }
}

TEST_P( Controller, ComesToRestInEveryCornerAndIsThrownByNoLeaningWall )
{
    constexpr float cStep = 0.04f;
    AddBlock( { 0, 2, 3 }, { 20, 5, 1 } );
    for ( const float corner : { -50, 0, 40 } )
        for ( const float lean : { 0, 10 } )
        {
            const PxQuat turn = Turn( { 0, 1, 0 }, corner ) * Turn( { 0, 0, 1 }, lean );
            PxRigidActor* wall =
                AddBlock( PxVec3{ 2.5f, 0, 0 } + turn.rotate( { 0.2f, 0, 0 } ), { 0.2f, 5, 20 }, turn );
            for ( const float share : { 0.2f, 0.8f } )
            {
                const PxVec3 into = Turn( { 0, 1, 0 }, corner ).rotate( { 1, 0, 0 } );
                const PxVec3 way = ( PxVec3{ 0, 0, share } + into * ( 1 - share ) ).getNormalized() * cStep;
                walker->setPosition( { 0, 1, 0 } );
                float farthest = 0, last = 0;
                for ( int i = 0; i < 750; ++i )
                {
                    const PxVec3 before = walker->getPosition();
                    walker->move( way - PxVec3{ 0, 0.01f, 0 } );
                    last = ( walker->getPosition() - before ).magnitude();
                    farthest = std::max( farthest, last );
                }
                EXPECT_LT( farthest, cStep * 1.1f ) << corner << ' ' << lean << ' ' << share;
                EXPECT_LT( last, 1e-4f ) << corner << ' ' << lean << ' ' << share;
            }
            wall->release();
        }
}

TEST_P( Controller, StopsAtTheSlopeLimitAndSlidesDownBeyondIt )
{
    PxRigidActor* gentle = AddRamp( 40 );
    const PxVec3 reached = Walk( { 10, 0, 0 } );
    EXPECT_GT( reached.y, 3 );
    EXPECT_THAT( Walk( {} ), IsAt( reached, 0.03f ) );
    gentle->release();

    AddRamp( 50 );
    walker->setPosition( { 0, 1, 0 } );
    EXPECT_LT( Walk( { 10, 0, 0 } ).y, 0.01f );
    walker->setPosition( { 2.5f, 2.5f, 0 } );
    EXPECT_LT( Walk( {}, 300 ).y, 0.01f );
}

TEST_P( Controller, StepsOverTheSillOfALowDoor )
{
    for ( const float sill : { 0.1f, 0.15f, 0.2f, 0.3f } )
    {
        PxRigidActor* const frame[] = { AddBlock( { 3, sill - 1, 0 }, { 0.2f, 1, 5 } ),
            AddBlock( { 3, sill + 2.1f + 1, 0 }, { 0.2f, 1, 5 } ) };
        for ( const int moves : { 100, 400 } )
        {
            walker->setPosition( { 0, 1, 0 } );
            EXPECT_THAT( Walk( { 8, 0, 0 }, moves ), IsAt( { 8, 0, 0 }, 0.3f ) ) << sill << ' ' << moves;
        }
        for ( PxRigidActor* part : frame )
            part->release();
    }
}

TEST_P( Controller, PassesLowDoorsAndLeavesWhatItIsPutInto )
{
    AddBlock( { 3, 3.05f, 0 }, { 1, 1, 5 } );
    walker->setPosition( { 0, 0.7f, 0 } );
    EXPECT_THAT( Walk( { 3, 0, 0 } ), IsAt( { 3, 0, 0 }, 0.01f ) );
    EXPECT_EQ( walker->move( { 0, 1, 0 } ), Flag::eCOLLISION_UP );

    PxHitBuffer hits;
    scene.raycast( { -5, 1, 0 }, { 1, 0, 0 }, 20, hits );
    EXPECT_EQ( hits.block.actor, walker->getActor() );
    EXPECT_NEAR( hits.block.position.x, 3 - 0.4f * 0.8f, 0.01f );
}

TEST_P( Controller, StaysBelowWhereItStandsUpAndWalksOutAtFullHeight )
{
    constexpr float cRail = 6;
    AddBlock( { 0, 2, 0.7f }, { 20, 2, 0.2f } );
    AddBlock( { cRail, 1.5f, 0 }, { 0.1f, 0.1f, 5 } );
    for ( const float thickness : { 1e-4f, 0.02f, 0.4f } )
        for ( float height = 0.85f; height < 2; height += 0.15f )
            for ( const float center : { 1.f, 0.4f } ) // its feet stay where they were, or its centre does
            {
                SCOPED_TRACE( testing::Message() << height << ' ' << thickness << ' ' << center );
                PxRigidActor* roof = AddBlock( { 0, height + thickness / 2, 0 }, { 2, thickness / 2, 2 } );
                walker->setPosition( { 0, center, 0 }, 0 );
                EXPECT_THAT( Walk( {} ), IsAt( {}, 0.01f ) );
                for ( int i = 0; i < 20; ++i )
                    walker->move( { 0, 0.1f, 0 } );
                EXPECT_THAT( Walk( { 9, 0, 1 }, 200 ), IsAt( { cRail - 0.6f, 0, 0 }, 0.02f ) );
                roof->release();
            }
}

TEST_P( Controller, StaysOnThinFloorsWhereItIsMadeAnew )
{
    constexpr float cTop = 3, cRisen = 0.12f;
    for ( const float thickness : { 0.02f, 0.05f, 0.1f } )
        for ( const auto kind : { PxActorKind::eSTATIC, PxActorKind::eKINEMATIC } )
        {
            const PxVec3 half{ 2, thickness / 2, 2 };
            PxRigidActor* floor = scene.createActor( { .kind = kind,
                .pose = { { 0, cTop - half.y, 0 } },
                .shapes = { { std::get<1>( GetParam() ) ? MakeMeshBox( half ) : PxBoxGeometry{ half } } } } );
            walker->setPosition( { 0, cTop + 1 - cRisen, 0 }, 0 );
            EXPECT_THAT( Walk( {} ), IsAt( { 0, cTop, 0 }, 0.01f ) )
                << thickness
                << ( kind == PxActorKind::eSTATIC ? " of a bridge" : " of a lift that has risen" );
            floor->release();
        }
}

TEST_P( Controller, RidesAStaticLiftBelowItsTableWhereItStandsUp )
{
    const auto addPart = [&]( float height, float half ) {
        return AddBlock( { 0, height, 0 }, { 2, half, 2 } );
    };
    for ( const float speed : { 5e-4f, 0.01f, 0.05f } )
        for ( const float table : { 0.7f, 1.3f } )
        {
            PxRigidActor* const parts[] = { addPart( -0.05f, 0.05f ), addPart( table + 0.02f, 0.02f ) };
            walker->setPosition( { 0, 1, 0 }, 0 );
            Walk( {}, 1 );
            for ( int i = 0; i < 100; ++i )
            {
                for ( PxRigidActor* part : parts )
                    part->setGlobalPose( { part->getGlobalPose().p + PxVec3{ 0, speed, 0 } } );
                Walk( {}, 1 );
            }
            EXPECT_THAT( Walk( {}, 1 ), IsAt( { 0, 100 * speed, 0 }, 0.01f ) ) << speed << ' ' << table;
            for ( PxRigidActor* part : parts )
                part->release();
        }
}

TEST_P( Controller, WavesThatAppearAtOnePointStandOnTheGround )
{
    std::vector<PxController*> wave;
    for ( int i = 0; i < 20; ++i )
        wave.push_back( PxController::create( scene,
            { .geometry = std::get<0>( GetParam() ) ? PxGeometryHolder( PxCapsuleGeometry{ 0.4f, 0.5f } )
                                                    : PxBoxGeometry{ { 0.4f, 0.9f, 0.4f } },
                .position = { 9, 0, 0.2f } } ) );
    for ( int i = 0; i < 10; ++i )
        for ( PxController* member : wave )
            member->move( { 0, -0.05f, 0 } );
    for ( PxController* member : wave )
    {
        EXPECT_GT( member->getPosition().y, 0.99f );
        member->release();
    }
}
