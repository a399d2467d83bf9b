#include <OgreHardwarePixelBuffer.h>
#include <OgreMatrix4.h>

#include <contrib/ogre/d3d12/D3D12RenderSystem.h>
#include <support/RenderRig.h>
#include <vorl/concurrent/Executor.h>

#ifdef __SANITIZE_ADDRESS__
extern "C" int __sanitizer_install_malloc_and_free_hooks(
    void ( *allocated )( const volatile void*, std::size_t ), void ( *freed )( const volatile void* ) );
#endif

using namespace Ogre;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace
{

struct D3D12Contexts
    : testing::Test
    , RenderRig
{
    D3D12Contexts()
    {
        Start( "dx12" );
        triangle = MakeTriangle( HBU_STATIC_UNORDERED_ACCESS );
        picture = MakeTexture( "picture", TU_RENDERTARGET );
    }

    void Set( RenderContext& context, const PipelineStateDesc& desc, DrawTarget* target = nullptr )
    {
        target = target ? target : GetTarget( picture );
        context.setRenderTarget( target );
        context.setPipelineState( backend->createPipelineState(
            desc, triangle->vertexData.vertexDeclaration, target, RenderOperation::OT_TRIANGLE_LIST ) );
    }

    static constexpr const char* cPlainVertexSource =
        "float4 main( float4 place : POSITION ) : SV_Position { return place; }";

    std::unique_ptr<Triangle> triangle;
    TexturePtr picture;
};

} // namespace

TEST_F( D3D12Contexts, AFullDescriptorHeapIsFollowedByAnother )
{
    const PipelineStateDesc desc =
        Describe( R"( Texture2D a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, map; SamplerState s;
        #define ADD( t ) + t.Sample( s, float2( 0, 0 ) )
        float4 main() : SV_Target { return 0 ADD(a) ADD(b) ADD(c) ADD(d) ADD(e) ADD(f) ADD(g) ADD(h) ADD(i) ADD(j) ADD(k) ADD(l) ADD(m) ADD(n) ADD(o) ADD(map); } )",
            cPlainVertexSource );
    const TexturePtr maps[] = { MakeTexture( "even" ), MakeTexture( "odd" ) };
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Set( context, desc );
            for ( UINT draw = 0; draw < D3D12Recording::cHeapSize / 16 + 2; ++draw )
            {
                context.setTexture( 15, Stage::Fragment, maps[draw % 2] );
                context.render( triangle->operation );
            }
        } );
    EXPECT_EQ( work.front().Get( "map" ).resource, "even" );
    EXPECT_EQ( work.back().Get( "map" ).resource, "odd" );
}

TEST_F( D3D12Contexts, AVertexProgramsBuffersFollowItsTextures )
{
    const PipelineStateDesc desc = Describe( "float4 main() : SV_Target { return 1; }",
        "Texture2D heights; ByteAddressBuffer bones; float4 main() : SV_Position { return heights.Load( "
        "int3( 0, 0, 0 ) ) + bones.Load( 0 ); }" );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Set( context, desc );
            context.setTexture( 0, Stage::Vertex, MakeTexture( "hills" ) );
            context.setVertexBufferShaderResource( 0, Stage::Vertex, &triangle->GetVertices(), 12 );
            context.setVertexBufferShaderResource(
                1, Stage::Vertex, &triangle->GetVertices(), 0 ); // which it lacks
            context.render( triangle->operation );
        } );
    EXPECT_EQ( work.at( 0 ).Get( "heights" ).resource, "hills" );
    EXPECT_EQ( work.at( 0 ).Get( "bones" ).As<float>().at( 0 ), 1 );
}

TEST_F( D3D12Contexts, WhatStaysBoundReturnsToItsStateAndWritesStayInOrder )
{
    const PipelineStateDesc desc = Describe( cFragmentSource, cPlainVertexSource );
    const auto* skin = AddComputeState(
        "RWByteAddressBuffer result; [numthreads( 1, 1, 1 )] void main() { result.Store( 0, 1 ); }" );
    const TexturePtr rates = MakeTexture( "rates" );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Set( context, desc );
            context.setShadingRateImage( rates );
            context.render( triangle->operation );
            context.setPipelineState( skin );
            for ( const bool noBarrier : { false, true, false } )
            {
                context.setVertexBufferUnorderedAccess(
                    0, Stage::Compute, &triangle->GetVertices(), 0, noBarrier );
                context.dispatch( 1, 1, 1 );
            }
            Set( context, desc );
            context.prepareRenderTargetRead( GetTarget( picture ) );
            context.setShadingRateEnabled( false );
            context.render( triangle->operation );
        } );
    EXPECT_EQ( card.writeBarriers, 1u );
    EXPECT_EQ( work.front().shadingRateImage, "rates" );
    EXPECT_EQ( work.back().shadingRateImage, "" );
}

