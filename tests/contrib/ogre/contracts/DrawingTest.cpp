#include "RenderSystems.h"

using namespace Ogre;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

struct Drawing : Contract
{
};

FOR_EACH_RENDER_SYSTEM( Drawing );

} // namespace

TEST_P( Drawing, ADrawArrivesWithAllThatWasBound )
{
    const float offset[] = { 1, 2, 3, 4 };
    constants->writeData( 256, sizeof( offset ), offset );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            context.beginEvent( "scene" );
            Prepare( context, target );
            context.setConstantBuffer( Stage::Vertex, constants.get(), 256, 256 );
            context.setConstantBuffer( Stage::Fragment, constants.get(), 256, 0 ); // which has none
            context.setStencilReference( 7 );
            context.render( { &triangle->vertexData, &triangle->indexData, 5 } );
            context.endEvent();
            triangle->vertexData.vertexStart = triangle->vertexData.vertexCount = 1;
            context.render( { &triangle->vertexData } );
        } );

    ASSERT_EQ( work.size(), 2u );
    EXPECT_THAT( work[0].events, ElementsAre( "scene" ) );
    EXPECT_THAT( work[0].indices, ElementsAre( 2, 1, 0 ) );
    EXPECT_THAT( work[0].vertexBuffers.at( 0 ).As<float>(), testing::ElementsAreArray( Triangle::cCorners ) );
    EXPECT_THAT( work[0].Get( "$Globals" ).As<float>(), ElementsAre( 1, 2, 3, 4 ) );
    EXPECT_EQ( work[0].Get( "map" ).resource, "map" );
    EXPECT_EQ( work[0].targets.at( 0 ).resource, "picture" );
    EXPECT_EQ( work[0].viewport, ( Gpu::Viewport{ 0, 0, 4, 4 } ) );
    EXPECT_EQ(
        std::tuple( work[0].draw.instances, work[0].stencilReference, work[0].depthTarget.has_value() ),
        std::tuple( 5u, 7u, true ) );
    EXPECT_THAT( work[1].vertexBuffers.at( 0 ).As<float>(), ElementsAre( 1, 0, 0 ) );
    EXPECT_EQ( context->getStatistics().instances, 6u );

    Submit( []( RenderContext& ) {} );
    EXPECT_EQ( context->getStatistics().instances, 0u );
}

TEST_P( Drawing, StatesThatDifferOnlyInSamplersOrFragmentProgramAreTold )
{
    PipelineStateDesc clamped( {}, {}, {}, { { .addressU = TAM_CLAMP } } );
    clamped.vertexProgram = desc.vertexProgram;
    clamped.fragmentProgram = desc.fragmentProgram;
    PipelineStateDesc plain = desc;
    plain.fragmentProgram = &AddProgram( Stage::Fragment, "float4 main() : SV_Target { return 1; }" );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            for ( const PipelineStateDesc* used : { &desc, &clamped, &plain, &desc } )
            {
                Prepare( context, target, used );
                context.render( triangle->operation );
            }
        } );
    EXPECT_NE( work.at( 0 ).Get( "mapSampler" ).descriptor.sampler,
        work.at( 1 ).Get( "mapSampler" ).descriptor.sampler );
    EXPECT_THAT( work.at( 2 ).pipeline->GetProgram( Gpu::Stage::Pixel ).needs, testing::IsEmpty() );
    EXPECT_EQ( work.at( 3 ).Get( "map" ).resource, "map" );
}

TEST_P( Drawing, VerticesMayBeMadeUp )
{
    const PipelineStateDesc madeUp =
        Describe( cFragmentSource, "float4 main( uint id : SV_VertexID ) : SV_Position { return id; }" );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Prepare( context, target );
            context.setPipelineState(
                backend->createPipelineState( madeUp, nullptr, target, RenderOperation::OT_TRIANGLE_LIST ) );
            context.render( { &triangle->vertexData } );
        } );
    EXPECT_THAT( work.at( 0 ).vertexBuffers, testing::IsEmpty() );
}

TEST_P( Drawing, WhatCannotBecomeAPipelineIsReportedOnceUntilItIsEdited )
{
    const PipelineStateDesc bent =
        Describe( cFragmentSource, "float4 main( float4 bend : TANGENT ) : SV_Position { return bend; }" );
    const auto ask = [&]
    {
        return backend->createPipelineState(
            bent, triangle->vertexData.vertexDeclaration, target, triangle->operation.operationType );
    };
    EXPECT_EQ( ask(), nullptr );
    EXPECT_EQ( ask(), nullptr );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( testing::AllOf( HasSubstr( bent.vertexProgram->getName() ),
            HasSubstr( bent.fragmentProgram->getName() ), HasSubstr( "TANGENT" ) ) ) );

    Ogre::GpuProgram& edited = *programs[programs.size() - 2];
    edited.setSource( cVertexSource );
    edited.reload();
    EXPECT_NE( ask(), nullptr );
}

