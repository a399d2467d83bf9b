#include <OgreMatrix4.h>

#include <contrib/ogre/d3d12/D3D12RenderSystem.h>
#include <support/RenderRig.h>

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
                    window->setSize( 1, 1 );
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

TEST_F( D3D12Contexts, ARootSignatureThatIsRefusedThrowsAndIsTriedAgain )
{
    const HlslProgram& program = AddProgram( Stage::Compute, "[numthreads( 1, 1, 1 )] void main() {}" );
    machine.Fail( "D3D12SerializeRootSignature", E_FAIL );
    EXPECT_THAT( [&] { backend->createPipelineState( PipelineStateDesc(), program ); },
        ThrowsMessage<RenderingAPIException>(
            HasSubstr( "Cannot assemble D3D12 high-level shader program 0 Errors:\n" ) ) );
    EXPECT_NE( backend->createPipelineState( PipelineStateDesc(), program ), nullptr );
}
