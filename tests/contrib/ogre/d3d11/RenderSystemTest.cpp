#include "D3D11Rig.h"

#include <thread>

#include <OgreDefaultHardwareBufferManager.h>

using namespace Ogre;
using namespace testing;

namespace
{

struct D3D11RenderSystemTest : D3D11Rig
{
    /// All that the card has found in three draws, but for addresses and the names of buffers.
    std::string DescribeFrame( std::string_view renderSystem )
    {
        Begin( renderSystem );
        DrawWindow* window = OpenWindow( 10, 10 );
        const std::uint32_t red = 0xFF0000FF;
        const TexturePtr map = MakeTexture( "map", TU_STATIC, 1 );
        map->getBuffer()->blitFromMemory(
            PixelBox( 1, 1, 1, PF_A8B8G8R8, const_cast<std::uint32_t*>( &red ) ) );
        PipelineStateDesc blended( { SBF_SOURCE_ALPHA, SBF_ONE }, { PM_SOLID, CULL_NONE, 2 },
            { .stencil = true, .stencilPass = StencilAction::Replace }, { { .addressU = TAM_MIRROR } } );
        blended.vertexProgram = desc.vertexProgram;
        blended.fragmentProgram = desc.fragmentProgram;

        const bool ranges = backend->getCapabilities().constantBufferOffsets;
        std::vector<HardwareUniformBufferSharedPtr> constants(
            3, backend->getBufferManager().createUniformBuffer( 768, HBU_GPU_ONLY ) );
        const auto work = Record(
            [&]( RenderContext& context )
            {
                context.setTexture( 0, Stage::Fragment, map );
                for ( std::size_t draw = 0; draw < 3; ++draw )
                {
                    if ( !ranges )
                        constants[draw] = backend->getBufferManager().createUniformBuffer( 16, HBU_GPU_ONLY );
                    const float value = float( draw + 1 );
                    constants[draw]->writeData( ranges ? draw * 256 : 0, sizeof( value ), &value );
                    if ( draw == 1 )
                        desc = blended;
                    Prepare( context, draw < 2 ? GetTarget( picture ) : static_cast<DrawTarget*>( window ) );
                    context.setStencilReference( std::uint32_t( draw ) );
                    context.setConstantBuffer(
                        Stage::Vertex, constants[draw].get(), 16, ranges ? draw * 256 : 0 );
                    context.render( { &triangle->vertexData, draw ? &triangle->indexData : nullptr,
                        std::uint16_t( draw + 1 ) } );
                }
                context.restoreRenderTarget( window );
            } );
        End();

        std::string text;
        for ( const Gpu::Work& draw : work )
        {
            const Gpu::FixedState& fixed = draw.pipeline->fixed;
            text +=
                PrintToString( std::tuple( draw.vertexBuffers.at( 0 ).As<float>(), draw.indices,
                    draw.draw.count, draw.draw.instances, draw.topology, draw.Get( "$Globals" ).As<float>(),
                    draw.Get( "map" ).As<unsigned>(), draw.Get( "mapSampler" ).descriptor.sampler.addressing,
                    draw.targets.at( 0 ).resource, draw.depthTarget.has_value(), draw.viewport.width,
                    draw.scissor.right, draw.stencilReference, fixed.blending, fixed.colour.source,
                    fixed.cullMode, fixed.depthBias, fixed.stencilWriteMask ) ) +
                '\n';
        }
        return text;
    }
};

} // namespace

TEST_F( D3D11RenderSystemTest, OldAndNewCardsDrawWhatDirect3D12Draws )
{
    const std::string expected = DescribeFrame( "dx12" );
    EXPECT_EQ( std::ranges::count( expected, '\n' ), 3 );
    EXPECT_EQ( DescribeFrame( "dx11" ), expected );
    card.driverCommandLists = false;
    machine.Withhold( "ID3D11Device2" );
    EXPECT_EQ( DescribeFrame( "dx11" ), expected );
    EXPECT_THAT( reports.TakeLines(), Contains( "D3D11RenderContext : Command list emulation active" ) );
    card.direct3D11_1 = card.constantBufferOffsets = false;
    machine.Withhold( "ID3D11Device1" );
    machine.Withhold( "IDXGIFactory2" );
    EXPECT_EQ( DescribeFrame( "dx11" ), expected );
}

