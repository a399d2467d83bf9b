// needs: contrib_ogre_d3d12 engine_material
#include <benchmark/benchmark.h>

#include <engine/particle/ParticleStage.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/drawing/GpuMemoryAllocator.h>
#include <vorl/scene/FrameChunks.h>

namespace Vorl
{
namespace
{

// The aim: eight threads at least five times as fast as one.
void SteppingVisibleFountains( benchmark::State& state )
{
    GetConfigVarRegistry()
        ->Find( "task_scheduler_thread_count" )
        ->SetFromString( std::to_string( state.range() ).c_str() );
    InitTaskScheduler();
    static const std::unique_ptr<ParticleStudio, void ( * )( ParticleStudio* )> s_closer(
        &ParticleStudio::Get(), []( ParticleStudio* studio ) { studio->Close(); } );
    {
        ParticleStage stage;
        for ( int i = 0; i < 2000; ++i )
            stage.Spawn( "fountain" );
        stage.Run( 2 );

        // A state as the world hands it over, taken in the place of the driver.
        stage.world.Update( stage.cStep );
        GraphicsLogicState& logic = *stage.scene->PopFlushedLogicState();
        const std::span<const FrameNode> nodes = logic.nodes.GetGroup( RT_PARTICLE );
        std::vector<FrameNode> prepared( nodes.begin(), nodes.end() );
        std::vector<FramePreparePair> pairs;
        for ( const FrameNode& node : nodes )
            pairs.push_back( { &node, &node } );

        const FrameChunks chunks( *stage.scene );
        ConcurrentPageAllocator memory;
        for ( auto _ : state )
        {
            state.PauseTiming();
            stage.studio.backend->beginFrame();
            GetParticleBufferList().MapAll();
            memory.Reset();
            state.ResumeTiming();
            chunks.ForEachChunk( prepared,
                [&]( RenderableFrameSteps& steps, std::span<FrameNode> chunk )
                {
                    steps.FramePrepare( chunk, { &pairs[chunk.data() - prepared.data()], chunk.size() },
                        memory, { .timeStep = stage.cStep } );
                } );
            GetParticleBufferList().UnmapAll();
        }
    }
    ShutdownTaskScheduler();
}

BENCHMARK( SteppingVisibleFountains )
    ->Arg( 1 )
    ->Arg( 8 )
    ->Iterations( 500 )
    ->UseRealTime()
    ->Unit( benchmark::kMicrosecond );

} // namespace
} // namespace Vorl
