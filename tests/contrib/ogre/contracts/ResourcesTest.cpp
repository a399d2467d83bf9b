#include "RenderSystems.h"

#include <fstream>

#include <contrib/ogre/texture/FileTexture.h>
#include <support/TemporaryFolder.h>

using namespace Ogre;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

struct Resources : Contract
{
    static std::string Read( HardwareBuffer& buffer )
    {
        std::string bytes( 8, '?' );
        buffer.readData( 0, bytes.size(), bytes.data() );
        return bytes;
    }

    static float GetFirstCoordinate( const Gpu::Work& draw )
    {
        return draw.vertexBuffers.at( 0 ).As<float>().at( 0 );
    }
};

FOR_EACH_RENDER_SYSTEM( Resources );

} // namespace

TEST_P( Resources, BuffersKeepWhatIsNotRewritten )
{
    RenderBufferManager& manager = backend->getBufferManager();
    for ( const int usage : { int( HBU_GPU_ONLY ), int( HBU_CPU_TO_GPU ), HBU_DYNAMIC_DISCARDABLE } )
        for ( const std::shared_ptr<HardwareBuffer>& buffer :
            std::initializer_list<std::shared_ptr<HardwareBuffer>>{
                manager.createVertexBuffer( 4, 2, usage, false, "abcdefgh" ),
                manager.createVertexBuffer( 4, 2, usage, true, "abcdefgh" ),
                manager.createIndexBuffer( HardwareIndexBuffer::IT_16BIT, 4, usage, false, "abcdefgh" ),
                manager.createUnorderedAccessBuffer( 8, usage, "abcdefgh" ) } )
        {
            SCOPED_TRACE( usage );
            EXPECT_EQ( Read( *buffer ), "abcdefgh" );
            static_cast<char*>(
                HardwareBufferLockGuard( buffer.get(), 2, 4, HardwareBuffer::HBL_NORMAL ).pData )[1] = 'X';
            EXPECT_EQ( Read( *buffer ), "abcXefgh" );
            buffer->writeData( 6, 1, "Y" );
            EXPECT_EQ( Read( *buffer ), "abcXefYh" );
            EXPECT_THROW( buffer->writeData( buffer->getSizeInBytes(), 1, "Z" ), Exception );
        }
}

TEST_P( Resources, EachDrawKeepsTheVerticesThatItWasSubmittedWith )
{
    for ( const int usage : { int( HBU_GPU_ONLY ), HBU_DYNAMIC_DISCARDABLE } )
    {
        triangle = MakeTriangle( usage );
        Gpu::Recorder recorder;
        for ( float frame = 0; frame < 6; ++frame )
        {
            if ( frame < 3 ) // later ones break the rule of one lock a frame
                backend->beginFrame();
            triangle->GetVertices().writeData( 0, sizeof( frame ), &frame );
            Submit( [&]( RenderContext& context ) { Draw( context ); } );
        }
        std::vector<float> found;
        std::ranges::transform( recorder.Take(), std::back_inserter( found ), GetFirstCoordinate );
        EXPECT_THAT( found, ElementsAre( 0, 1, 2, 3, 4, 5 ) ) << usage;
    }
}

TEST_P( Resources, ABlitWritesItsOwnBoxFaceAndLevel )
{
    const TexturePtr cube = MakeTexture( "cube", TU_STATIC, 4, TEX_TYPE_CUBE_MAP, 2 );
    std::vector<std::uint8_t> colour{ 1, 2, 3 };
    const PixelBox texel( 1, 1, 1, PF_BYTE_RGB, colour.data() );
    cube->getBuffer( 0, 0 )->blitFromMemory( texel, Box( 3, 3, 4, 4 ) );
    cube->getBuffer( 0, 2 )->blitFromMemory( texel );
    cube->getBuffer( 5, 0 )->blitFromMemory( texel, Box( 0, 0, 1, 1 ) );
    EXPECT_EQ( ReadFirstTexel( cube ), 0u );
    cube->getBuffer( 0, 0 )->blitFromMemory( texel, Box( 0, 0, 1, 1 ) );
    EXPECT_EQ( ReadFirstTexel( cube ), 0xFF030201u );
    EXPECT_THROW( cube->getBuffer( 0, 0 )->blitFromMemory( texel, Box( 4, 4, 5, 5 ) ), Exception );
}

TEST_P( Resources, ATextureFileArrivesAndACutOffOneGivesOneClearLine )
{
    // 4 by 4 texels of 32 bits, red in the lowest byte.
    std::uint32_t dds[32 + 16] = { 0x20534444, 124, 0x1007, 4, 4 };
    std::ranges::copy(
        std::array<std::uint32_t, 9>{ 32, 0x41, 0, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000, 0x1000 },
        dds + 19 );
    dds[32] = 0x12345678;
    const TemporaryFolder folder;
    std::ofstream( folder / "whole.dds" ).write( reinterpret_cast<const char*>( dds ), sizeof( dds ) );
    std::ofstream( folder / "cut.dds" ).write( reinterpret_cast<const char*>( dds ), sizeof( dds ) - 1 );
    ResourceGroupManager::getSingleton().addResourceLocation( folder / "", "FileSystem", RGN_DEFAULT );

    EXPECT_EQ(
        ReadFirstTexel( TextureManager::getSingleton().load( "whole.dds", RGN_DEFAULT ) ), 0x12345678u );
    EXPECT_EQ( ReadFirstTexel( TextureManager::getSingleton().load( "cut.dds", RGN_DEFAULT ) ), 0xFFFF00FFu );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "'cut.dds' cannot be read" ) ) );
}

TEST_P( Resources, ATextureThatTheCardRefusesThrowsAndIsNotLoaded )
{
    const TexturePtr texture = TextureManager::getSingleton().create( "wall", RGN_DEFAULT );
    for ( const std::uint32_t width : { 20000, 4 } )
    {
        static_cast<Vorl::FileTexture&>( *texture )
            .SetLevels(
                { { TEX_TYPE_2D, DXGI_FORMAT_R8_UNORM, width }, std::vector<std::uint8_t>( width, 'w' ) } );
        if ( width == 4 )
            texture->load();
        else
            EXPECT_THROW( texture->load(), RenderingAPIException );
        EXPECT_EQ( texture->isLoaded(), width == 4 );
    }
    EXPECT_EQ( machine.TakeComplaints().size(), 1u );
}

TEST_P( Resources, WhatOutlivesTheRenderSystemHoldsNothing )
{
    Submit( [&]( RenderContext& context ) { Draw( context ); } );
    const HardwareVertexBufferSharedPtr vertices = triangle->vertexData.vertexBufferBinding->getBuffer( 0 );
    const auto depth = target->getDepthBuffer();
    triangle.reset();
    Stop();
    EXPECT_EQ( card.localUsage + card.nonLocalUsage, 0u );
    EXPECT_EQ( Com::g_liveObjects, 0 );
}
