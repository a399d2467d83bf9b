// needs: radu_ogre
#include <benchmark/benchmark.h>

#include <random>

#include <OgreDefaultHardwareBufferManager.h>
#include <OgreLogManager.h>
#include <OgreMaterialManager.h>
#include <OgreRoot.h>

#include <vorl/graphics/ErrorMesh.h>
#include <vorl/ogre/HeadlessManagers.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/BoxTree.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/GraphicsSynchronizeSystem.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

constexpr std::uint32_t cCount = 100'000;
/// Every so many moves, or is seen.
constexpr std::uint32_t cEvery = 10;

/// Boxes strewn over a square kilometre, of which the frustum sees one in a hundred.
struct Boxes
{
    Boxes()
    {
        std::mt19937 random( 1 );
        std::uniform_real_distribution<float> place( -500, 500 );
        for ( std::uint32_t i = 0; i < cCount; ++i )
        {
            boxes.push_back( { { place( random ), 0, place( random ) }, Math::Vector3( 1 ) } );
            tree.Add( Entity( i ) );
            tree.SetBox( Entity( i ), boxes.back() );
        }
        tree.Update();
    }

    const Math::Frustum frustum = CameraView{ .farClip = 115, .aspectRatio = 16.0f / 9 }.GetFrustum();
    std::vector<Math::Aabb> boxes;
    BoxTree tree;
    Vector<Entity> seen;
};

void TestAllBoxes( benchmark::State& state )
{
    Boxes field;
    for ( auto _ : state )
    {
        field.seen.clear();
        for ( std::uint32_t i = 0; i < cCount; ++i )
            if ( field.frustum.CanSee( field.boxes[i] ) )
                field.seen.push_back( Entity( i ) );
    }
    state.counters["seen"] = double( field.seen.size() );
}

// At most a twentieth of TestAllBoxes.
void QueryTree( benchmark::State& state )
{
    Boxes field;
    for ( auto _ : state )
    {
        field.seen.clear();
        field.tree.Query( field.frustum, field.seen );
    }
    state.counters["seen"] = double( field.seen.size() );
}

// At most half of TestAllBoxes. They go on at so many millimetres a frame: 25 is a walk.
void FollowMovedBoxes( benchmark::State& state )
{
    Boxes field;
    std::vector<Math::Aabb> moving( cCount / cEvery );
    for ( std::uint32_t i = 0; i < moving.size(); ++i )
        moving[i] = field.boxes[i * cEvery];
    for ( auto _ : state )
    {
        for ( std::uint32_t i = 0; i < moving.size(); ++i )
        {
            moving[i].center.x += float( state.range( 0 ) ) / ( i % 2 ? 1000 : -1000 );
            field.tree.SetBox( Entity( i * cEvery ), moving[i] );
        }
        field.tree.Update();
    }
}

/// What meshes and materials need; it stays, as they do.
struct Library
{
    Library()
    {
        logs.createLog( "", true, false, true );
        root.emplace( "", "", "" );
        managers.emplace();
        Ogre::MaterialManager::getSingleton().initialise();
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
    }

    Ogre::LogManager logs;
    Ogre::DefaultHardwareBufferManager buffers;
    std::optional<Ogre::Root> root;
    std::optional<HeadlessManagers> managers;
    Vfs vfs;
};

/// A world of meshes, and two states with a node for some of them.
struct Meshes
{
    Meshes()
    {
        static Library* const s_library = new Library;
        InitTaskScheduler();
        ResourceManager::Instance()->Initialize( &s_library->vfs );
        world.AddSystem<GraphicsSynchronizeSystem>( scene );
        const MeshComponent cube( cErrorMeshName );
        std::mt19937 random( 1 );
        for ( std::uint32_t i = 0; i < cCount; ++i )
        {
            const Entity ent = world.GetStore().CreateEntityWith( TransformComponent(), cube );
            if ( random() % cEvery == 0 )
                seen.push_back( { .m_renderable = world.GetComponent<MeshComponent>( ent )->GetRenderable(),
                    .entity = ent } );
        }
        std::ranges::sort( seen, {}, &FrameNode::m_renderable );
    }

    ~Meshes()
    {
        ResourceManager::Instance()->Shutdown();
        ShutdownTaskScheduler();
    }

    SharedPtr<GraphicsScene> scene = MakeShared<GraphicsScene>();
    World world;
    std::vector<FrameNode> seen;
};

void BlendPlainTransforms( benchmark::State& state )
{
    const std::vector<Math::Transform> older( cCount / cEvery ), newer = older;
    std::vector<Math::Matrix4> matrices( older.size() );
    for ( auto _ : state )
    {
        for ( std::size_t i = 0; i < older.size(); ++i )
        {
            const auto [orientation, position, scale] = Math::Transform::Blend( older[i], newer[i], 0.5f );
            matrices[i] = Math::Matrix4::MakeTransform( orientation, position, scale );
        }
        benchmark::DoNotOptimize( matrices.data() );
    }
}

// On one thread at most six times BlendPlainTransforms; on eight at least five times as fast as on one.
void ExtractAndPrepare( benchmark::State& state )
{
    Meshes meshes;
    RenderableFrameSteps& kind = *meshes.scene->GetFunctionTable( RT_MESH );
    const std::size_t count = meshes.seen.size();
    GraphicsLogicState states[2];
    std::vector<FrameNode> nodes[2] = { meshes.seen, meshes.seen }, prepared = meshes.seen;
    std::vector<FramePreparePair> pairs[2];
    for ( std::size_t i = 0; i < 2 * count; ++i )
        pairs[i % 2].push_back( { &nodes[1 - i % 2][i / 2], &nodes[i % 2][i / 2] } );
    ConcurrentPageAllocator memory;

    const auto forEachChunk = [&]( const auto& function )
    {
        RunInParallel( ( count + cFrameNodesPerChunk - 1 ) / cFrameNodesPerChunk,
            [&]( std::size_t chunk )
            {
                const std::size_t first = chunk * cFrameNodesPerChunk;
                function( first, std::min( cFrameNodesPerChunk, count - first ) );
            },
            int( state.range( 0 ) ) );
    };
    const auto extract = [&]( int side )
    {
        states[side].nodes.Reset();
        forEachChunk(
            [&]( std::size_t first, std::size_t size ) {
                kind.ExtractRenderablesData( { &nodes[side][first], size }, { meshes.world, states[side] } );
            } );
    };
    int side = 0;
    extract( side );
    for ( auto _ : state )
    {
        extract( side = 1 - side );
        memory.Reset();
        forEachChunk(
            [&]( std::size_t first, std::size_t size )
            {
                kind.FramePrepare(
                    { &prepared[first], size }, { &pairs[side][first], size }, memory, { .blend = 0.5f } );
            } );
    }
}

BENCHMARK( TestAllBoxes );
BENCHMARK( QueryTree );
BENCHMARK( FollowMovedBoxes )->Arg( 2 )->Arg( 25 );
BENCHMARK( BlendPlainTransforms );
BENCHMARK( ExtractAndPrepare )->Arg( 1 )->Arg( 8 )->UseRealTime();

} // namespace
} // namespace Vorl