TEST_P( Drawing, ProgramsThatDoNotFitEachOtherOrTheCardAreRefused )
{
    const PipelineStateDesc apart =
        Describe( "float4 main( float2 uv : TEXCOORD1 ) : SV_Target { return uv.xyxy; }" );
    EXPECT_EQ( backend->createPipelineState(
                   apart, triangle->vertexData.vertexDeclaration, target, triangle->operation.operationType ),
        nullptr );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "does not write TEXCOORD1" ) ) );

    for ( const char* source :
        { "cbuffer Second : register( b1 ) { float4 colour; } float4 main() : SV_Target "
          "{ return colour; }",
            "RWTexture2D<float4> result : register( u1 ); float4 main() : SV_Target { return result[0] = 1; "
            "}",
            "Texture2D maps[17]; float4 main() : SV_Target { return maps[16].Load( 0 ); }" } )
    {
        const HlslProgram& program = AddProgram( Stage::Fragment, source );
        EXPECT_FALSE( program.isSupported() ) << source;
        EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( program.getName() ) ) );
    }
}

TEST_P( Drawing, WhatNobodyHasSetIsPlainOrEmpty )
{
    PipelineStateDesc greedy = Describe( R"(
        Texture2D map; SamplerState first, second; float4 main( float4 at : SV_Position ) : SV_Target
        { return map.Sample( first, at.xy ) + map.Sample( second, at.xy ); } )",
        "ByteAddressBuffer list; float4 main() : SV_Position { return list.Load( 0 ); }" );
    PipelineStateDesc mirrored( {}, {}, {}, { 2, { .addressU = TAM_MIRROR } } );
    mirrored.vertexProgram = greedy.vertexProgram;
    mirrored.fragmentProgram = greedy.fragmentProgram;
    const auto work = Record(
        [&]( RenderContext& context )
        {
            for ( const PipelineStateDesc* used : { &mirrored, &greedy } )
            {
                Prepare( context, target, used );
                context.render( triangle->operation );
            }
        } );
    const auto getSampler = [&]( std::size_t draw, const char* name )
    { return work.at( draw ).Get( name ).descriptor.sampler; };
    EXPECT_NE( getSampler( 0, "second" ), getSampler( 1, "second" ) );
    EXPECT_EQ( getSampler( 1, "second" ), getSampler( 1, "first" ) );
}

TEST_P( Drawing, UnitsBeginEmptyAndEndAtSixteen )
{
    const PipelineStateDesc two =
        Describe( "Texture2D map, other; float4 main() : SV_Target { return map.Load( int3( 0, 0, 0 ) ) + "
                  "other.Load( int3( 0, 0, 0 ) ); }" );
    const auto draw = [&]( std::uint8_t unit )
    {
        return Record(
            [&]( RenderContext& context )
            {
                Prepare( context, target, &two );
                context.setTexture( unit, Stage::Fragment, map );
                context.render( triangle->operation );
            } )
            .at( 0 )
            .Get( "other" )
            .resource;
    };
    EXPECT_EQ( draw( 1 ), "map" );
    EXPECT_EQ( draw( 16 ), "" );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

TEST_P( Drawing, TheSameViewportAgainWidensTheScissor )
{
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Prepare( context, target );
            context.setScissorRect( true, 1, 1, 2, 2 );
            context.render( triangle->operation );
            Draw( context );
        } );
    EXPECT_EQ( work.at( 0 ).scissor, ( Win32::RECT{ 1, 1, 2, 2 } ) );
    EXPECT_EQ( work.at( 1 ).scissor, ( Win32::RECT{ 0, 0, 4, 4 } ) );
}

TEST_P( Drawing, TwoTexturesAreReadAndDrawnIntoByTurns )
{
    const TexturePtr other = MakeTexture( "other", TU_RENDERTARGET );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            for ( int turn = 0; turn < 4; ++turn )
            {
                Prepare( context, turn % 2 ? GetTarget( other ) : target );
                context.clearFrameBuffer(
                    FBT_COLOUR | FBT_DEPTH, ColourValue( 0, 0, 0, float( turn ) / 255 ) );
                context.setTexture( 0, Stage::Fragment, turn % 2 ? picture : other );
                context.render( triangle->operation );
            }
        } );
    for ( std::uint32_t turn = 1; turn < 4; ++turn )
        EXPECT_THAT( work.at( turn ).Get( "map" ).As<std::uint32_t>(), ElementsAre( ( turn - 1 ) << 24 ) );
}