TEST_F( D3D12Contexts, ADynamicBuffersNewCopyIsBoundWithinARecording )
{
    triangle = MakeTriangle( HBU_DYNAMIC_DISCARDABLE );
    const PipelineStateDesc desc = Describe( cFragmentSource, cPlainVertexSource );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Set( context, desc );
            for ( float mark = 0; mark < 3; ++mark )
            {
                triangle->GetVertices().writeData( 0, sizeof( mark ), &mark );
                context.render( triangle->operation );
            }
        } );
    for ( int draw = 0; draw < 3; ++draw )
        EXPECT_EQ( work.at( draw ).vertexBuffers[0].As<float>()[0], float( draw ) );
}

TEST_F( D3D12Contexts, APictureIsWrittenWithoutWaitingForTheCard )
{
    const PipelineStateDesc desc = Describe( cFragmentSource, cPlainVertexSource );
    const TexturePtr film = MakeTexture( "film", TU_DYNAMIC, 1 );
    machine.SetPace( Gpu::Pace::Held );
    for ( std::uint32_t texel : { 1, 2 } )
        film->getBuffer()->blitFromMemory( PixelBox( 1, 1, 1, PF_A8B8G8R8, &texel ) );
    machine.SetPace( Gpu::Pace::OnDemand );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Set( context, desc );
            context.setTexture( 0, Stage::Fragment, film );
            context.render( triangle->operation );
        } );
    EXPECT_THAT( work.at( 0 ).Get( "map" ).As<std::uint32_t>(), ElementsAre( 2 ) );
}

TEST_F( D3D12Contexts, AWindowChangesItsSizeUnderARecording )
{
    DrawWindow* window = OpenWindow( 8, 8 );
    for ( const bool changes : { true, false } )
    {
        Submit(
            [&]( RenderContext& context )
            {
                context.setRenderTarget( window );
                context.clear( FBT_COLOUR | FBT_DEPTH );
                context.restoreRenderTarget( window );
                if ( changes )
                    window->setSize( 1, 1 ), window->applyWishes();
            } );
        std::uint32_t pixel = 1;
        window->copyContentsToMemory( PixelBox( 1, 1, 1, PF_A8B8G8R8, &pixel ) );
        EXPECT_EQ( pixel, changes ? 0 : 0xCDCDCDCD );
        window->swapBuffers( changes );
        EXPECT_EQ( card.lastPresentFlags, changes ? 0 : DXGI_PRESENT_ALLOW_TEARING );
    }
    EXPECT_THAT( [&] { context->prepareRenderTargetWrite( window ); },
        ThrowsMessage<AbortReported>( "RTT_WINDOW not supported for Compute Dispatch" ) );
}

TEST_F( D3D12Contexts, AWindowThatChangesTakesOnlyItsOwnRecordingsAlong )
{
    DrawWindow* window = OpenWindow( 8, 8 );
    const PipelineStateDesc desc = Describe( cFragmentSource, cPlainVertexSource );
    const auto before = backend->createRenderContext( "before" ),
               after = backend->createRenderContext( "after" );
    const std::vector<RenderContext*> order{ before.get(), context.get(), after.get() };
    Gpu::Recorder recorder;
    for ( RenderContext* each : order )
    {
        each->startContext();
        Set( *each, desc, each == context.get() ? window : nullptr );
        each->render( triangle->operation );
    }
    context->restoreRenderTarget( window );
    before->prepareDependentContext( context.get() );
    context->prepareDependentContext( after.get() );
    window->setSize( 4, 4 );
    window->applyWishes();
    backend->executeContext( order );
    window->swapBuffers( 0 );

    std::vector<std::string> targets;
    for ( const Gpu::Work& work : recorder.Take() )
        if ( work.kind == Gpu::Work::Draw )
            targets.push_back( work.targets.at( 0 ).resource );
    EXPECT_THAT( targets, ElementsAre( "picture", "picture" ) );
}

TEST_F( D3D12Contexts, AFocusThatIsBackAtOnceBringsTheDisplayBack )
{
    DrawWindow* window = OpenWindow( 8, 8, true );
    Win32::SetFocus( windowHandle );
    window->notifyFocusGained();
    backend->beginFrame();
    Win32::SetFocus( nullptr );
    window->swapBuffers( 0 ); // notices it first
    Win32::SetFocus( windowHandle );
    window->notifyFocusLost();
    window->notifyFocusGained();
    window->swapBuffers( 0 );
    reports.TakeLines();
    backend->beginFrame();
    EXPECT_THAT( reports.TakeLines(), ElementsAre( "RenderWindow focus gain" ) );
}

