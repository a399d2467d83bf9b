#include "PhysicsTest.h"

#include <thread>

#include <engine/world/SavedGame.h>

#include <platform/physx/PxHeightField.h>
#include <vorl/blueprint/EntityTemplate.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/physics/CharacterControllerComponent.h>
#include <vorl/physics/physx/PhysxUtils.h>
#include <vorl/world/SkeletonComponent.h>

using namespace Vorl;
using testing::ElementsAre;
using testing::HasSubstr;
using Object = PhysicsObjectDesc;

namespace
{

struct PhysicsBodies : PhysicsTest
{
    std::size_t CountActors() { return world.GetScene().GetPxScene().getNbActors(); }

    Entity SpawnCharacter( const Math::Vector3& position )
    {
        const Entity ent = SpawnEntity( world, { .position = position } );
        world.AddComponent(
            ent, CharacterControllerComponent( { .radius = 0.4f, .height = 1, .feet_mode = true } ) );
        return ent;
    }

    PhysicsWorld world;
    const Entity ground = world.SpawnGround();
    const SharedPtr<PhysicsBoxShape> cube = MakeBox( { 1, 1, 1 } );
};

} // namespace

TEST_F( PhysicsBodies, ACrateSleepsWakesWhenMovedAndGoesWithItsComponent )
{
    const Entity crate = world.SpawnCrate( { 0, 2, 0 } );
    world.Run( 4 );
    EXPECT_THAT( world.GetLocal( crate ).position, IsAt( 0, 0.5, 0, 0.02 ) );
    EXPECT_THAT( world.sleepers, ElementsAre( crate ) );
    EXPECT_TRUE( world.GetComponent<PhysicsDynamicComponent>( crate ) &&
                 !world.GetComponent<PhysicsStaticComponent>( crate ) );
    EXPECT_TRUE( world.GetComponent<PhysicsStaticComponent>( ground ) );

    world.GetLocal( crate ) = { .position = { 5, 3, 0 }, .scale = { 1, 4, 1 } };
    world.GetLocal( ground ).position.y = -1;
    world.Run( 4 );
    Math::Vector3 center, half;
    world.GetComponent<PhysicsComponent>( crate )->GetFirstObject()->GetWorldBounds( center, half );
    EXPECT_THAT( center, IsAt( 5, 1, 0, 0.03 ) );
    EXPECT_THAT( half, IsAt( 0.505, 2.02, 0.505, 0.01 ) );
    EXPECT_THAT( world.sleepers, ElementsAre( crate, crate ) );

    world.RemoveComponents<PhysicsComponent>( crate );
    EXPECT_EQ( CountActors(), 1u );
    world.Update( 0 );
    EXPECT_FALSE( world.GetComponent<PhysicsDynamicComponent>( crate ) );
}

TEST_F( PhysicsBodies, MotionIsEvenWhateverTheFrameAndAtMostFourSteps )
{
    const Entity parent = SpawnEntity( world, { cUpright, { 3, 0, 0 }, { 2, 2, 2 } } );
    const Entity crate = world.Spawn( { .position = { 50, 0, 0 } }, { { .create_flags = Object::DYNAMIC,
                                                                        .Shapes = { cube },
                                                                        .initial_force = { 0, 0, 1000 },
                                                                        .linear_damping = 0 } } );
    world.AttachToParent( crate, parent );
    world.Run( 0.1f );
    const auto advance = [&]( float seconds )
    {
        const float before = world.GetWorldTransform( crate ).position.z;
        world.Update( seconds );
        return world.GetWorldTransform( crate ).position.z - before;
    };
    for ( const float seconds : { 0.003f, 0.005f, 0.011f, 0.04f, 0.f, 0.007f } )
        EXPECT_NEAR( advance( seconds ), seconds * 10, 1e-4f );
    EXPECT_NEAR( advance( 1000 ), 4 * 0.166f, 0.166f );

    ConfigVariableBase& step = *GetConfigVarRegistry()->Find( "physx_step_ms" );
    for ( const char* text : { "0", "-5", "1e30" } )
    {
        step.SetFromString( text );
        EXPECT_GT( advance( 0.2f ) + advance( 0.2f ), 0.01f ) << text;
    }
    step.ResetToDefault();
}

