// needs: contrib_ogre_d3d12 engine_material platform_gpu
#include <random>

#include <benchmark/benchmark.h>

#include <engine/drawing/DrawingRig.h>
#include <engine/drawing/TestMaterials.h>
#include <vorl/drawing/ViewRecorder.h>
#include <vorl/world/RunInParallel.h>

using namespace Vorl;

namespace
{

/// One frame of so many cubes, with materials that are opaque, instanced and transparent.
struct Cubes final
    : DrawingRig
    , RenderFrameListener
{
    Cubes( int count, std::initializer_list<const char*> materials )
    {
        Write( "test.hlsl", cTestPrograms );
        Write( "test.material", cTestMaterials );
        Start();
        Gpu::GetMachine().draws = false;
        recorder.reset();
        std::mt19937 random;
        for ( int i = 0; i < count; ++i )
            Spawn( MakeCube( materials.begin()[random() % materials.size()] ),
                { 10 + random() % 80'000 * 0.001f, 0, 0 } );
        world->Update( cStep );
        ownDriver.emplace( scene, *this ).DrawFrame( cStep );
    }

    void FrameEnd( RenderFrame& done ) override { frame = &done; }

    std::optional<GraphicsFrameDriver> ownDriver;
    RenderFrame* frame = nullptr;
};

constexpr int cEntries = 100'000;

void SortPlainKeys( benchmark::State& state )
{
    std::vector<std::uint64_t> keys( cEntries );
    for ( std::mt19937_64 random; auto _ : state )
    {
        state.PauseTiming();
        std::ranges::generate( keys, std::ref( random ) );
        state.ResumeTiming();
        std::sort( keys.begin(), keys.end() );
    }
}

void CollectOrderAndGroup( benchmark::State& state )
{
    Cubes cubes( cEntries, { "plain", "shaded", "sky", "glass", "stone", "grass" } );
    ViewQueue queue;
    for ( auto _ : state )
        queue.Collect( cubes.frame->cameras[0], {}, false );
    state.counters["batches"] = double( queue.GetBatches().size() );
}

/// On so many threads.
void RecordEightViews( benchmark::State& state )
{
    constexpr std::size_t cViews = 8;
    Cubes cubes( 10'000, { "plain", "shaded", "sky", "grass" } );
    DrawingSetup setup;
    cubes.backend->setDepthBufferFor( *( setup.views["main"].target = cubes.AddTarget( "picture" ) ) );
    FramePlan plan;
    plan.Make( *cubes.frame, setup );
    std::deque<ViewRecorder> recorders;
    std::vector<Ogre::RenderContext*> contexts;
    while ( recorders.size() < cViews )
        contexts.push_back( &recorders.emplace_back( *cubes.backend, !contexts.empty() ).GetContext() );

    for ( int frame = 0; auto _ : state )
    {
        // Each context and each buffer has two sets of memory, whose first use does not count.
        std::chrono::duration<double> taken;
        do
        {
            cubes.backend->beginFrame();
            GetUniformBufferAllocator().MapAll();
            const auto start = std::chrono::steady_clock::now();
            RunInParallel(
                cViews, [&]( std::size_t view ) { recorders[view].Record( plan, 0 ); },
                int( state.range() ) );
            taken = std::chrono::steady_clock::now() - start;
            GetUniformBufferAllocator().UnmapAll();
            ExecuteContexts( *cubes.backend, contexts );
            cubes.machine.Finish();
        } while ( ++frame <= 2 );
        state.SetIterationTime( taken.count() );
    }
    state.counters["draws"] = double( cViews * contexts[0]->getStatistics().batches );
}

} // namespace

BENCHMARK( SortPlainKeys )->Unit( benchmark::kMillisecond );
BENCHMARK( CollectOrderAndGroup )->Unit( benchmark::kMillisecond )->Iterations( 50 );
BENCHMARK( RecordEightViews )
    ->Unit( benchmark::kMillisecond )
    ->Arg( 1 )
    ->Arg( 8 )
    ->UseManualTime()
    ->Iterations( 20 );