TEST_F( D3D12Contexts, ABuildThatNeverRanIsAskedForAgainAndIsNoUpdate )
{
    DrawWindow* window = OpenWindow( 8, 8 );
    RenderBufferManager& buffers = backend->getBufferManager();
    const auto result = buffers.createUnorderedAccessBuffer( 256, HBU_STATIC_ACCELERATION_STRUCTURE );
    const auto scratch = buffers.createUnorderedAccessBuffer( 256, HBU_STATIC_UNORDERED_ACCESS );
    const auto bottom =
        backend->getAccelerationStructureManager().createBottomLevel( result.get(), 0, scratch.get(), 0 );
    const auto build = [&]( RenderContext& context )
    {
        EXPECT_TRUE( bottom->needsBuild() );
        bottom->setNeedsBuild( false );
        context.buildBottomLevelAccelerationStructure( bottom.get(), triangle->vertexData, nullptr );
    };

    // It goes with a window's frame, and so does the update that counts on it.
    const auto next = backend->createRenderContext( "next" );
    context->startContext();
    build( *context );
    context->setRenderTarget( window );
    next->startContext();
    next->buildBottomLevelAccelerationStructure( bottom.get(), triangle->vertexData, nullptr );
    window->setSize( 4, 4 );
    window->applyWishes();
    backend->executeContext( std::vector{ context.get(), next.get() } );

    context->startContext(); // one that is never submitted
    build( *context );

    EXPECT_EQ( Record( build ).at( 0 ).build.source, 0u );
    context->startContext();
    EXPECT_FALSE( bottom->needsBuild() );
}

TEST_F( D3D12Contexts, TheStencilStaysWritableWhileDepthIsRead )
{
    DrawTarget* target = backend->getDrawTarget( *picture );
    target->setStencilWanted( true );
    const PipelineStateDesc desc = Describe( cFragmentSource, cPlainVertexSource );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Set( context, desc );
            context.render( triangle->operation );
            context.setRenderTarget( target, true );
            context.setTexture( 0, Stage::Fragment, target->getDepthBuffer()->getTexture() );
            context.render( triangle->operation );
        } );
    EXPECT_TRUE( target->getDepthBuffer()->hasStencil() );
    EXPECT_EQ( work.at( 1 ).Get( "map" ).resource, work.at( 1 ).depthTarget->resource );
    EXPECT_THAT( machine.TakeComplaints(), testing::IsEmpty() ); // of a barrier that takes the stencil along
}

TEST_F( D3D12Contexts, ASurfaceThatATextureLacksIsNull )
{
    EXPECT_NE( picture->getBuffer( 0, 0 ), nullptr );
    EXPECT_EQ( picture->getBuffer( 0, 1 ), nullptr );
    EXPECT_EQ( picture->getBuffer( 1, 0 ), nullptr );
}

TEST_F( D3D12Contexts, DiscardingATargetsBuffersWaitsForTheirWriters )
{
    const auto buffer =
        backend->getBufferManager().createUnorderedAccessBuffer( 4, HBU_STATIC_UNORDERED_ACCESS );
    MultiDrawTarget* target = backend->createMultiRenderTarget( "several" );
    target->bindBuffer( 0, buffer.get() );
    const auto* fill = AddComputeState(
        "RWByteAddressBuffer result; [numthreads( 1, 1, 1 )] void main() { result.Store( 0, 1 ); }" );
    Record(
        [&]( RenderContext& context )
        {
            context.setPipelineState( fill );
            context.dispatchToTarget( target, 1, 1, 1 );
            context.setRenderTarget( target );
            context.clear( FBT_COLOUR );
        } );
    EXPECT_EQ( card.writeBarriers, 1u );
}

#ifdef __SANITIZE_ADDRESS__ // whose heap tells of every block
TEST_F( D3D12Contexts, AFrameAllocatesNothingOnceBothSetsOfMemoryHaveBeenUsed )
{
    static thread_local int t_allocations = 0;
    [[maybe_unused]] static const int s_installed = __sanitizer_install_malloc_and_free_hooks(
        []( const volatile void*, std::size_t ) { ++t_allocations; }, []( const volatile void* ) {} );
    Vorl::InitTaskScheduler();
    static_cast<D3D12RenderSystem&>( *backend )
        .getGpu()
        .getResidencyManager()
        .setClock( [] { return std::chrono::seconds(); } ); // no log
    const PipelineStateDesc desc = Describe( cFragmentSource, cPlainVertexSource );
    const TexturePtr map = MakeTexture( "map" );
    const auto allocationsIn = [&]( int frames )
    {
        const int before = t_allocations;
        while ( frames-- > 0 )
        {
            backend->beginFrame();
            context->startContext();
            Set( *context, desc );
            context->setTexture( 0, Stage::Fragment, map );
            context->render( triangle->operation );
            context->finishDeferredContext();
            backend->executeContext( std::array{ context.get() } );
            context->waitContext();
            context->recycleContext();
        }
        return t_allocations - before;
    };
    EXPECT_GT( allocationsIn( 4 ), 0 );
    EXPECT_EQ( allocationsIn( 50 ), 0 );
    Vorl::ShutdownTaskScheduler();
}
#endif