TEST_F( PhysicsBodies, ABodyThatIsNudgedEveryFrameStillFalls )
{
    const Entity nudged = world.SpawnCrate( { 0, 20, 0 } ), free = world.SpawnCrate( { -5, 20, 0 } );
    for ( int frame = 0; frame < 60; ++frame )
    {
        world.GetLocal( nudged ).position.x += 0.1f;
        world.Update( 1 / 60.f );
    }
    EXPECT_THAT( world.GetLocal( nudged ).position, IsAt( 6, world.GetLocal( free ).position.y, 0, 0.15 ) );
}

TEST_F( PhysicsBodies, ACrateRidesALiftWhateverTheFrame )
{
    const Entity lift = world.Spawn( { .position = { 0, 2, 0 } },
        { { .create_flags = Object::KINEMATIC, .Shapes = { MakeBox( { 6, 1, 6 } ) } } } );
    const Entity crate = world.SpawnCrate( { 0, 3, 0 } );
    for ( const float seconds : { 1 / 45.f, 1 / 144.f } )
    {
        const auto ride = [&]
        {
            for ( float time = 0; time < 1; time += seconds )
            {
                world.GetLocal( lift ).position += Math::Vector3( 0, 2, 1 ) * seconds;
                world.Update( seconds );
            }
            return world.GetLocal( crate ).position - world.GetLocal( lift ).position;
        };
        const Math::Vector3 seat = ride();
        EXPECT_THAT( ride(), IsAt( seat.x, seat.y, seat.z, 0.02 ) ) << seconds;
    }
    world.Run( 4 );
    EXPECT_NEAR( world.GetLocal( crate ).position.y, world.GetLocal( lift ).position.y + 1, 0.02f );
    EXPECT_THAT( world.sleepers, ElementsAre( crate ) );
}

TEST_F( PhysicsBodies, ACrateKeepsItsPlaceOnTheTrainThatItHangsUnder )
{
    const Entity train = world.Spawn( { .position = { 0, 2, 0 } },
        { { .create_flags = Object::KINEMATIC, .Shapes = { MakeBox( { 20, 1, 6 } ) } } } );
    const Entity crate = world.SpawnCrate( { 0, 3, 0 } );
    world.AttachToParent( crate, train );
    world.GetLocal( crate ).position = { 0, 1, 0 };
    const auto ride = [&]( float speed )
    {
        for ( int frame = 0; frame < 120; ++frame )
        {
            world.GetLocal( train ).position.x += speed / 60;
            world.Update( 1 / 60.f );
        }
    };
    ride( 3 );
    EXPECT_THAT( world.GetLocal( crate ).position, IsAt( 0, 1, 0, 0.05 ) );

    world.Detach( crate );
    world.GetLocal( crate ).position = { 6, 3, 0 };
    ride( 3 );
    EXPECT_GT( world.GetLocal( crate ).position.x, 10 ) << "friction takes it along";
}

TEST_F( PhysicsBodies, ACrateKeepsItsPlaceOnAFloorThatMovesWithIt )
{
    const Entity train = SpawnEntity( world, { .position = { 0, 2, 0 } } );
    const Entity floor =
        world.Spawn( {}, { { .create_flags = Object::KINEMATIC, .Shapes = { MakeBox( { 20, 1, 6 } ) } } } );
    const Entity crate = world.SpawnCrate( { 0, 1, 0 } );
    world.AttachToParent( floor, train );
    world.AttachToParent( crate, train );
    const auto moveOn = [&]( Entity ent )
    {
        for ( int frame = 0; frame < 120; ++frame )
        {
            world.GetLocal( ent ).position.x += 0.05f;
            world.Update( 1 / 60.f );
        }
    };
    moveOn( train );
    EXPECT_THAT( world.GetLocal( crate ).position, IsAt( 0, 1, 0, 0.05 ) );
    moveOn( floor );
    EXPECT_GT( world.GetLocal( crate ).position.x, 4 ) << "friction takes it along";
}

TEST_F( PhysicsBodies, ACrateRidesAPlatformThatRestsInEverySecondFrame )
{
    const Entity yard = SpawnEntity( world, {} );
    for ( const Math::Vector3& speed : { Math::Vector3( 2, 0, 0 ), Math::Vector3( 0, 3, 0 ) } )
    {
        const Entity platform = world.Spawn( { .position = { 0, 2, 0 } },
            { { .create_flags = Object::KINEMATIC, .Shapes = { MakeBox( { 6, 1, 6 } ) } } } );
        const Entity crate = world.SpawnCrate( { 0, 3, 0 } );
        world.AttachToParent( platform, yard );
        world.AttachToParent( crate, yard );
        for ( int frame = 0; frame < 480; ++frame )
        {
            if ( frame % 2 == 0 )
                world.GetLocal( platform ).position += speed / 60.f;
            world.Update( 1 / 120.f );
        }
        const Math::Vector3 seat = world.GetLocal( crate ).position - world.GetLocal( platform ).position;
        EXPECT_GT( seat.x, -0.7f ) << "friction takes it along";
        EXPECT_NEAR( seat.y, 1, 0.1f );
        world.RemoveEntity( platform );
        world.RemoveEntity( crate );
    }
}