TEST_P( Drawing, VertexProgramsReadTexturesByTurnsWithDrawingIntoThem )
{
    const TexturePtr other = MakeTexture( "other", TU_RENDERTARGET );
    const PipelineStateDesc hilly = Describe( cFragmentSource,
        "Texture2D hills; SamplerState hillSampler; float4 main( float3 place : POSITION ) : SV_Position "
        "{ return hills.SampleLevel( hillSampler, place.xy, 0 ); }" );
    const PipelineStateDesc listed =
        Describe( cFragmentSource, "ByteAddressBuffer list; float4 main( float3 place : POSITION ) : "
                                   "SV_Position { return list.Load( 0 ); }" );
    const std::uint32_t first[4] = { 42 };
    const auto counts = backend->getBufferManager().createUnorderedAccessBuffer(
        sizeof( first ), HBU_STATIC_UNORDERED_ACCESS, first );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            for ( int turn = 0; turn < 4; ++turn )
            {
                Prepare( context, turn % 2 ? GetTarget( other ) : target, &hilly );
                context.clearFrameBuffer(
                    FBT_COLOUR | FBT_DEPTH, ColourValue( 0, 0, 0, float( turn ) / 255 ) );
                context.setTexture( 0, Stage::Vertex, turn % 2 ? picture : other );
                context.render( triangle->operation );
            }
            Prepare( context, target, &listed );
            context.setUnorderedAccessBufferShaderResource( 0, Stage::Vertex, counts.get(), 0 );
            context.render( triangle->operation );
        } );
    for ( std::uint32_t turn = 1; turn < 4; ++turn )
        EXPECT_THAT( work.at( turn ).Get( "hills" ).As<std::uint32_t>(), ElementsAre( ( turn - 1 ) << 24 ) );
    EXPECT_NO_THROW( work[0].Get( "hillSampler" ) );
    EXPECT_EQ( work.at( 4 ).Get( "list" ).As<std::uint32_t>().at( 0 ), 42u );
}

TEST_P( Drawing, DepthIsReadWhileItIsTested )
{
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Prepare( context, target );
            context.clearFrameBuffer( FBT_DEPTH, ColourValue::Black, 0.25f );
            context.setRenderTarget( target, true );
            context.setTexture( 0, Stage::Fragment, target->getDepthBuffer()->getTexture() );
            context.render( triangle->operation );
            Draw( context );
        } );
    EXPECT_THAT( work.at( 0 ).Get( "map" ).As<float>(), ElementsAre( 0.25f ) );
    EXPECT_TRUE( work.at( 0 ).depthTarget->descriptor.readOnly );
    EXPECT_FALSE( work.at( 1 ).depthTarget->descriptor.readOnly );
}

TEST_P( Drawing, AMultipleTargetIsBoundWholeOrViewByView )
{
    const TexturePtr cube = MakeTexture( "cube", TU_RENDERTARGET, 4, TEX_TYPE_CUBE_MAP );
    MultiDrawTarget* both = backend->createMultiRenderTarget( "both" );
    both->bindSurface( 0, *GetTarget( picture ) );
    both->bindSurface( 2, *GetTarget( cube, 3 ) );
    backend->setDepthBufferFor( *both );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Prepare( context, both );
            context.clearFrameBuffer( FBT_COLOUR, ColourValue::Red );
            for ( const int view : { RenderContext::cAllViews, 2, 0 } )
            {
                context.setRenderTarget( both, false, view );
                context.render( triangle->operation );
            }
        } );

    std::string bound;
    for ( const Gpu::Work& draw : work )
        for ( const Gpu::Bound& surface : draw.targets )
            bound += std::to_string( surface.slot ) + surface.resource +
                     std::to_string( surface.descriptor.firstSlice ) + ' ';
    EXPECT_EQ( bound, "0picture0 2cube3 0cube3 0picture0 " );
    EXPECT_EQ( ReadFirstTexel( picture ), 0xFF0000FFu );
}