TEST_F( D3D12Contexts, OnlyStructuresInSharedMemoryAreUpdated )
{
    AccelerationStructureManager& structures = backend->getAccelerationStructureManager();
    const auto result =
        backend->getBufferManager().createUnorderedAccessBuffer( 500, HBU_STATIC_ACCELERATION_STRUCTURE );
    const auto scratch =
        backend->getBufferManager().createUnorderedAccessBuffer( 500, HBU_STATIC_UNORDERED_ACCESS );
    const auto shared = structures.createBottomLevel( result.get(), 256, scratch.get(), 256 );
    const auto own = structures.createBottomLevel( triangle->vertexData, nullptr );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            for ( const auto& structure : { shared, shared, own, own } )
                context.buildBottomLevelAccelerationStructure(
                    structure.get(), triangle->vertexData, nullptr );
        } );
    std::vector<std::pair<unsigned, bool>> builds;
    for ( const Gpu::Work& each : work )
        builds.emplace_back( each.build.flags, each.build.source == each.build.result );
    EXPECT_THAT( builds, ElementsAre( std::pair( 0x9, false ), std::pair( 0x29, true ),
                             std::pair( 0x8, false ), std::pair( 0x8, false ) ) );

    D3D12_RAYTRACING_INSTANCE_DESC instance;
    EXPECT_EQ(
        own->writeInstanceDesc( &instance, 0x1234567, *shared, Affine3::getTrans( 7, 8, 9 ), 3, 0x5A ), 64u );
    EXPECT_EQ(
        std::tuple( UINT( instance.InstanceID ), UINT( instance.InstanceMask ), UINT( instance.Flags ) ),
        std::tuple( 0x234567u, 0x5Au, 9u ) );
    EXPECT_EQ( instance.Transform[2][3], 9 );
    EXPECT_EQ( instance.AccelerationStructure, work[0].build.result );

    // More geometry takes new memory.
    own->setNeedsBuild( false );
    triangle->vertexData.vertexCount = 300;
    own->updateGeometry( triangle->vertexData, nullptr );
    own->writeInstanceDesc( &instance, 0, *own, Affine3::IDENTITY, 0, 0 );
    EXPECT_TRUE( own->needsBuild() );
    EXPECT_NE( instance.AccelerationStructure, work[3].build.result );
}

TEST_F( D3D12Contexts, AnUnknownShaderKeyIsReportedAndWritesZeros )
{
    const auto* state =
        AddComputeState( "[shader( \"raygeneration\" )] void raygeneration() {}", Stage::RayTracing );
    std::string record( 33, 'x' );
    EXPECT_EQ( context->writeShaderIdentifier( record.data(), state, 0x689219D9 ), 32u );
    EXPECT_EQ( record, std::string( 32, '\0' ) + 'x' );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "no shader with the key" ) ) );
}

TEST_F( D3D12Contexts, WhatTheCardRefusesIsReportedAndOnlyALostOneEndsTheProgram )
{
    machine.Fail( "D3D12SerializeRootSignature", E_FAIL );
    EXPECT_EQ( AddComputeState( "[numthreads( 1, 1, 1 )] void main() {}" ), nullptr );
    EXPECT_THAT(
        reports.TakeAssertions(), ElementsAre( HasSubstr( "Cannot assemble D3D12 high-level shader " ) ) );

    PipelineStateDesc misplaced;
    misplaced.vertexProgram = misplaced.fragmentProgram =
        &AddProgram( Stage::Vertex, "float4 main() : SV_Position { return 1; }" );
    const auto ask = [&]( DrawOperation::Type type )
    { return backend->createPipelineState( misplaced, nullptr, nullptr, type ); };
    EXPECT_EQ( ask( RenderOperation::OT_LINE_LIST ), nullptr );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( HasSubstr( "The card refuses these programs together (0x80070057)" ) ) );
    machine.Lose( card );
    EXPECT_THROW( ask( RenderOperation::OT_POINT_LIST ), AbortReported );
    EXPECT_EQ( machine.TakeComplaints().size(), 1u );
}