TEST_F( PhysicsBodies, WhatHangsUnderACrateDoesNotPushIt )
{
    const Entity crate = world.SpawnCrate( { 0, 3, 0 } );
    const Entity lid = world.Spawn(
        { .position = { 9, 0, 0 } }, { { .create_flags = Object::KINEMATIC, .Shapes = { cube } } } );
    world.Run( 0.1f );
    world.AttachToParent( lid, crate );
    world.GetLocal( lid ).position = { 0.6f, 0, 0 };
    world.Run( 1.5f );
    EXPECT_THAT( world.GetLocal( crate ).position, IsAt( 0, 0.5, 0, 0.05 ) );

    world.Detach( lid );
    world.GetLocal( lid ) = { .position = { 0.6f, 0.5f, 0 } };
    world.Run( 1 );
    EXPECT_LT( world.GetLocal( crate ).position.x, -0.3f );
}

TEST_F( PhysicsBodies, ADynamicChildFallsAsItsParentDoes )
{
    // The child comes first wherever systems go through all.
    const Entity child = world.SpawnCrate( { 3, 0, 0 } );
    world.Update( 0 );
    const Entity parent = world.SpawnCrate( { 0, 20, 0 } ), free = world.SpawnCrate( { -5, 20, 0 } );
    world.AddComponent( parent, PhysicsStaticComponent() ); // kept apart from the child
    world.AttachToParent( child, parent );
    world.Run( 1 );
    EXPECT_NEAR( world.GetWorldTransform( child ).position.y, world.GetLocal( free ).position.y, 0.01f );
    EXPECT_NEAR( world.GetLocal( parent ).position.y, world.GetLocal( free ).position.y, 0.01f );
}

TEST_F( PhysicsBodies, ACharacterIsNotHeldUpByTheShieldInItsHand )
{
    const Entity character = SpawnCharacter( { 0, 0, 0 } );
    const Entity shield = world.Spawn( { .position = { 0.8f, 1, 0 } },
        { { .create_flags = Object::KINEMATIC, .Shapes = { MakeBox( { 0.1f, 1, 0.8f } ) } } } );
    world.AttachToParent( shield, character );
    const Entity crate = world.SpawnCrate( { 4, 0.5f, 0 } );
    world.GetComponent<CharacterControllerComponent>( character )->velocity = { 3, 0, 0 };
    world.Run( 2 );
    EXPECT_NEAR( world.GetLocal( character ).position.x, 6, 0.5f );
    EXPECT_GT( world.GetLocal( crate ).position.x, 5 ) << "the shield pushes";
}

TEST_F( PhysicsBodies, ABodyTakesTheNewShapeOfItsMeshFile )
{
    const auto cookHeights = []( float height )
    {
        const std::vector<char> cooked = physx::cookHeightField( 2, 2, std::vector( 4, height ) );
        return "H" + std::string( cooked.begin(), cooked.end() );
    };
    Write( "ramp.nxs", cookHeights( 1 ) );
    auto field = MakeShared<PhysicsHeightFieldShape>();
    field->mesh = "ramp.nxs";
    field->scale = { 10, 1, 10 };
    world.Spawn( { .position = { 20, 0, 0 } }, { { .Shapes = { field } } } );
    world.Update( 0 );
    const auto getHeight = [&] { return world.Cast( { 25, 9, 5 }, cDown ).position.y; };
    EXPECT_NEAR( getHeight(), 1, 1e-3f );
    Write( "ramp.nxs", cookHeights( 3 ) );
    for ( int wait = 0; wait < 5000 && getHeight() < 2; ++wait )
    {
        std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
        world.Update( 0 );
    }
    EXPECT_NEAR( getHeight(), 3, 1e-3f );
}

