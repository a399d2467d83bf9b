// needs: engine_physics engine_scene engine_blueprint
#include <fstream>

#include <benchmark/benchmark.h>
#include <support/TemporaryFolder.h>

#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/decal/DecalComponent.h>
#include <vorl/decal/DecalSystem.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/vfs/VfsScope.h>
#include <vorl/world/RunInParallel.h>

namespace Vorl
{
namespace
{

constexpr int cDecals = 1000;
constexpr int cRays = 9;
constexpr int cDecalsPerBatch = 100;
constexpr int cBatches = cDecals / cDecalsPerBatch;

/// A blueprint "hole" in the lower of two groups.
struct Data
{
    Data()
    {
        InitTaskScheduler();
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        std::filesystem::create_directories( folder / "scripts/decals" );
        std::ofstream( folder / "scripts/decals/decal_limits.kvp" )
            << "small 10\n{\nhole \"\"\n}\nlarge 50\n";
        std::ofstream( folder / "hole.blueprint" )
            << "EntityBlueprint\n{\nname hole\ncomponents\n{\nMeshComponent\n{\n}\n}\n}\n";
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
        ResourceManager::Instance()->Initialize( &vfs );
        hole = GetBlueprint( "hole" );
    }

    ~Data()
    {
        ResourceManager::Instance()->Shutdown();
        ShutdownTaskScheduler();
    }

    TemporaryFolder folder;
    Vfs vfs;
    VfsScope scope{ vfs };
    SharedPtr<EntityBlueprint> hole;
};

/// Paved ground, with a slab for each decal.
struct Field : Data
{
    Field()
    {
        const auto slab = MakeShared<PhysicsBoxShape>();
        slab->x = slab->z = 2;
        slab->y = 0.2f;
        const PhysicsDesc body{ { { .create_flags = PhysicsObjectDesc::STATIC, .Shapes = { slab } } } };
        for ( int i = 0; i < cDecals; ++i )
        {
            places.push_back( { .position = { float( i % 40 * 2 - 40 ), 0, float( i / 40 * 2 - 25 ) } } );
            world.AddComponent( SpawnEntity( world, places.back() ), PhysicsComponent( body ) );
        }
        world.Update( 0.02f );
    }

    /// Removes the entities that have the component, and tells how many they were.
    template<class Component>
    std::size_t Sweep()
    {
        Vector<Entity> entities;
        world.Visit<const Component>( [&]( Entity ent, const Component& ) { entities.push_back( ent ); } );
        for ( const Entity ent : entities )
            world.RemoveEntity( ent );
        return entities.size();
    }

    World world;
    PhysicsSystem& physics = world.AddSystem<PhysicsSystem>();
    Vector<Math::Transform> places;
};

void Decals( benchmark::State& state )
{
    Field field;
    field.world.AddSystem<DecalSystem>();
    for ( auto _ : state )
    {
        state.PauseTiming();
        field.Sweep<DecalComponent>();
        field.Sweep<MeshComponent>();
        field.world.Update( 0 );
        for ( const Math::Transform& place : field.places )
            field.world.AddComponent(
                SpawnEntity( field.world, place ), DecalComponent{ .blueprint = "hole" } );
        state.ResumeTiming();
        field.world.Update( 0 );
    }
    if ( field.Sweep<MeshComponent>() != cDecals )
        state.SkipWithError( "not all decals were placed" );
}

void CastRays( PhysicsBatchQuery& batch, std::span<const Math::Transform> places )
{
    for ( const Math::Transform& place : places )
        for ( int ray = 0; ray < cRays; ++ray )
            batch.Raycast(
                place.position + Math::Vector3( float( ray % 3 - 1 ), 0.8f, float( ray / 3 - 1 ) ) * 0.4f,
                { 0, -1, 0 }, 2, 1, MakeQueryFilter( 1 ), nullptr );
    batch.Execute();
}

// The measure: at most twice this.
void RaysAndEntitiesAlone( benchmark::State& state )
{
    Field field;
    PhysxScene& scene = field.physics.GetScene();
    std::array<PhysicsBatchQuery*, cBatches> batches;
    for ( PhysicsBatchQuery*& batch : batches )
        batch = scene.CreateBatchQuery(
            cDecalsPerBatch * cRays, cDecalsPerBatch * cRays, PhysicsQueryKind::Raycast );
    for ( auto _ : state )
    {
        state.PauseTiming();
        field.Sweep<MeshComponent>();
        field.world.Update( 0 );
        state.ResumeTiming();
        field.world.Update( 0 ); // the rest of the frame
        RunInParallel( cBatches,
            [&]( std::size_t i ) {
                CastRays( *batches[i], { &field.places[i * cDecalsPerBatch], cDecalsPerBatch } );
            } );
        for ( const Math::Transform& place : field.places )
            SpawnFromBlueprint( field.world, field.hole, place );
    }
    for ( PhysicsBatchQuery* batch : batches )
        scene.ReleaseBatchQuery( batch );
}

BENCHMARK( Decals )->MeasureProcessCPUTime()->UseRealTime()->Unit( benchmark::kMicrosecond );
BENCHMARK( RaysAndEntitiesAlone )->MeasureProcessCPUTime()->UseRealTime()->Unit( benchmark::kMicrosecond );

} // namespace
} // namespace Vorl
