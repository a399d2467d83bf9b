#pragma once

#include <benchmark/benchmark.h>

#include <OgreLogManager.h>
#include <OgreRoot.h>
#include <OgreTextureManager.h>

#include <contrib/ogre/render/HlslProgram.h>
#include <contrib/ogre/render/RenderBackend.h>
#include <platform/gpu/Machine.h>
#include <vorl/memory/GlobalAllocator.h>

/// What both render systems are measured with: 100,000 draws, a tenth of them with another texture.
namespace Ogre::RecordedDraws
{

using Stage = Vorl::ProgramStage;

constexpr int cDraws = 100000;
constexpr int cDrawsPerTexture = 10;
constexpr std::size_t cTextures = 500;

inline const HlslProgram* MakeProgram( GpuProgramType type, const char* target, const char* source )
{
    const auto program =
        HighLevelGpuProgramManager::getSingleton().createProgram( target, RGN_DEFAULT, "hlsl", type );
    program->setSource( source );
    program->setParameter( "target", target );
    program->load();
    return static_cast<const HlslProgram*>( program.get() );
}

inline std::int64_t CountBlocks()
{
    Vorl::AllocatorStats stats;
    Vorl::GetGlobalAllocator().GetStats( stats );
    return stats.totalBlocks;
}

struct Scene
{
    explicit Scene( const char* renderSystem )
    {
        Gpu::GetMachine().draws = false;
        logs.createLog( "", true, false, true );
        root.emplace( "", "", "" );
        backend = RenderBackend::create( renderSystem );
        backend->initialise();
        context = backend->createRenderContext( "benchmark" );

        const auto makeTexture = []( const String& name, int usage )
        {
            return TextureManager::getSingleton().createManual(
                name, RGN_DEFAULT, TEX_TYPE_2D, 4, 4, 0, PF_A8B8G8R8, usage );
        };
        for ( std::size_t index = 0; index < cTextures; ++index )
            textures.push_back( makeTexture( std::to_string( index ), TU_STATIC ) );
        target = backend->getDrawTarget( *makeTexture( "picture", TU_RENDERTARGET ) );
        target->setDepthBufferPool( DrawTarget::cNoDepth );

        RenderBufferManager& buffers = backend->getBufferManager();
        vertexData.emplace().vertexDeclaration->addElement( 0, 0, VET_FLOAT3, VES_POSITION );
        vertexData->vertexBufferBinding->setBinding( 0, buffers.createVertexBuffer( 12, 3, HBU_GPU_ONLY ) );
        indexData.indexBuffer = buffers.createIndexBuffer( HardwareIndexBuffer::IT_16BIT, 3, HBU_GPU_ONLY );
        vertexData->vertexCount = indexData.indexCount = 3;
        operation = { &*vertexData, &indexData };

        PipelineStateDesc desc;
        desc.vertexProgram = MakeProgram( GPT_VERTEX_PROGRAM, "vs_5_0",
            "float4 main( float4 place : POSITION ) : SV_Position { return place; }" );
        desc.fragmentProgram = MakeProgram( GPT_FRAGMENT_PROGRAM, "ps_5_0",
            "Texture2D map; float4 main() : SV_Target { return map.Load( int3( 0, 0, 0 ) ); }" );
        pipeline = backend->createPipelineState(
            desc, vertexData->vertexDeclaration, target, operation.operationType );
    }

    /// Only `draw` is timed. Both sets of the context's memory have been used before that.
    template<class Draw>
    void Measure( benchmark::State& state, Draw draw )
    {
        const auto begin = [&]
        {
            backend->beginFrame();
            context->startContext();
            context->setRenderTarget( target );
            context->setPipelineState( pipeline );
            context->render( operation );
        };
        const auto end = [&]
        {
            context->finishDeferredContext();
            context->submitContext();
            context->waitContext();
        };
        for ( int frame = 0; frame < 2; ++frame )
            begin(), draw(), end();

        const std::int64_t blocks = CountBlocks();
        for ( auto _ : state )
        {
            state.PauseTiming();
            begin();
            state.ResumeTiming();
            draw();
            state.PauseTiming();
            end();
            state.ResumeTiming();
        }
        const std::int64_t newBlocks = CountBlocks() - blocks;
        state.counters["new blocks"] = double( newBlocks );
        if ( !Gpu::GetMachine().TakeComplaints().empty() )
            state.SkipWithError( "The card has complained" );
    }

    LogManager logs;
    std::optional<Root> root;
    std::unique_ptr<RenderBackend> backend;
    std::unique_ptr<RenderContext> context;
    std::vector<TexturePtr> textures;
    DrawTarget* target;
    std::optional<VertexData> vertexData;
    IndexData indexData;
    DrawOperation operation;
    const PipelineState* pipeline;
};

inline void DrawsThroughAContext( benchmark::State& state, const char* renderSystem )
{
    Scene scene( renderSystem );
    RenderContext& context = *scene.context;
    scene.Measure( state,
        [&]
        {
            for ( int draw = 0; draw < cDraws; ++draw )
            {
                if ( draw % cDrawsPerTexture == 0 )
                    context.setTexture(
                        0, Stage::Fragment, scene.textures[draw / cDrawsPerTexture % cTextures] );
                context.render( scene.operation );
            }
        } );
}

} // namespace Ogre::RecordedDraws
