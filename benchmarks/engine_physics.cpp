// needs: zar_config
//
#include <random>
#include <thread>

#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

#include <platform/physx/PxTriangleMesh.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/World.h>

#include "PinThreads.h"

// Each measurement has a twin that asks the same of Bullet's own world, which has no threads to compare crowds with.
namespace Vorl
{
namespace
{

using namespace physx;

struct BulletWorld
{
    btRigidBody& Add( btCollisionShape* shape, const PxVec3& position, float mass = 0 )
    {
        shapes.emplace_back( shape )->setMargin( 0 );
        btRigidBody::btRigidBodyConstructionInfo info( mass, nullptr, shape );
        if ( mass > 0 )
            shape->calculateLocalInertia( mass, info.m_localInertia );
        info.m_startWorldTransform.setOrigin( { position.x, position.y, position.z } );
        world.addRigidBody( bodies.emplace_back( std::make_unique<btRigidBody>( info ) ).get() );
        return *bodies.back();
    }

    std::vector<std::unique_ptr<btCollisionShape>> shapes;
    std::vector<std::unique_ptr<btRigidBody>> bodies;
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{ &configuration };
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world{ &dispatcher, &broadphase, &solver, &configuration };
};

/// 10,000 boxes, spheres and capsules on hills of 130,000 triangles, and 100 decals of nine rays each.
struct Landscape
{
    static constexpr int cCells = 255;

    static Landscape& Get()
    {
        static Landscape landscape;
        return landscape;
    }

    static PxVec3 OnHills( float x, float z ) { return { x, std::sin( x / 9 ) * std::cos( z / 7 ), z }; }

    Landscape()
    {
        for ( std::uint32_t z = 0; z <= cCells; ++z )
            for ( std::uint32_t x = 0; x <= cCells; ++x )
            {
                const auto corner = std::uint32_t( points.size() ), next = corner + cCells + 1;
                points.push_back( OnHills( float( x ), float( z ) ) );
                if ( x < cCells && z < cCells )
                    triangles.insert(
                        triangles.end(), { { corner, next, next + 1 }, { corner, next + 1, corner + 1 } } );
            }
        Add( PxTriangleMeshGeometry{ createTriangleMesh( cookTriangleMesh( points, triangles ) ) }, {} );
        arrays = std::make_unique<btTriangleIndexVertexArray>( int( triangles.size() ),
            reinterpret_cast<int*>( triangles.data() ), sizeof( PxTriangle ), int( points.size() ),
            &points[0].x, sizeof( PxVec3 ) );
        bullet.Add( new btBvhTriangleMeshShape( arrays.get(), true ), {} );

        std::mt19937 random;
        std::uniform_real_distribution<float> across( 0, cCells );
        for ( int i = 0; i < 10000; ++i )
        {
            const PxVec3 place = OnHills( across( random ), across( random ) ) + PxVec3{ 0, 0.5f, 0 };
            const PxGeometryHolder kinds[] = { PxBoxGeometry{ { 0.5f, 0.5f, 0.5f } },
                PxSphereGeometry{ 0.5f }, PxCapsuleGeometry{ 0.5f, 0.5f } };
            Add( kinds[i % 3], place );
            if ( i % 3 == 0 )
                bullet.Add( new btBoxShape( { 0.5f, 0.5f, 0.5f } ), place );
            else if ( i % 3 == 1 )
                bullet.Add( new btSphereShape( 0.5f ), place );
            else
                bullet.Add( new btCapsuleShapeX( 0.5f, 1 ), place );
        }
        for ( int decal = 0; decal < 100; ++decal )
        {
            const PxVec3 center = OnHills( across( random ), across( random ) );
            for ( const float x : { -0.5f, 0.f, 0.5f } )
                for ( const float z : { -0.5f, 0.f, 0.5f } )
                    origins.push_back( { center.x + x, center.y + 3, center.z + z } );
        }
        scene.GetPxScene().simulate( 0.01f );
        bullet.world.stepSimulation( 0.01f, 0 );
        bullet.broadphase.optimize();
    }