TEST_F( D3D11RenderSystemTest, TakesTheNamedCardIfItWillDo )
{
    card.vendorId = 0x1002;
    Gpu::Card& second = machine.cards.emplace_back();
    second.name = L"Second";
    second.dedicatedMemory /= 2;
    const auto choose = [&]( const char* index )
    {
        backend.reset();
        backend = RenderBackend::create( "dx11" );
        backend->setConfigOption( "adapter_name", "Second" );
        backend->setConfigOption( "adapter_index", index );
        backend->initialise();
        return backend->getCapabilities().deviceName;
    };
    EXPECT_EQ( choose( "1" ), "Second" );
    EXPECT_EQ( choose( "-1" ), "Software GPU" );
    second.direct3D11 = false;
    EXPECT_EQ( choose( "1" ), "Software GPU" );
    EXPECT_EQ( backend->getCapabilities().driverVersion.toString(), "1.2.3.4" );
    EXPECT_EQ( OpenWindow( 8, 8 )->getDepthBuffer()->getFormat(), DXGI_FORMAT_D32_FLOAT_S8X24_UINT );
}

TEST_F( D3D11RenderSystemTest, EndsTheProgramWithoutACard )
{
    card.direct3D11 = false;
    const auto tell = []( const Vorl::Report& report, void* ) { std::fputs( report.text, stderr ); };
    EXPECT_EXIT( ( Vorl::AddReportListener( tell, nullptr ), Start( "dx11" ) ), ExitedWithCode( 255 ),
        "feature level: 11.0" );
}

TEST_F( D3D11RenderSystemTest, ARemovedDeviceGivesOneClearLineWhoeverNotices )
{
    Begin();
    DrawWindow* window = OpenWindow( 8, 8 );
    machine.Lose( card );
    const std::string line = "D3DDevice error: device lost: 0x887A0006";
    EXPECT_EQ( Catch( [&] { window->swapBuffers( 0 ); } ), line );
    EXPECT_EQ( Catch( [&] { Submit( []( RenderContext& ) {} ); } ), line );
    EXPECT_EQ( Catch( [&] { MakeTriangle(); } ), line );
    window->setSize( 9, 9 );
    EXPECT_EQ( Catch( [&] { window->applyWishes(); } ),
        "D3D11 device error: 0x887A0006, application needs to be restarted!" );
}

TEST_F( D3D11RenderSystemTest, AWindowHasItsOwnDepthAlsoToReadAndTellsOfAFailedReadBack )
{
    Begin();
    DrawWindow* window = OpenWindow( 4, 4 );
    picture = MakeTexture( "of the same size", TU_RENDERTARGET );
    EXPECT_NE( GetTarget( picture )->getDepthBuffer(), window->getDepthBuffer() );
    const auto work = Record(
        [&]( RenderContext& context )
        {
            Prepare( context, window, true );
            context.render( triangle->operation );
        } );
    EXPECT_TRUE( work.at( 0 ).depthTarget.value().descriptor.readOnly );

    std::uint32_t pixels[16];
    machine.Fail( "Map", E_OUTOFMEMORY );
    EXPECT_THAT( Catch(
                     [&] {
                         window->copyContentsToMemory( { 4, 4, 1, PF_A8B8G8R8, pixels } );
                     } ),
        HasSubstr( "D3D11 device cannot map 2D texture" ) );
}

TEST_F( D3D11RenderSystemTest, CopiesBuffersFromTheCardAndFromMemory )
{
    Begin();
    DefaultHardwareIndexBuffer inMemory( HardwareIndexBuffer::IT_16BIT, 2, HBU_CPU_ONLY );
    inMemory.writeData( 0, 4, "wxyz" );
    const auto onCard = backend->getBufferManager().createVertexBuffer( 4, 1, HBU_GPU_ONLY, false, "1234" );
    for ( const bool shadowed : { false, true } )
    {
        const auto indices = backend->getBufferManager().createIndexBuffer(
            HardwareIndexBuffer::IT_16BIT, 3, HBU_GPU_ONLY, shadowed, "abcdef" );
        indices->copyData( inMemory, 1, 0, 2 );
        indices->copyData( *onCard, 2, 3, 2 );
        std::string bytes( 6, '?' );
        indices->readData( 0, 6, bytes.data() );
        EXPECT_EQ( bytes, "xyc34f" );
    }
}

