#include "PhysicsTest.h"

#include <engine/world/SavedGame.h>

#include <vorl/blueprint/Spawning.h>
#include <vorl/physics/CharacterControllerComponent.h>

using namespace Vorl;

namespace
{

struct PhysicsSaving : PhysicsTest
{
    /// Shorter than a step, so that some frames have none.
    static constexpr float cFrame = 0.0125f;

    Entity SpawnCharacter( const Math::Vector3& position )
    {
        const Entity ent = SpawnEntity( world, { .position = position } );
        world.AddComponent(
            ent, CharacterControllerComponent(
                     { .radius = 0.4f, .height = 1, .scale_coeff = 1.5f, .feet_mode = true } ) );
        return ent;
    }

    /// To the last digit.
    void ExpectLoadedToGoOnAlike( const Vector<Entity>& crates, int frames, bool isText = false )
    {
        SavedGame game{ isText };
        PhysicsWorld loaded;
        ASSERT_TRUE( game.Save( world ) && game.Load( loaded ) );
        for ( int frame = 0; frame < frames; ++frame )
        {
            world.Update( cFrame );
            loaded.Update( cFrame );
            for ( const Entity crate : crates )
            {
                const auto &first = world.GetActor( crate ), &second = loaded.GetActor( crate );
                ASSERT_TRUE( first.getInterpolatedPose( 0.5f ) == second.getInterpolatedPose( 0.5f ) &&
                             first.isSleeping() == second.isSleeping() )
                    << "entity " << crate.GetId() << " in frame " << frame;
            }
        }
    }

    PhysicsWorld world;
    const Entity ground = world.SpawnGround();
};

} // namespace

TEST_F( PhysicsSaving, AHeapGoesOnAlikeWhileItFallsSleepsAndIsWalkedInto )
{
    Vector<Entity> crates;
    for ( int i = 0; i < 12; ++i )
    {
        crates.push_back(
            world.SpawnCrate( { 0.7f * float( i % 3 ), 1 + 1.2f * float( i ), 0.3f * float( i % 2 ) } ) );
        world.Update( cFrame );
    }
    crates.push_back( world.Spawn( { .position = { 0, 17, 0 } },
        { { .create_flags = PhysicsObjectDesc::DYNAMIC,
            .Shapes = { MakeBox( { 2, 0.5f, 1 } ), MakeBox( { 0.5f, 2, 1 }, { 1, 1, 0 } ) } } } ) );
    const Entity character = SpawnCharacter( { -12, 0, 0 } );

    for ( int moment = 0; moment < 40; ++moment )
    {
        SCOPED_TRACE( moment );
        if ( moment == 25 )
        {
            ASSERT_TRUE( world.GetActor( crates[0] ).isSleeping() );
            world.GetComponent<CharacterControllerComponent>( character )->velocity = { 4, 0, 0 };
        }
        ExpectLoadedToGoOnAlike( crates, 37, moment % 2 );
    }
    EXPECT_GT( world.sleepers.size() + !world.GetActor( crates[0] ).isSleeping(), crates.size() )
        << "it woke";
}

TEST_F( PhysicsSaving, ASleeperIsNotWokenByTheLoadingOfACharacterBesideIt )
{
    const Entity crate = world.SpawnCrate( { 0, 0.5f, 0 } );
    SpawnCharacter( { 1.05f, 0, 1.05f } );
    world.Run( 3 );
    ASSERT_TRUE( world.GetActor( crate ).isSleeping() );
    ExpectLoadedToGoOnAlike( { crate }, 5 );
}

TEST_F( PhysicsSaving, ACrateGoesOnAlikeOnALiftThatRestsInSomeFrames )
{
    const Entity yard = SpawnEntity( world, {} );
    const Entity lift = world.Spawn( { .position = { 0, 2, 0 } },
        { { .create_flags = PhysicsObjectDesc::KINEMATIC, .Shapes = { MakeBox( { 6, 1, 6 } ) } } } );
    const Entity crate = world.SpawnCrate( { 0, 3, 0 } );
    world.AttachToParent( lift, yard );
    world.AttachToParent( crate, yard );
    for ( int moment = 1; moment < 5; ++moment )
        for ( const bool isText : { false, true } )
        {
            SCOPED_TRACE( moment );
            world.GetLocal( lift ).position += Math::Vector3( 0.05f, 0.1f, 0 );
            for ( int frame = 0; frame < moment; ++frame )
                world.Update( cFrame );
            ExpectLoadedToGoOnAlike( { crate }, 5, isText );
        }
}

TEST_F( PhysicsSaving, ASleeperFallsWhoseSupportWentJustBefore )
{
    const Entity lower = world.SpawnCrate( { 0, 0.5f, 0 } ), upper = world.SpawnCrate( { 0, 1.5f, 0 } );
    world.Run( 3 );
    ASSERT_TRUE( world.GetActor( upper ).isSleeping() );
    world.RemoveEntity( lower );
    ExpectLoadedToGoOnAlike( { upper }, 80 );
    EXPECT_THAT( world.GetLocal( upper ).position, IsAt( 0, 0.5, 0, 0.05 ) );
}

TEST_F( PhysicsSaving, ACrateGoesOnAlikeInALiftThatSinksFromUnderIt )
{
    const Entity lift = world.Spawn( { .position = { 0, 20, 0 } },
        { { .create_flags = PhysicsObjectDesc::KINEMATIC, .Shapes = { MakeBox( { 6, 1, 6 } ) } } } );
    const Entity crate = world.SpawnCrate( { 0, 21, 0 } );
    world.AttachToParent( crate, lift );
    world.GetLocal( crate ).position = { 0, 1, 0 };
    const auto sink = [&]( PhysicsWorld& sinking )
    {
        sinking.GetLocal( lift ).position.y -= 0.05f;
        sinking.Update( 1 / 60.f );
        return sinking.GetActor( crate ).getLinearVelocity();
    };
    for ( int frame = 0; frame < 60; ++frame )
        sink( world );
    SavedGame game{ false };
    PhysicsWorld loaded;
    ASSERT_TRUE( game.Save( world ) && game.Load( loaded ) );
    for ( int frame = 0; frame < 10; ++frame )
        ASSERT_EQ( sink( world ), sink( loaded ) ) << frame;
}