TEST_F( PhysicsBodies, StrongDampingSlowsButDoesNotFreeze )
{
    const Entity crate = world.Spawn( { .position = { 0, 20, 0 } }, { { .create_flags = Object::DYNAMIC,
                                                                        .Shapes = { cube },
                                                                        .linear_velocity = { 0, 0, 100 },
                                                                        .linear_damping = 20 } } );
    world.Run( 1 );
    EXPECT_NEAR( world.GetLocal( crate ).position.z, 100 / 20.f, 1 );
}

TEST_F( PhysicsBodies, WhatIsVastOrFarAwayHarmsNobody )
{
    world.Spawn( { .position = { 0, -1e15f, 0 } }, { { .Shapes = { MakeBox( Math::Vector3( 1e15f ) ) } } } );
    for ( const float far : { 1e30f, 2e30f, 3e30f } )
        world.Spawn( { .position = Math::Vector3( far ) }, { { .Shapes = { cube } } } );
    for ( float x = 2; x < 42; ++x )
        world.Spawn( { .position = { x, 0, 0 } }, { { .Shapes = { cube } } } );
    const Entity crate = world.SpawnCrate( { 0, 2, 0 } );
    world.Run( 1 );
    EXPECT_THAT( world.GetLocal( crate ).position, IsAt( 0, 0.5, 0, 0.02 ) );
    EXPECT_EQ( world.Cast( { 0, 9, 0 }, cDown ).GetEntity(), crate );
}

TEST_F( PhysicsBodies, ACharacterKeepsTheGroundInSlowMotion )
{
    const Entity ent = SpawnCharacter( { 0, 0.2f, 0 } );
    world.Run( 1 );
    for ( int frame = 0; frame < 20; ++frame )
    {
        world.Update( 0.0003f );
        ASSERT_TRUE( world.GetComponent<CharacterControllerComponent>( ent )->IsOnGround() ) << frame;
    }
}

TEST_F( PhysicsBodies, ACharacterOfAnotherSizeStandsWhereItStood )
{
    world.Spawn( { .position = { 0, 3 - 0.025f, 0 } }, { { .Shapes = { MakeBox( { 4, 0.05f, 40 } ) } } } );
    constexpr float cCrouched = 0.2f, cUp = 1;
    for ( const bool isAtFeet : { false, true } )
    {
        CharacterControllerDesc desc{
            .radius = 0.4f, .height = cUp, .contact_offset = 0.1f, .feet_mode = isAtFeet };
        const Entity ent = SpawnEntity( world, { .position = { 0, 4.1f, isAtFeet ? 5.f : 0.f } } );
        world.AddComponent( ent, CharacterControllerComponent( desc ) );
        const auto getFeet = [&]
        {
            world.Run( 0.5f );
            const auto* controller = world.GetComponent<CharacterControllerComponent>( ent )->GetController();
            return controller->getPosition().y - controller->getFootOffset();
        };
        EXPECT_NEAR( getFeet(), 3, 0.01f );
        for ( const float height : { cCrouched, cUp } )
        {
            desc.height = height;
            world.GetComponent<CharacterControllerComponent>( ent )->Unpack( desc );
            EXPECT_NEAR( getFeet(), 3, 0.01f ) << height;
        }
        for ( const float scale : { 1.15f, 0.7f, 1.f } )
        {
            world.GetLocal( ent ).scale = { scale, scale, scale };
            EXPECT_NEAR( getFeet(), 3, 0.01f ) << scale;
        }
        EXPECT_NEAR( world.GetLocal( ent ).position.y, isAtFeet ? 3 : 4, 0.01f );
    }
}

TEST_F( PhysicsBodies, GroupsAndMaterialsDecideOnContacts )
{
    const auto drop = [&]( float x, std::uint8_t group, IdString material = {} ) {
        return world.Spawn( { .position = { x, 3, 0 } }, { { group, Object::DYNAMIC, material, { cube } } } );
    };
    world.Spawn(
        { .position = { 0, 0.5f, 0 } }, { { .group_id = 4, .Shapes = { MakeBox( { 20, 1, 20 } ) } } } );
    const Entity debris = drop( 0, 2 ), ghost = drop( 2, 3 ), plain = drop( 4, cNoPhysicsGroup );
    const Entity rubber = drop( 6, 4, "rubber" );
    float bounce = 0;
    for ( int frame = 0; frame < 150; ++frame )
    {
        world.Update( 1 / 60.f );
        bounce = std::max( bounce, world.GetActor( rubber ).getLinearVelocity().y );
    }
    EXPECT_GT( bounce, 1.5f );
    EXPECT_NEAR( world.GetLocal( debris ).position.y, 0.5f, 0.02f );
    EXPECT_NEAR( world.GetLocal( ghost ).position.y, 1.5f, 0.02f );
    EXPECT_NEAR( world.GetLocal( plain ).position.y, 1.5f, 0.02f );
}

