#include "Geometries.h"

#include <atomic>
#include <thread>

using namespace physx;

namespace
{

constexpr float cStep = 1 / 60.f;

PxActorDesc MakeCrate( const PxVec3& position, float half = 0.5f )
{
    return { .kind = PxActorKind::eDYNAMIC,
        .pose = { position },
        .shapes = { { PxBoxGeometry{ { half, half, half } } } } };
}

struct Simulation : testing::Test
{
    void Run( float seconds ) { scene.simulate( cStep, int( seconds / cStep ) ); }

    PxRigidActor* AddGround() { return scene.createActor( { .shapes = { MakeGrounds()[1] } } ); }

    PxScene scene;
};

} // namespace

TEST_F( Simulation, EverySolidComesToRestOnEveryGround )
{
    const PxGeometryHolder half = PxBoxGeometry{ { 0.25f, 0.5f, 0.5f } };
    const std::vector<PxShapeDesc> bodies[] = { { { PxSphereGeometry{ 0.5f } } },
        { { PxCapsuleGeometry{ 0.5f, 0.5f } } },
        { { PxBoxGeometry{ { 0.5f, 1, 0.5f } }, { { 0, 0.5f, 0 } } } },
        { { MakeHullBox( { 0.7f, 0.5f, 0.6f } ) } },
        { { half, { { 1, 0, 0 } } }, { half, { { 0, 0, 0.2f } } },
            { PxSphereGeometry{ 1 }, {}, {}, true } } };
    for ( const PxShapeDesc& ground : MakeGrounds() )
        for ( const auto& shapes : bodies )
        {
            SCOPED_TRACE( testing::Message() << ground.geometry.getType() << " under " << &shapes - bodies );
            PxRigidActor* floor = scene.createActor( { .shapes = { ground } } );
            PxRigidActor* body = scene.createActor(
                { .kind = PxActorKind::eDYNAMIC, .pose = { { 3, 1, 7 } }, .shapes = shapes } );
            Run( 5 );
            EXPECT_TRUE( body->isSleeping() );
            EXPECT_NEAR( body->getGlobalPose().p.y, 0.5f, 0.02f );
            body->release();
            floor->release();
        }
}

TEST_F( Simulation, SmallFastBodiesDoNotPassMeshes )
{
    AddStatic( scene, MakeMeshBox( { 100, 1, 100 } ), { { 0, -1, 0 } } );
    const PxShapeDesc knob{ PxSphereGeometry{ 0.1f }, { { 0.2f, 0, 0 } } };
    std::vector<PxRigidActor*> crates;
    for ( int i = 0; i < 400; ++i )
    {
        PxActorDesc crate =
            MakeCrate( { float( i % 20 - 10 ), 5 + float( i ) / 50, float( i / 20 - 10 ) }, 0.1f );
        crate.pose.q = Turn( { 1, float( i % 7 ), float( i % 3 ) }, float( i ) );
        crate.linearVelocity.y = i % 5 == 0 ? -60.f : 0;
        crate.linearDamping = crate.angularDamping = 0.5f;
        if ( i % 2 )
            crate.shapes.push_back( knob );
        crates.push_back( scene.createActor( crate ) );
    }
    Run( 2.5f );
    EXPECT_EQ(
        std::ranges::count_if( crates, []( auto* crate ) { return !( crate->getGlobalPose().p.y > 0 ); } ),
        0 );
}

TEST_F( Simulation, BodiesThatPartPressNoneIntoTheGround )
{
    for ( const PxShapeDesc& ground : MakeGrounds() )
    {
        PxRigidActor* floor = scene.createActor( { .shapes = { ground } } );
        std::vector<PxRigidActor*> hulls;
        for ( int i = 0; i < 30; ++i )
            hulls.push_back( scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                .pose = { PxVec3{ float( i % 3 ), 2 + float( i / 9 ), float( i / 3 % 3 ) } * 0.3f,
                    Turn( { 1, float( i % 7 ), float( i % 3 ) }, 17 * float( i ) ) },
                .shapes = { { MakeHullBox( { 0.5f, 0.5f, 0.5f } ) } },
                .name = std::uint64_t( i ) + 1 } ) );
        float lowest = 1;
        for ( int step = 0; step < 60; ++step )
        {
            scene.simulate( cStep );
            for ( const PxRigidActor* hull : hulls )
                lowest = std::min( lowest, hull->getGlobalPose().p.y );
        }
        EXPECT_GT( lowest, 0.1f ) << ground.geometry.getType();
        for ( PxRigidActor* hull : hulls )
            hull->release();
        floor->release();
    }
}

