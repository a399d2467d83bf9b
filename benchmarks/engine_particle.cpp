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

void OpenStudio( std::int64_t threadCount )
{
    GetConfigVarRegistry()
        ->Find( "task_scheduler_thread_count" )
        ->SetFromString( std::to_string( threadCount ).c_str() );
    InitTaskScheduler();
    static const std::unique_ptr<ParticleStudio, void ( * )( ParticleStudio* )> s_closer(
        &ParticleStudio::Get(), []( ParticleStudio* studio ) { studio->Close(); } );
}

// The frame in which a hundred effects begin, after others of their kind have ended.
void HundredFountainsBegin( benchmark::State& state )
{
    OpenStudio( 1 );
    {
        ParticleStage stage;
        std::vector<Entity> fountains;
        for ( auto _ : state )
        {
            state.PauseTiming();
            for ( const Entity ent : fountains )
                stage.world.RemoveEntity( ent );
            stage.Run( 60 );
            for ( Entity& ent : fountains = std::vector<Entity>( 100 ) )
                ent = stage.Spawn( "fountain" );
            state.ResumeTiming();
            stage.Run( 1 );
        }
    }
    ShutdownTaskScheduler();
}

BENCHMARK( HundredFountainsBegin )->Iterations( 20 )->UseRealTime()->Unit( benchmark::kMicrosecond );

// The aim: eight threads at least five times as fast as one.
void SteppingVisibleFountains( benchmark::State& state )
{
    OpenStudio( state.range() );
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
        FrameBlendInfo blend{ .timeStep = stage.cStep, .logicTime = std::chrono::milliseconds( 40 ) };
        for ( auto _ : state )
        {
            state.PauseTiming();
            stage.studio.backend->beginFrame();
            GetParticleBufferList().MapAll();
            memory.Reset();
            blend.logicTime += std::chrono::milliseconds( 20 );
            state.ResumeTiming();
            chunks.ForEachChunk( prepared,
                [&]( RenderableFrameSteps& steps, std::span<FrameNode> chunk ) {
                    steps.FramePrepare(
                        chunk, { &pairs[chunk.data() - prepared.data()], chunk.size() }, memory, blend );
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