TEST_F( PhysicsBodies, WhatCannotBeDynamicIsReportedOnce )
{
    const Entity ent = world.Spawn(
        {}, { { .create_flags = Object::DYNAMIC, .Shapes = { cube }, .mass = 0 },
                { .create_flags = Object::DYNAMIC, .Shapes = { MakeShared<PhysicsPlaneShape>() } } } );
    world.Run( 0.1f );
    EXPECT_THAT(
        reports.TakeAssertions(), ElementsAre( HasSubstr( "mass" ), HasSubstr( "made kinematic" ) ) );
    EXPECT_TRUE( world.GetComponent<PhysicsKinematicComponent>( ent ) );
}

TEST_F( PhysicsBodies, CopiesGetBodiesOfTheirOwn )
{
    const Entity first = world.SpawnCrate( { 0, 50, 0 } ), character = SpawnCharacter( { 9, 0, 0 } );
    world.Run( 1 );
    EntityTemplate packed;
    PackEntity( world, first, packed );
    const Entity second = SpawnFromTemplate( world, packed, { .position = { 3, 50, 0 } } );
    const Entity third = SpawnEntity( world, { .position = { 6, 50, 0 } } );
    world.AddComponent( third, *world.GetComponent<PhysicsComponent>( first ) );
    {
        Ecs copy( world.GetStore() );
        EXPECT_FALSE( copy.GetComponent<PhysicsComponent>( first )->GetFirstObject() );
        EXPECT_FALSE( copy.GetComponent<CharacterControllerComponent>( character )->GetController() );
    }
    const float speed = world.GetActor( first ).getLinearVelocity().y;
    world.RemoveEntity( first );
    world.Update( 0 );
    EXPECT_EQ( CountActors(), 4u );
    EXPECT_EQ( world.GetActor( second ).getLinearVelocity().y, speed );
    EXPECT_EQ( world.GetActor( third ).getLinearVelocity().y, speed );
}

TEST_F( PhysicsBodies, ALoadedWorldGoesOnAsTheSavedOne )
{
    const Entity sleeper = world.SpawnCrate( { 9, 0.5f, 0 } );
    world.Run( 3 );
    const Entity pair =
        world.Spawn( { .position = { 0, 50, 0 } }, { { .create_flags = Object::DYNAMIC,
                                                         .Shapes = { cube },
                                                         .initial_force = { 100, 0, 0 },
                                                         .angular_velocity = { 1, 2, 3 } },
                                                       { .create_flags = Object::DYNAMIC,
                                                           .Shapes = { MakeBox( { 1, 1, 1 }, { 0, 0, 3 } ) },
                                                           .linear_velocity = { 0, 5, 0 } } } );
    const Entity character = SpawnCharacter( { -9, 50, 0 } );
    world.GetComponent<CharacterControllerComponent>( character )->velocity = { 0, 0, 2 };
    world.Run( 0.5f, 0.01f );
    SavedGame games[] = { { true }, { false } };
    for ( SavedGame& game : games )
        ASSERT_TRUE( game.Save( world ) );

    const auto goOn = [&]
    {
        world.Run( 0.5f, 0.01f );
        EXPECT_THAT( world.sleepers, ElementsAre( sleeper ) );
        EXPECT_TRUE( world.GetActor( sleeper ).isSleeping() );
        EXPECT_EQ( CountActors(), 5u );
        return std::array{ world.GetLocal( pair ).position,
            FromPx( world.GetActor( pair, 1 ).getGlobalPose().p ), world.GetLocal( character ).position };
    };
    const auto expected = goOn();
    for ( SavedGame& game : games )
    {
        ASSERT_TRUE( game.Load( world ) );
        const auto found = goOn();
        for ( int i = 0; i < 3; ++i )
            EXPECT_THAT( found[i], IsAt( expected[i].x, expected[i].y, expected[i].z, 2e-3 ) ) << i;
    }
}