    void Add( const PxGeometryHolder& geometry, const PxVec3& position )
    {
        scene.GetPxScene().createActor(
            { .pose = { position }, .shapes = { { geometry, {}, MakeQueryFilter( 1, Entity( 1 ) ) } } } );
    }

    std::vector<PxVec3> points;
    std::vector<PxTriangle> triangles;
    std::unique_ptr<btTriangleIndexVertexArray> arrays;
    std::vector<Math::Vector3> origins;
    PhysxScene scene;
    BulletWorld bullet;
};

void DecalRays( benchmark::State& state )
{
    Landscape& land = Landscape::Get();
    PhysicsBatchQuery* rays = land.scene.CreateBatchQuery( 900, 900, PhysicsQueryKind::Raycast );
    for ( auto _ : state )
    {
        for ( const Math::Vector3& origin : land.origins )
            rays->Raycast( origin, { 0, -1, 0 }, 6, 1, MakeQueryFilter( 1 ), nullptr );
        rays->Execute();
    }
    state.SetItemsProcessed( state.iterations() * 900 );
    land.scene.ReleaseBatchQuery( rays );
}

BENCHMARK( DecalRays );
BENCHMARK( DecalRays )->Threads( 1 )->Threads( 8 )->UseRealTime();

void DecalRaysInBullet( benchmark::State& state )
{
    Landscape& land = Landscape::Get();
    for ( auto _ : state )
        for ( const Math::Vector3& origin : land.origins )
        {
            const btVector3 from( origin.x, origin.y, origin.z ), to = from - btVector3( 0, 6, 0 );
            btCollisionWorld::ClosestRayResultCallback nearest( from, to );
            land.bullet.world.rayTest( from, to, nearest );
            benchmark::DoNotOptimize( nearest.m_closestHitFraction );
        }
    state.SetItemsProcessed( state.iterations() * 900 );
}

BENCHMARK( DecalRaysInBullet );

// 10,000 crates sleep on the ground; then 1,000 fall beside them for two seconds, and land near the end.
constexpr float cStep = 0.0166f;
constexpr int cFallingFrames = 120;

void MeasureFrames( benchmark::State& state, auto addCrate, auto runFrame )
{
    for ( int i = 0; i < 10000; ++i )
        addCrate( Math::Vector3{ float( i % 100 ) * 2, 0.5f, float( i / 100 ) * 2 } );
    for ( int frame = 0; frame < 150; ++frame )
        runFrame();
    for ( int i = 0; i < 1000; ++i )
        addCrate( Math::Vector3{ -5 - float( i % 40 ) * 2, 8 + float( i % 7 ), float( i / 40 ) * 2 } );
    runFrame();
    for ( auto _ : state )
        runFrame();
}

void Frame( benchmark::State& state )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    InitTaskScheduler();
    World world;
    world.AddSystem<PhysicsSystem>();
    const auto box = MakeShared<PhysicsBoxShape>();
    box->x = box->y = box->z = 1;
    const auto add = [&]( const Math::Transform& place, std::uint8_t kind )
    {
        world.AddComponent( SpawnEntity( world, place ),
            PhysicsComponent( { { { .create_flags = kind, .Shapes = { box } } } } ) );
    };
    add( { .position = { 0, -1, 0 }, .scale = { 500, 2, 500 } }, PhysicsObjectDesc::STATIC );
    MeasureFrames(
        state,
        [&]( const Math::Vector3& position ) { add( { .position = position }, PhysicsObjectDesc::DYNAMIC ); },
        [&] { world.Update( cStep ); } );
    ShutdownTaskScheduler();
}

BENCHMARK( Frame )->Iterations( cFallingFrames )->MeasureProcessCPUTime()->Unit( benchmark::kMillisecond );

void FrameInBullet( benchmark::State& state )
{
    BulletWorld bullet;
    bullet.world.setGravity( { 0, -9.81f, 0 } );
    bullet.world.setForceUpdateAllAabbs( false );
    bullet.world.getSolverInfo().m_solverMode |= SOLVER_USE_2_FRICTION_DIRECTIONS | SOLVER_RANDMIZE_ORDER;
    bullet.Add( new btBoxShape( { 250, 1, 250 } ), { 0, -1, 0 } );
    MeasureFrames(
        state,
        [&]( const Math::Vector3& position )
        {
            btRigidBody& crate = bullet.Add(
                new btBoxShape( { 0.5f, 0.5f, 0.5f } ), { position.x, position.y, position.z }, 100 );
            crate.setDamping( 1 - std::exp( -0.5f ), 1 - std::exp( -0.1f ) );
            crate.setCcdMotionThreshold( 0.25f );
            crate.setCcdSweptSphereRadius( 0.4f );
        },
        [&] { bullet.world.stepSimulation( cStep, 0 ); } );
}

BENCHMARK( FrameInBullet )
    ->Iterations( cFallingFrames )
    ->MeasureProcessCPUTime()
    ->Unit( benchmark::kMillisecond );

constexpr int cCrowdFrames = 60;

// On so many threads, of which the caller is one.
void CrowdOnThreads( benchmark::State& state, int count, auto place )
{
    // With one more, two would share a processor.
    GetConfigVarRegistry()->Find( "task_scheduler_thread_count" )->SetFromString( "7" );
    InitTaskScheduler();
    // The workers come with their first work.
    RunInParallel( 64, []( std::size_t ) { std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) ); } );
    PinThreads();
    const int threadCount = int( state.range() );
    {
        PxScene scene(
            { .runInParallel = [=]( std::size_t size, const std::function<void( std::size_t )>& function )
                { RunInParallel( size, function, threadCount ); } } );
        scene.createActor( { .pose = { { 0, -1, 0 } }, .shapes = { { PxBoxGeometry{ { 300, 1, 300 } } } } } );
        for ( int i = 0; i < count; ++i )
            scene.createActor( { .kind = PxActorKind::eDYNAMIC,
                .pose = { place( i ) },
                .shapes = { { PxBoxGeometry{ { 0.5f, 0.5f, 0.5f } } } },
                .mass = 100,
                .linearDamping = 0.5f,
                .angularDamping = 0.1f,
                .name = std::uint64_t( i ) + 1 } );
        scene.simulate( cStep, 30 );
        for ( auto _ : state )
            scene.simulate( cStep );
    }
    ShutdownTaskScheduler();
}

void SmallStacks( benchmark::State& state )
{
    CrowdOnThreads( state, 6000,
        []( int i ) {
            return PxVec3{ 3 * float( i / 4 % 40 ), 0.5f + 1.02f * float( i % 4 ), 3 * float( i / 160 ) };
        } );
}

void OneHeap( benchmark::State& state )
{
    CrowdOnThreads( state, 5000,
        []( int i )
        {
            const int layer = i / 256;
            return PxVec3{ 1.03f * float( i % 16 ) + 0.3f * float( layer % 2 ), 0.6f + 1.05f * float( layer ),
                1.03f * float( i / 16 % 16 ) + 0.2f * float( layer % 3 ) };
        } );
}

void SetUpCrowd( benchmark::internal::Benchmark* crowd )
{
    crowd->Arg( 1 )
        ->Arg( 4 )
        ->Arg( 8 )
        ->Iterations( cCrowdFrames )
        ->MeasureProcessCPUTime()
        ->UseRealTime()
        ->Unit( benchmark::kMillisecond );
}

BENCHMARK( SmallStacks )->Apply( SetUpCrowd );
BENCHMARK( OneHeap )->Apply( SetUpCrowd );

} // namespace
} // namespace Vorl