TEST_F( Simulation, WhatLosesItsGroundWakes )
{
    for ( bool isMoved : { false, true } )
    {
        PxRigidActor* ground = AddGround();
        PxRigidActor* crate = scene.createActor( MakeCrate( { 0, 0.5f, 0 } ) );
        Run( 3 );
        ASSERT_TRUE( crate->isSleeping() );
        isMoved ? ground->setGlobalPose( { { 100, 0, 0 } } ) : ground->release();
        Run( 1 );
        EXPECT_LT( crate->getGlobalPose().p.y, -3 );
    }
}

TEST_F( Simulation, WhatStoodOnAThingThatIsShotAwayFalls )
{
    AddGround();
    // A top that spins on the lower one keeps both awake, until they have long been quiet.
    for ( bool spins : { false, true } )
    {
        PxActorDesc desc = MakeCrate( { 0, 0.5f, 0 } );
        desc.shapes = { { PxBoxGeometry{ { 2, 0.5f, 0.5f } } } };
        PxRigidActor* lower = scene.createActor( desc );
        PxRigidActor* upper = scene.createActor( MakeCrate( { -1, 1.5f, 0 } ) );
        desc.pose.p = { 1.3f, 1.4f, 0 };
        desc.shapes = { { PxSphereGeometry{ 0.4f } } };
        desc.material.friction = 0;
        PxRigidActor* top = scene.createActor( desc );
        for ( int i = 0; i < 300; ++i )
        {
            top->setAngularVelocity( { 0, spins ? 30.f : 0, 0 } );
            scene.simulate( cStep );
        }
        if ( !spins )
            Run( 3 );
        ASSERT_EQ( upper->isSleeping(), !spins );
        lower->setLinearVelocity( { 0, 0, 40 } );
        Run( 2 );
        EXPECT_NEAR( upper->getGlobalPose().p.y, 0.5f, 0.02f ) << spins;
        for ( PxRigidActor* actor : { lower, upper, top } )
            actor->release();
    }
}

TEST_F( Simulation, BodiesOfSeveralShapesStandOnEachOther )
{
    AddGround();
    // Few shapes are searched one by one, many in a tree.
    for ( int count : { 2, 12 } )
    {
        PxActorDesc raft = MakeCrate( { 0, 0.5f, 0 } );
        raft.shapes.clear();
        for ( int i = 0; i < count; ++i )
            raft.shapes.push_back( { PxBoxGeometry{ { 0.25f, 0.5f, 1 } }, { { 0.5f * float( i ), 0, 0 } } } );
        for ( float height : { 0.5f, 1.5f, 2.5f } )
        {
            raft.pose.p = { 0, height, float( count ) };
            const PxRigidActor* made = scene.createActor( raft );
            Run( 1 );
            EXPECT_NEAR( made->getGlobalPose().p.y, height, 0.02f ) << count;
        }
    }
}

TEST_F( Simulation, AKinematicActorCarriesWhatSleptOnIt )
{
    PxRigidActor* platform =
        scene.createActor( { .kind = PxActorKind::eKINEMATIC, .shapes = { MakeGrounds()[1] } } );
    PxRigidActor* crate = scene.createActor( MakeCrate( { 0, 0.5f, 0 } ) );
    Run( 3 );
    ASSERT_TRUE( crate->isSleeping() );
    for ( int i = 1; i <= 100; ++i )
    {
        platform->setKinematicTarget( { PxVec3{ 0.03f, 0.01f, 0 } * float( i ) } );
        scene.simulate( cStep, 2 );
    }
    EXPECT_THAT( crate->getGlobalPose().p, IsAt( { 3, 1.5f, 0 }, 0.15f ) );
    Run( 3 );
    EXPECT_TRUE( crate->isSleeping() );
}

TEST_F( Simulation, APairMeetsWhenBothSidesAllowIt )
{
    scene.createActor( { .shapes = { MakeGrounds()[1] }, .contacts = { 1, 2, 7 } } );
    const std::pair<PxContactFilter, bool> cases[] = {
        { { 2, 1 }, true }, { { 4, 1 }, false }, { { 2, 4 }, false }, { { 2, 1, 7 }, false } };
    for ( const auto& [contacts, stays] : cases )
    {
        PxActorDesc desc = MakeCrate( { 0, 1, 0 } );
        desc.contacts = contacts;
        PxRigidActor* crate = scene.createActor( desc );
        Run( 2 );
        EXPECT_EQ( crate->getGlobalPose().p.y > 0, stays );
        crate->release();
    }
}