TEST_F( PhysicsBodies, BonesCarryObjectsAndCapsules )
{
    const Vector<Math::Transform> pose{ {}, { .position = { 0, 2, 0 } }, { .position = { 2, 2, 0 } },
        { .position = { 4, 2, 0 } }, { .position = { 6, 2, 0 } } };
    const BoneTable bones( { { "body_leg", {} }, { "body_arm", "body_leg" }, { "body_hand", "body_arm" },
        { "sword", "body_hand" }, { "tip", "sword" } } );
    const Entity troll =
        world.Spawn( { .position = { 0, 0, 5 } }, { { .Shapes = { cube }, .associated_bone = "tip" } } );
    world.AddComponent( troll, SkeletonComponent( MakeShared<Skeleton>( bones, pose, pose ) ) );
    world.AddComponent( troll, AnimatedCollisionDesc{ "body_", { "body_hand" }, 4 } );
    const auto topAt = [&]( float x ) { return world.Cast( { x, 9, 5 }, cDown ).position.y; };
    world.Update( 0 );
    EXPECT_EQ( world.Cast( { 1, 9, 5 }, cDown, MakeQueryFilter( 1 << 4 ) ).GetEntity(), troll );
    for ( const auto& [x, top] : { std::pair{ 1.f, 2.25f }, { 3, 0 }, { 5, 0 }, { 6, 2.5f } } )
        EXPECT_NEAR( topAt( x ), top, 1e-3f ) << x;

    auto& moved = world.GetComponent<SkeletonComponent>( troll )->GetPose( SkeletonComponent::POSE_MODEL );
    moved[2].position = { 0, 4, 0 };
    moved[4].position.y = 5;
    world.Update( 0 );
    for ( const auto& [x, top] : { std::pair{ 0.f, 4.f }, { 1, 0 }, { 6, 5.5f } } )
        EXPECT_NEAR( topAt( x ), top, 1e-3f ) << x;
    world.RemoveEntity( troll );
    EXPECT_EQ( CountActors(), 1u );
}

TEST_F( PhysicsBodies, ACharacterPushesWhatItHearsOfAndPassesWhatItsMaskLacks )
{
    const Entity ent = SpawnCharacter( { 0, 1, 0 } );
    const Entity crate = world.SpawnCrate( { 2, 0.5f, 0 } );
    auto& character = *world.GetComponent<CharacterControllerComponent>( ent );
    EXPECT_EQ( character.GetFilterData(), ( physx::PxFilterData{ 255, 0xFFFFFFFF, 0xFFFFFFFF, 0 } ) );
    world.Run( 1 );
    EXPECT_TRUE( character.IsOnGround() );
    EXPECT_EQ( world.Cast( { 0, 9, 0 }, cDown ).GetEntity(), ent );

    character.velocity = { 2, 0, 0 };
    character.onHit = [&]( const CharacterControllerHit& hit )
    {
        if ( hit.GetEntity() == crate && hit.character == ent )
            hit.actor->addImpulse( ToPx( hit.direction * 50 ) );
    };
    world.Run( 3 );
    EXPECT_GT( world.GetLocal( crate ).position.x, 4 );
    EXPECT_NEAR( world.GetLocal( ent ).position.y, 0, 0.01f );

    character.velocity = {};
    world.GetLocal( ent ).position = { -20, 0, 0 };
    world.Run( 0.2f );
    EXPECT_THAT( world.GetLocal( ent ).position, IsAt( -20, 0, 0, 0.01 ) );
    character.SetCollideMask( 0b10 );
    world.Run( 1 );
    EXPECT_LT( world.GetLocal( ent ).position.y, -4 );
}

TEST_F( PhysicsBodies, ACrowdThatMeetsDoesNotWalkIntoItself )
{
    std::vector<Entity> crowd;
    for ( int i = 0; i < 64; ++i )
    {
        const Math::Vector3 place{ 2 * float( i % 8 ) - 7, 0, 2 * float( i / 8 ) - 7 };
        crowd.push_back( SpawnCharacter( place ) );
        world.GetComponent<CharacterControllerComponent>( crowd.back() )->velocity = place * -1.f;
    }
    for ( int frame = 0; frame < 90; ++frame )
    {
        world.Update( 1 / 60.f );
        for ( const Entity a : crowd )
        {
            const auto isInside = [&]( Entity b ) {
                return a != b &&
                       ( world.GetLocal( a ).position - world.GetLocal( b ).position ).Length() < 0.8f;
            };
            ASSERT_TRUE( std::ranges::none_of( crowd, isInside ) ) << frame;
        }
    }
}