TEST_P( Drawing, ContextsRecordedInAnyOrderRunInTheGivenOne )
{
    const TexturePtr other = MakeTexture( "other", TU_RENDERTARGET );
    const auto second = backend->createRenderContext( "second" );
    for ( const bool linked : { true, false } )
    {
        Gpu::Recorder recorder;
        second->startContext();
        Prepare( *second, GetTarget( other ) );
        second->setTexture( 0, Stage::Fragment, picture );
        second->render( triangle->operation );
        second->finishDeferredContext();

        context->startContext();
        Prepare( *context, target );
        context->clearFrameBuffer( FBT_COLOUR, linked ? ColourValue::Green : ColourValue::Blue );
        context->finishDeferredContext();

        std::uint32_t texel = 0;
        map->getBuffer()->blitFromMemory(
            PixelBox( 1, 1, 1, PF_A8B8G8R8, &texel ), Box( 0, 0, 1, 1 ) ); // submitted before both
        if ( linked )
            context->prepareDependentContext( second.get() );
        backend->executeContext( std::array{ context.get(), second.get() } );
        EXPECT_THAT( recorder.Take().at( 0 ).Get( "map" ).As<std::uint32_t>(),
            ElementsAre( linked ? 0xFF00FF00 : 0xFFFF0000 ) );
    }
}

TEST_P( Drawing, ARecordingHoldsWhatItUses )
{
    Gpu::Recorder recorder;
    context->startContext();
    Draw( *context );
    context->finishDeferredContext();
    triangle.reset();
    constants.reset();
    map.reset();
    picture.reset();
    for ( int frame = 0; frame < 3; ++frame )
        backend->beginFrame();
    context->submitContext();
    backend->beginFrame();
    EXPECT_EQ( recorder.Take().at( 0 ).Get( "map" ).resource, "map" );
}

TEST_P( Drawing, ComputeProgramsWriteTexturesAndBuffers )
{
    const auto* fill = AddComputeState( R"( Texture2D map; RWTexture2D<float4> result;
        [numthreads( 1, 1, 1 )] void main( uint3 id : SV_DispatchThreadID ) { result[id.xy] = map[id.xy]; } )" );
    const auto* count = AddComputeState(
        "RWStructuredBuffer<uint> counts; [numthreads( 1, 1, 1 )] void main() { counts[0] = 1; }" );
    const PipelineStateDesc reading = Describe(
        cFragmentSource, "StructuredBuffer<uint> counts; float4 main() : SV_Position { return counts[0]; }" );
    const std::uint32_t first[4] = { 42 };
    const auto counts = backend->getBufferManager().createUnorderedAccessBuffer(
        sizeof( first ), HBU_STATIC_UNORDERED_ACCESS, first );

    const auto work = Record(
        [&]( RenderContext& context )
        {
            context.setPipelineState( fill );
            context.setTexture( 0, Stage::Compute, map );
            context.dispatchToTarget( target, 4, 4, 1 );
            context.setPipelineState( count );
            context.setUnorderedAccessBuffer( 0, Stage::Compute, counts.get(), 0 );
            context.dispatch( 1, 2, 3 );
            Prepare( context, target, &reading );
            context.setUnorderedAccessBufferShaderResource( 0, Stage::Vertex, counts.get(), 0 );
            context.render( triangle->operation );
        } );
    EXPECT_EQ( work.at( 0 ).Get( "result" ).resource, "picture" );
    EXPECT_EQ( work.at( 0 ).Get( "map" ).resource, "map" );
    EXPECT_THAT( work.at( 1 ).size, ElementsAre( 1, 2, 3 ) );
    EXPECT_EQ( work.at( 2 ).Get( "counts" ).As<std::uint32_t>().at( 0 ), 1u );
}

TEST_P( Drawing, APlaceThatTheCardDoesNotSeeIsReported )
{
    PipelineStateDesc state = Describe();
    state.vertexProgram = &AddProgram( Stage::Vertex, "float4 main() : POSITION { return 1; }" );
    EXPECT_EQ(
        backend->createPipelineState( state, nullptr, target, RenderOperation::OT_TRIANGLE_LIST ), nullptr );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "its place has to be an SV_Position" ) ) );
}

TEST_P( Drawing, AMisspeltShaderGivesOneClearLine )
{
    const HlslProgram& program =
        AddProgram( Stage::Fragment, "float4 main() : SV_Target\n{ return mispelt; }" );
    EXPECT_FALSE( program.isSupported() );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( testing::AllOf( HasSubstr( program.getName() ), HasSubstr( ":2: 'mispelt'" ) ) ) );
    DrawOnce();
}