TEST_F( D3D11RenderSystemTest, RefusesWhatItCannotDo )
{
    Begin();
    DrawTarget* withoutDepth = backend->getDrawTarget( *picture );
    EXPECT_THAT(
        Catch( [&] { context->setRenderTarget( withoutDepth ); } ), HasSubstr( "depth buffer required." ) );
    EXPECT_THROW( context->dispatchRays( {} ), std::logic_error );
    EXPECT_THROW(
        context->setUnorderedAccessBufferShaderResource( 0, Stage::Vertex, nullptr, 16 ), AbortReported );

    VertexDeclaration far;
    far.addElement( 8, 0, VET_FLOAT3, VES_POSITION );
    EXPECT_EQ( backend->createPipelineState( desc, &far, nullptr, RenderOperation::OT_POINT_LIST ), nullptr );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
    machine.Fail( "Map", E_OUTOFMEMORY );
    EXPECT_EQ(
        HardwareBufferLockGuard( &triangle->GetVertices(), HardwareBuffer::HBL_NORMAL ).pData, nullptr );
    EXPECT_THROW(
        triangle->GetVertices().lock( 0, 37, HardwareBuffer::HBL_DISCARD ), InvalidParametersException );
}

TEST_F( D3D11RenderSystemTest, AThousandFramesOfReloadsSizesAndReadBacksLeaveNothingBehind )
{
    Begin();
    DrawWindow* window = OpenWindow( 8, 8 );
    const TexturePtr cube =
        TextureManager::getSingleton().load( "materials/textures/error_cube.dds", RGN_DEFAULT );
    const auto streamed = backend->getBufferManager().createVertexBuffer( 4, 4, HBU_CPU_TO_GPU );
    const std::jthread uploader(
        [&]( std::stop_token stop )
        {
            for ( int count = 0; count < 3000 && !stop.stop_requested(); ++count )
                streamed->writeData( 0, 16, "sixteen letters", true );
        } );

    Gpu::Recorder recorder;
    int objects = 0;
    for ( unsigned frame = 0; frame < 1000; ++frame )
    {
        if ( frame % 11 == 0 )
            window->setSize( 5 + frame % 13, 7 );
        backend->beginFrame();
        if ( frame % 100 == 50 )
        {
            programs[1]->setSource(
                frame % 200 == 50 ? "float4 main() : SV_Target { return 0; }" : cFragmentSource );
            programs[1]->reload();
        }
        if ( frame % 7 == 0 )
            cube->reload();
        const ColourValue colour( float( frame % 256 ) / 255, 0, 1 );
        Submit(
            [&]( RenderContext& context )
            {
                Prepare( context, window );
                context.clearFrameBuffer( FBT_COLOUR, colour );
                context.setTexture( 0, Stage::Fragment, cube );
                context.render( triangle->operation );
            } );
        if ( frame % 37 == 0 )
        {
            std::vector<std::uint32_t> pixels( window->getWidth() * 7 );
            window->copyContentsToMemory( { window->getWidth(), 7, 1, PF_A8R8G8B8, pixels.data() } );
            EXPECT_THAT( pixels, Each( 0xFF0000FF | frame % 256 << 16 ) );
        }
        window->swapBuffers( 0 );
        if ( frame == 200 )
            objects = Com::g_liveObjects;
    }
    EXPECT_EQ( Com::g_liveObjects, objects );

    const std::vector<Gpu::Work> work = recorder.Take();
    ASSERT_EQ( work.size(), 1000u );
    for ( unsigned frame = 0; frame < 1000; frame += 25 )
        EXPECT_EQ(
            work[frame].pipeline->GetProgram( Gpu::Stage::Pixel ).needs.empty(), ( frame + 150 ) % 200 < 100 )
            << frame;
}
