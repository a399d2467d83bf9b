#include <OgreHardwarePixelBuffer.h>

#include <thread>

#include <contrib/ogre/d3d12/D3D12RenderSystem.h>
#include <contrib/ogre/d3d12/D3D12Settings.h>
#include <contrib/ogre/d3d12/D3D12Texture.h>
#include <support/RenderRig.h>

using namespace Ogre;
using namespace std::chrono_literals;
using testing::HasSubstr;

namespace
{

struct D3D12Memory
    : testing::Test
    , RenderRig
{
    D3D12Memory()
    {
        Start( "dx12" );
        gpu = &static_cast<D3D12RenderSystem&>( *backend ).getGpu();
        gpu->getResidencyManager().setClock( [this] { return now; } );
    }

    /// Ten textures, a millisecond apart, that take so many percent of the budget.
    void Fill( unsigned percent )
    {
        for ( int index = 0; index < 10; ++index, now += 1ms )
            textures.push_back( MakeTexture( "texture", TU_STATIC, 30 ) );
        card.localBudget = card.localUsage * 100 / percent;
    }

    /// After a submission at that time, an "x" for each texture that is evicted.
    std::string Use( std::chrono::milliseconds time, const TexturePtr& texture = nullptr )
    {
        now = time;
        Submit( [&]( RenderContext& context ) { context.setTexture( 0, Stage::Fragment, texture ); } );
        std::string text;
        for ( const TexturePtr& each : textures )
            text += static_cast<D3D12Texture&>( *each ).getResource()->residency.evicted ? 'x' : '-';
        return text;
    }

    D3D12Gpu* gpu;
    std::chrono::milliseconds now{};
    std::vector<TexturePtr> textures;
};

} // namespace

TEST_F( D3D12Memory, NothingIsEvictedBelowTheThresholdOrWhenSwitchedOff )
{
    Fill( 79 );
    EXPECT_EQ( Use( 1h ), "----------" );
    card.localBudget = 1;
    g_d3d12DisableResidencyManager.SetValue( true );
    reports.TakeLines();
    EXPECT_EQ( Use( 2h ), "----------" );
    EXPECT_THAT( reports.TakeLines(), testing::Contains( "Local Memory Info (100%)" ) );
    g_d3d12DisableResidencyManager.ResetToDefault();
}

TEST_F( D3D12Memory, TheOldestGoUntilSeventyPercentAreLeft )
{
    Fill( 90 );
    EXPECT_EQ( Use( 30400ms ), "----------" );
    EXPECT_EQ( Use( 30600ms, textures[1] ), "x-xx------" );
    EXPECT_EQ( Use( 30700ms, textures[0] ), "--xx------" );
}

TEST_F( D3D12Memory, WhatIsNeededPushesOutAllThatTheCardDoesNotUse )
{
    Fill( 100 );
    EXPECT_EQ( Use( 61s, textures[9] ), "xxxx------" );
    card.nonLocalBudget = 0;
    std::uint32_t texel = 0;
    textures[0]->getBuffer()->blitFromMemory( PixelBox( 1, 1, 1, PF_A8B8G8R8, &texel ), Box( 0, 0, 1, 1 ) );
    EXPECT_EQ( Use( 61s ), "-xxxxxxxx-" );
}

TEST_F( D3D12Memory, WhatIsReleasedWaitsForItsFrameAndNotForAnUpload )
{
    const TexturePtr other = MakeTexture( "other" );
    const std::uint64_t before = card.localUsage;
    backend->beginFrame();
    MakeTexture( "gone at once" );
    std::uint32_t texel = 0;
    other->getBuffer()->blitFromMemory( PixelBox( 1, 1, 1, PF_A8B8G8R8, &texel ), Box( 0, 0, 1, 1 ) );
    Submit( []( RenderContext& ) {} );
    backend->beginFrame();
    EXPECT_GT( card.localUsage, before );
    backend->beginFrame();
    EXPECT_EQ( card.localUsage, before );
}

TEST_F( D3D12Memory, DescriptorsComeBackInOrderAndOnlySamplersRunOut )
{
    constexpr auto cType = D3D12_DESCRIPTOR_HEAP_TYPE_DSV;
    D3D12DescriptorHeaps& heaps = gpu->getDescriptorHeaps();
    const auto first = heaps.allocateDescriptor( cType ), second = heaps.allocateDescriptor( cType );
    heaps.freeDescriptor( cType, second );
    heaps.freeDescriptor( cType, first );
    EXPECT_EQ(
        heaps.allocateDescriptorRange( cType, 126 ).cpu.ptr, second.ptr + heaps.getIncrementSize( cType ) );
    EXPECT_EQ( heaps.allocateDescriptor( cType ).ptr, second.ptr );
    EXPECT_EQ( heaps.allocateDescriptor( cType ).ptr, first.ptr );
    const auto another = heaps.allocateDescriptor( cType );
    EXPECT_EQ( heaps.allocateDescriptor( cType ).ptr, another.ptr + heaps.getIncrementSize( cType ) );

    const auto ask = [&]( float bias )
    {
        PipelineStateDesc state( {}, {}, {}, { 16, { .borderColour = ColourValue( bias, 0, 0 ) } } );
        state.vertexProgram = &AddProgram( Stage::Vertex, "float4 main() : SV_Position { return 0; }" );
        return backend->createPipelineState( state, nullptr, nullptr, RenderOperation::OT_POINT_LIST );
    };
    for ( int index = 0; index < 1024 / 16; ++index )
        EXPECT_NE( ask( float( index ) ), nullptr );
    EXPECT_EQ( ask( -1 ), nullptr );
    EXPECT_THAT( reports.TakeAssertions(), testing::ElementsAre( HasSubstr( "SAMPLER is full" ) ) );
}

TEST_F( D3D12Memory, ManyThreadsUploadLittleAndMuchWhileTheDrawingStands )
{
    EXPECT_EQ( gpu->getUploadQueue().pollCurrentFenceValue(), UINT64( 3 ) << 56 );
    machine.SetPace( Gpu::Pace::Held );
    Submit( []( RenderContext& ) {} );
    std::vector<HardwareVertexBufferSharedPtr> buffers( 6 );
    {
        std::vector<std::jthread> threads;
        for ( std::size_t index = 0; index < buffers.size(); ++index )
            threads.emplace_back(
                [&, index]
                {
                    const std::string bytes(
                        index ? 100 : D3D12CommandQueue::cStagingSize + 1, char( 'a' + index ) );
                    buffers[index] = backend->getBufferManager().createVertexBuffer(
                        1, bytes.size(), HBU_GPU_ONLY, false, bytes.data() );
                } );
    }
    machine.SetPace( Gpu::Pace::Free );
    std::string lastBytes;
    for ( const auto& buffer : buffers )
        buffer->readData( buffer->getSizeInBytes() - 1, 1, &lastBytes.append( "?" ).back() );
    EXPECT_EQ( lastBytes, "abcdef" );
}