TEST_F( Simulation, ABallBouncesOffDullGround )
{
    AddGround();
    const PxRigidActor* ball = scene.createActor( { .kind = PxActorKind::eDYNAMIC,
        .pose = { { 0, 1, 0 } },
        .shapes = { { PxSphereGeometry{ 0.1f } } },
        .material = { .restitution = 1 },
        .linearVelocity = { 0, -20, 0 } } );
    Run( 0.1f );
    EXPECT_NEAR( ball->getLinearVelocity().y, 10, 1 );
}

TEST_F( Simulation, MassFollowsFromDensityAndNonsenseIsRefused )
{
    PxActorDesc desc = MakeCrate( {}, 1 );
    desc.density = 3;
    desc.inertia = { 0, 2, 0 };
    PxRigidActor* crate = scene.createActor( desc );
    EXPECT_FLOAT_EQ( crate->getMass(), 24 );
    crate->addImpulseAt( { 12, 0, 0 }, { 0, 0, 1 } );
    EXPECT_THAT( crate->getLinearVelocity(), IsAt( { 0.5f, 0, 0 } ) );
    EXPECT_THAT( crate->getAngularVelocity(), IsAt( { 0, 6, 0 } ) );

    for ( float half : { 0.f, -1.f, NAN, INFINITY } )
        EXPECT_FALSE( scene.createActor( MakeCrate( {}, half ) ) );
    desc.shapes = { { PxPlaneGeometry() } };
    EXPECT_FALSE( scene.createActor( desc ) );
}

TEST_F( Simulation, ABodyBeyondAllNumbersHarmsNoOther )
{
    AddGround();
    PxRigidActor* wild = scene.createActor( MakeCrate( { 5, 0.5f, 0 } ) );
    const PxRigidActor* crate = scene.createActor( MakeCrate( { 0, 2, 0 } ) );
    for ( int i = 0; i < 2; ++i )
        wild->addImpulseAt( { 3e38f, -3e38f, 0 }, { 5, 1, 1 } );
    Run( 2 );
    EXPECT_TRUE( wild->getGlobalPose().isValid() );
    PxHitBuffer hits;
    scene.raycast( { 0, 9, 0 }, { 0, -1, 0 }, 20, hits );
    EXPECT_EQ( hits.block.actor, crate );
    EXPECT_NEAR( hits.block.position.y, 1, 0.02f );
}

TEST_F( Simulation, ATwitchCostsSomeRestAndAFlightAll )
{
    AddGround();
    for ( const auto& [speed, sleeps] : { std::pair{ 0.6f, true }, { 3, false } } )
    {
        PxActorDesc desc = MakeCrate( { 0, 0.5f, 0 } );
        desc.restSeconds = 2;
        desc.linearVelocity = { 0, speed, 0 };
        PxRigidActor* crate = scene.createActor( desc );
        Run( 1 );
        EXPECT_EQ( crate->isSleeping(), sleeps ) << speed;
        EXPECT_NEAR( crate->getGlobalPose().p.y, 0.5f, 0.02f ) << speed;
        crate->release();
    }
}

TEST_F( Simulation, StepsAreTheSameOnAnyNumberOfThreads )
{
    // A heap that is shared out, small ones that are taken together, and a kinematic slab under all.
    const auto play = []( std::size_t threadCount )
    {
        const PxParallelRunner runner =
            [&]( std::size_t count, const std::function<void( std::size_t )>& function )
        {
            std::atomic<std::size_t> next = 0;
            std::vector<std::jthread> threads;
            for ( std::size_t i = 0; i < std::min( count, threadCount ); ++i )
                threads.emplace_back(
                    [&]
                    {
                        for ( std::size_t index; ( index = next++ ) < count; )
                            function( count - 1 - index );
                    } );
        };
        PxScene scene( { .runInParallel = threadCount > 0 ? runner : nullptr } );
        AddStatic( scene, MakeMeshBox( { 50, 1, 50 } ), { { 0, -1, 0 } } );
        PxRigidActor* slab = scene.createActor( { .kind = PxActorKind::eKINEMATIC,
            .shapes = { { PxBoxGeometry{ { 30, 0.5f, 30 } } } },
            .name = 1 } );
        constexpr int cEdge = 8, cHeap = cEdge * cEdge * cEdge;
        for ( int i = 0; i < cHeap + 100; ++i )
        {
            // Those of the heap begin a little inside each other.
            const PxVec3 cell{ float( i % cEdge ), float( i / cEdge / cEdge ), float( i / cEdge % cEdge ) },
                stack{ float( i % 10 * -3 - 3 ), float( i % 4 ), float( i % 7 * 3 - 9 ) };
            PxActorDesc crate = MakeCrate( PxVec3{ 0, 1, 0 } + ( i < cHeap ? cell * 0.99f : stack * 1.05f ) );
            crate.name = std::uint64_t( i ) + 2;
            scene.createActor( crate );
        }
        for ( int step = 1; step <= 12; ++step )
        {
            slab->setKinematicTarget( { { 0.01f * float( step ), 0, 0 } } );
            scene.simulate( cStep );
        }
        return scene.takeSnapshot();
    };
    const std::vector<char> expected = play( 0 );
    for ( const std::size_t threadCount : { 1, 4, 8 } )
        EXPECT_TRUE( play( threadCount ) == expected ) << threadCount << " threads";
}

