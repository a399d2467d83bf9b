#include "RayScene.h"
#include "RenderSystems.h"

#include <barrier>
#include <thread>

#include <contrib/ogre/d3d12/D3D12RenderSystem.h>
#include <vorl/concurrent/Executor.h>

using namespace Ogre;
using testing::ElementsAre;

namespace
{

struct Frames : Contract
{
    Frames() { Vorl::InitTaskScheduler(); }

    ~Frames() override { Vorl::ShutdownTaskScheduler(); }
};

FOR_EACH_RENDER_SYSTEM( Frames );

} // namespace

TEST_P( Frames, RaysFindWhatTheirRecordsName )
{
    if ( !backend->getCapabilities().rayTracing )
    {
        EXPECT_EQ( backend->getAccelerationStructureManager().createTopLevel( 1 ), nullptr );
        return;
    }
    RayScene scene( *this );
    const auto work =
        Record( [&]( RenderContext& context ) { scene.Trace( context, *triangle, map, target ); } );

    ASSERT_EQ( work.size(), 3u );
    EXPECT_EQ( work[0].buildInput.size(), sizeof( Triangle::cCorners ) );
    EXPECT_EQ( work[1].kind, Gpu::Work::TopLevelBuild );
    EXPECT_THAT( work[2].size, ElementsAre( 4, 2, 1 ) );
    EXPECT_EQ( work[2].records.at( 2 ).program, "hitgroupAlphaTest" );
    EXPECT_EQ( work[2].Get( "result" ).resource, "picture" );
    EXPECT_EQ( work[2].Get( "cutout" ).resource, "map" );
    EXPECT_EQ( work[2].Get( "scene" ).descriptor.address, work[1].build.result );
    EXPECT_THAT( work[2].Get( "indices" ).As<std::uint16_t>(), ElementsAre( 2, 1, 0 ) );
}

TEST_P( Frames, EightThreadsDrawAThousandWhileEverythingChanges )
{
    constexpr int cThreads = 8;
    constexpr int cFrames = 1000;
    int frame = 0;
    auto* const explicitSystem = dynamic_cast<D3D12RenderSystem*>( backend.get() );
    if ( explicitSystem ) // a minute a frame, so that textures grow stale
        explicitSystem->getGpu().getResidencyManager().setClock(
            [&frame] { return std::chrono::minutes( frame ); } );

    DrawWindow* window = OpenWindow( 16, 16 );
    std::optional<RayScene> rays;
    if ( backend->getCapabilities().rayTracing )
        rays.emplace( *this );
    const TexturePtr shadows = MakeTexture( "shadows", TU_RENDERTARGET | TU_UAV );
    std::vector<TexturePtr> maps;
    for ( int index = 0; index < 40; ++index )
        maps.push_back( MakeTexture( "map", TU_STATIC, 64 ) );
    const std::uint64_t budget = card.localUsage * 2;
    card.nonLocalBudget = 0;

    std::vector<std::unique_ptr<RenderContext>> contexts;
    std::vector<RenderContext*> order;
    for ( int thread = 0; thread < cThreads; ++thread )
        order.push_back( contexts.emplace_back( backend->createRenderContext( "worker" ) ).get() );
    const auto getColour = [&frame] { return ColourValue( float( frame % 256 ) / 255, 1, 0 ); };

    const auto record = [&]( int thread )
    {
        RenderContext& context = *order[thread];
        const float own[4] = { float( thread ) };
        const auto constants = backend->getBufferManager().createUniformBuffer( 256 );
        constants->writeData( 0, sizeof( own ), own );
        context.startContext();
        if ( rays && thread == 1 )
            rays->Trace( context, *triangle, maps[frame % maps.size()], backend->getDrawTarget( *shadows ) );
        for ( DrawTarget* into : { target, static_cast<DrawTarget*>( window ) } )
        {
            Prepare( context, into );
            if ( thread == 0 )
                context.clearFrameBuffer( FBT_COLOUR | FBT_DEPTH, getColour() );
            context.setConstantBuffer( Stage::Vertex, constants.get(), 256, 0 );
            context.setTexture( 0, Stage::Fragment,
                into == target ? maps[( frame + thread ) % maps.size()]
                : thread % 2   ? picture
                               : shadows );
            context.render( triangle->operation );
        }
        if ( thread == cThreads - 1 )
            context.restoreRenderTarget( window );
        context.finishDeferredContext();
    };

    std::barrier step( cThreads + 1 );
    std::vector<std::jthread> threads;
    for ( int thread = 0; thread < cThreads; ++thread )
        threads.emplace_back(
            [&, thread]
            {
                for ( int count = 0; count < cFrames; ++count )
                {
                    step.arrive_and_wait();
                    record( thread );
                    step.arrive_and_wait();
                }
            } );

    Gpu::Recorder recorder;
    for ( ; frame < cFrames; ++frame )
    {
        if ( frame % 13 == 0 )
            window->setSize( 8 + frame % 17, 8 + frame % 5 );
        backend->beginFrame();
        card.localBudget = budget - budget * 9 / 10 * frame / ( cFrames - 1 );
        if ( frame % 50 == 0 )
            triangle = MakeTriangle( frame % 100 ? HBU_DYNAMIC_DISCARDABLE : HBU_GPU_ONLY );
        if ( const float mark = float( frame ); frame % 100 >= 50 || frame % 10 == 0 )
            triangle->GetVertices().writeData( 0, sizeof( mark ), &mark );
        if ( frame % 7 == 0 )
            maps[frame % maps.size()] = MakeTexture( "map", TU_STATIC, 64 );
        if ( std::uint32_t texel = 0; frame % 31 == 0 )
            maps[( frame + 20 ) % maps.size()]->getBuffer()->blitFromMemory(
                PixelBox( 1, 1, 1, PF_A8B8G8R8, &texel ), Box( 0, 0, 1, 1 ) );

        step.arrive_and_wait();
        step.arrive_and_wait();
        for ( int thread = 1; thread < cThreads; ++thread )
            order[thread - 1]->prepareDependentContext( order[thread] );
        backend->executeContext( order );
        for ( RenderContext* context : order )
            context->recycleContext();

        if ( frame % 111 == 0 )
        {
            std::vector<std::uint32_t> pixels( window->getWidth() * window->getHeight() );
            window->copyContentsToMemory(
                PixelBox( window->getWidth(), window->getHeight(), 1, PF_A8R8G8B8, pixels.data() ) );
            const std::uint32_t colour = 0xFF00FF00 | frame % 256 << 16;
            EXPECT_THAT( pixels, testing::Each( testing::AnyOf( colour, 0u ) ) ) << frame; // maps are black
            EXPECT_THAT( pixels, testing::Contains( colour ) ) << frame;
        }
        window->swapBuffers( 0 );
    }

    // Every draw has had its own thread's constants and its own frame's vertices.
    int draws = 0;
    int wrong = 0;
    for ( const Gpu::Work& work : recorder.Take() )
        if ( work.kind == Gpu::Work::Draw )
        {
            const int number = draws / 2 / cThreads;
            wrong += work.Get( "$Globals" ).As<float>()[0] != float( draws / 2 % cThreads );
            wrong += work.vertexBuffers[0].As<float>()[0] !=
                     float( number % 100 >= 50 ? number : number / 10 * 10 );
            ++draws;
        }
    EXPECT_EQ( draws, 2 * cThreads * cFrames );
    EXPECT_EQ( wrong, 0 );
    EXPECT_EQ( card.restorations > 100, explicitSystem != nullptr );
}
