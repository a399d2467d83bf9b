// needs: contrib_ogre_d3d12 engine_material platform_gpu
#include <random>

#include <benchmark/benchmark.h>

#include <engine/drawing/DrawingRig.h>
#include <engine/drawing/TestMaterials.h>
#include <vorl/drawing/FrameRecorder.h>

#include "PinThreads.h"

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
    {
        queue.Collect( cubes.frame->cameras[0], {}, false );
        queue.MakeBatches( std::array<const ViewQueue*, 1>{ &queue } );
    }
    state.counters["batches"] = double( queue.GetBatches().size() );
}

/// So many views on so many threads.
void RecordViews( benchmark::State& state )
{
    Cubes cubes( 10'000, { "plain", "shaded", "sky", "grass" } );
    DrawingSetup setup;
    cubes.backend->setDepthBufferFor( *( setup.views["main"].target = cubes.AddTarget( "picture" ) ) );
    FramePlan plan;
    plan.Make( *cubes.frame, setup );
    plan.views.resize( state.range( 0 ), plan.views.at( 0 ) );
    FrameRecorder recorder( *cubes.backend );
    std::vector<Ogre::RenderContext*> contexts;
    PinThreads();

    double best = 1; // tells more than the mean while other programs run
    for ( int frame = 0; auto _ : state )
    {
        // Each context and each buffer has two sets of memory, whose first use does not count.
        std::chrono::duration<double> taken;
        do
        {
            cubes.backend->beginFrame();
            GetUniformBufferAllocator().MapAll();
            const auto start = std::chrono::steady_clock::now();
            recorder.Record( plan, int( state.range( 1 ) ) );
            taken = std::chrono::steady_clock::now() - start;
            GetUniformBufferAllocator().UnmapAll();
            contexts.clear();
            recorder.AddContextsTo( contexts );
            ExecuteContexts( *cubes.backend, contexts );
            cubes.machine.Finish();
        } while ( ++frame <= 2 );
        state.SetIterationTime( taken.count() );
        best = std::min( best, taken.count() );
    }
    state.counters["best ms"] = best * 1000;
    std::size_t draws = 0;
    for ( const Ogre::RenderContext* context : contexts )
        draws += context->getStatistics().batches;
    state.counters["draws"] = double( draws );
}

} // namespace

BENCHMARK( SortPlainKeys )->Unit( benchmark::kMillisecond );
BENCHMARK( CollectOrderAndGroup )->Unit( benchmark::kMillisecond )->Iterations( 50 );
BENCHMARK( RecordViews )
    ->Unit( benchmark::kMillisecond )
    ->ArgNames( { "views", "threads" } )
    ->ArgsProduct( { { 1, 8 }, { 1, 8 } } )
    ->UseManualTime()
    ->Iterations( 100 );