TEST_F( Simulation, BodiesOfAnyShapeGoOnExactlyAfterASnapshot )
{
    const std::vector<PxShapeDesc> kinds[] = {
        { { PxBoxGeometry{ { 0.8f, 0.2f, 0.2f } } }, { PxBoxGeometry{ { 0.2f, 0.8f, 0.2f } } },
            { PxBoxGeometry{ { 0.2f, 0.2f, 0.8f } } } },
        { { MakeHullBox( { 0.3f, 0.1f, 0.2f } ) } }, { { PxCapsuleGeometry{ 0.1f, 0.3f } } },
        { { PxBoxGeometry{ { 0.1f, 0.02f, 0.07f } } } } };
    const auto addGrounds = []( PxScene& to )
    {
        const std::vector<PxShapeDesc> grounds = MakeGrounds();
        for ( const int kind : { 2, 3 } )
            to.createActor( { .pose = { { kind == 2 ? -20.f : 20.f, 0, 0 } },
                .shapes = { grounds[std::size_t( kind )] },
                .name = 100 + std::uint64_t( kind ) } );
    };
    const auto addThing = [&]( PxScene& to, int i, PxActorDesc desc )
    {
        desc.kind = PxActorKind::eDYNAMIC;
        desc.shapes = kinds[i % 4];
        desc.name = std::uint64_t( i ) + 1;
        return to.createActor( desc );
    };
    addGrounds( scene );
    std::vector<PxRigidActor*> things;
    for ( int i = 0; i < 80; ++i )
        things.push_back( addThing( scene, i,
            { .pose = { { float( i % 5 - 2 ), 1 + float( i / 5 ), 0.1f * float( i % 3 ) },
                  Turn( { 1, 2, 3 }, 40.f * float( i ) ) } } ) );
    for ( int load = 0; load < 10; ++load )
    {
        Run( 0.3f );
        PxScene loaded;
        addGrounds( loaded );
        for ( int i = 0; i < std::ssize( things ); ++i )
            addThing( loaded, i,
                { .pose = things[i]->getGlobalPose(),
                    .linearVelocity = things[i]->getLinearVelocity(),
                    .angularVelocity = things[i]->getAngularVelocity() } );
        ASSERT_TRUE( loaded.restoreSnapshot( scene.takeSnapshot() ) );
        scene.simulate( cStep, 5 );
        loaded.simulate( cStep, 5 );
        EXPECT_TRUE( loaded.takeSnapshot() == scene.takeSnapshot() ) << load;
    }
}

TEST_F( Simulation, ASnapshotLeavesAnActorWhereItWasMadeAndIsRefusedIfDamaged )
{
    AddGround();
    PxActorDesc desc = MakeCrate( { 0, 0.5f, 0 } );
    desc.name = 1;
    PxRigidActor* crate = scene.createActor( desc );
    Run( 3 );
    ASSERT_TRUE( crate->isSleeping() );
    std::vector<char> snapshot = scene.takeSnapshot();
    crate->release();

    desc.pose.p = { 3, 2, 0 };
    crate = scene.createActor( desc );
    EXPECT_TRUE( scene.restoreSnapshot( snapshot ) );
    Run( 1 );
    EXPECT_LT( ( crate->getGlobalPose().p - PxVec3{ 3, 0.5f, 0 } ).magnitude(), 0.1f );

    snapshot.back() ^= 1;
    EXPECT_FALSE( scene.restoreSnapshot( snapshot ) );
    EXPECT_FALSE( scene.restoreSnapshot( {} ) );
}
