#include "D3D11Rig.h"

#include <contrib/ogre/texture/FileTexture.h>

using namespace Ogre;
using namespace testing;

namespace
{

struct D3D11TextureTest : D3D11Rig
{
    D3D11TextureTest() { Begin(); }

    TexturePtr Make( TextureType type, unsigned width, unsigned height, unsigned depth, int mipmaps,
        int usage, PixelFormat format = PF_L8, unsigned samples = 0 )
    {
        return TextureManager::getSingleton().createManual( std::to_string( ++count ), RGN_DEFAULT, type,
            width, height, depth, mipmaps, format, usage, nullptr, false, samples );
    }

    static std::string Read( HardwarePixelBuffer& level )
    {
        std::string bytes( level.getSizeInBytes(), '?' );
        level.blitToMemory(
            { level.getWidth(), level.getHeight(), level.getDepth(), level.getFormat(), bytes.data() } );
        return bytes;
    }

    static void Write( HardwarePixelBuffer& level, std::string bytes )
    {
        level.blitFromMemory(
            { level.getWidth(), level.getHeight(), level.getDepth(), level.getFormat(), bytes.data() } );
    }

    int count = 0;
};

} // namespace

TEST_F( D3D11TextureTest, GetsAsManyLevelsAsItsKindAllows )
{
    EXPECT_EQ( Make( TEX_TYPE_2D, 256, 64, 1, MIP_UNLIMITED, TU_STATIC )->getNumMipmaps(), 6u );
    EXPECT_EQ( Make( TEX_TYPE_2D, 256, 64, 1, MIP_UNLIMITED, TU_STATIC, PF_DXT5 )->getNumMipmaps(), 4u );
    EXPECT_EQ( Make( TEX_TYPE_2D, 2, 2, 1, MIP_UNLIMITED, TU_STATIC, PF_DXT5 )->getNumMipmaps(), 0u );
    EXPECT_EQ( Make( TEX_TYPE_1D, 16, 1, 1, 20, TU_STATIC )->getNumMipmaps(), 4u );
    const TexturePtr array = Make( TEX_TYPE_2D_ARRAY, 16, 16, 4, 3, TU_STATIC, PF_R8G8B8 );
    EXPECT_EQ( array->getFormat(), PF_A8B8G8R8 );
    EXPECT_EQ( array->getBuffer( 0, 3 )->getSize(), Vector3i( 2, 2, 4 ) );
    EXPECT_THROW( array->getBuffer( 0, 4 ), InvalidParametersException );
    EXPECT_THROW( array->getBuffer( 1, 0 ), InvalidParametersException );
}

TEST_F( D3D11TextureTest, LocksAndReadsThePartAskedForRowByRow )
{
    for ( const bool dynamic : { false, true } ) // such a texture has one level
        for ( const TextureType type : { TEX_TYPE_2D_ARRAY, TEX_TYPE_3D } )
        {
            const unsigned scale = dynamic ? 1 : 2;
            const TexturePtr texture = Make( type, 3 * scale, 2 * scale, type == TEX_TYPE_3D ? 2 * scale : 2,
                1, dynamic ? TU_DYNAMIC : TU_STATIC );
            EXPECT_EQ( texture->getNumMipmaps(), dynamic ? 0u : 1u );
            HardwarePixelBuffer& level = *texture->getBuffer( 0, texture->getNumMipmaps() );
            Write( level, "abcdefghijkl" );
            const PixelBox& locked = level.lock( Box( 1, 0, 1, 3, 2, 2 ), HardwareBuffer::HBL_NORMAL );
            EXPECT_EQ( locked.data[0], 'h' );
            locked.data[locked.rowPitch] = 'K';
            level.unlock();
            EXPECT_EQ( Read( level ), "abcdefghijKl" );

            char corner[2] = {};
            level.blitToMemory( Box( 2, 1, 0, 3, 2, 2 ), PixelBox( 1, 1, 2, PF_L8, corner ) );
            EXPECT_THAT( corner, ElementsAre( 'f', 'l' ) );
        }
}

TEST_F( D3D11TextureTest, DynamicLevelsAreWrittenWholeWhateverTheirRowsLength )
{
    HardwarePixelBuffer& plain = *Make( TEX_TYPE_2D, 2, 2, 1, 0, TU_DYNAMIC )->getBuffer();
    const PixelBox& locked = plain.lock( Box( 0, 0, 2, 2 ), HardwareBuffer::HBL_DISCARD );
    PixelUtil::bulkPixelConversion( PixelBox( 2, 2, 1, PF_L8, std::string( "wxyz" ).data() ), locked );
    plain.unlock();
    EXPECT_EQ( Read( plain ), "wxyz" );

    HardwarePixelBuffer& blocks = *Make( TEX_TYPE_2D, 4, 8, 1, 0, TU_DYNAMIC, PF_DXT1 )->getBuffer();
    std::memcpy( blocks.lock( HardwareBuffer::HBL_DISCARD ), "topblock|lastone", 16 );
    blocks.unlock();
    EXPECT_EQ( Read( blocks ), "topblock|lastone" );
}

TEST_F( D3D11TextureTest, TheTopLevelMakesTheOthersAndBlitsGoSliceBySlice )
{
    const TexturePtr source = Make( TEX_TYPE_2D_ARRAY, 2, 2, 2, 1, TU_STATIC );
    Write( *source->getBuffer(), "aaccxxzz" );
    EXPECT_EQ( Read( *source->getBuffer( 0, 1 ) ), "by" );
    Write( *source->getBuffer( 0, 1 ), "12" );
    TexturePtr copy = Make( TEX_TYPE_2D_ARRAY, 2, 2, 2, 1, TU_STATIC );
    source->copyToTexture( copy );
    copy->getBuffer()->blit( source->getBuffer( 0, 1 ), Box( 0, 0, 0, 1, 1, 2 ), Box( 1, 1, 0, 2, 2, 2 ) );
    EXPECT_EQ( Read( *copy->getBuffer() ), "aac1xxz2" );
    EXPECT_THROW( copy->getBuffer()->blit( source->getBuffer( 0, 1 ) ), RenderingAPIException );
}

TEST_F( D3D11TextureTest, EveryKindIsDrawnIntoAtItsOwnLevelAndSlice )
{
    const auto clear = [&]( const TexturePtr& texture, unsigned face, unsigned slice, unsigned level )
    {
        DrawTarget* target = backend->getDrawTarget( *texture, face, slice, level );
        backend->setDepthBufferFor( *target );
        Submit(
            [&]( RenderContext& context )
            {
                Prepare( context, target );
                context.clearFrameBuffer( FBT_COLOUR | FBT_DEPTH, ColourValue( float( 'x' ) / 255 ) );
                context.render( triangle->operation );
            } );
        return texture;
    };
    const std::string second( "\0x", 2 );
    EXPECT_EQ( Read( *clear( Make( TEX_TYPE_3D, 2, 2, 4, 1, TU_RENDERTARGET ), 0, 1, 1 )->getBuffer( 0, 1 ) ),
        second );
    EXPECT_EQ(
        Read( *clear( Make( TEX_TYPE_2D_ARRAY, 2, 2, 2, 1, TU_RENDERTARGET ), 0, 1, 1 )->getBuffer( 0, 1 ) ),
        second );
    const TexturePtr cube = clear( Make( TEX_TYPE_CUBE_MAP, 2, 2, 1, 1, TU_RENDERTARGET ), 4, 0, 1 );
    EXPECT_EQ(
        Read( *cube->getBuffer( 4, 1 ) ) + Read( *cube->getBuffer( 4, 0 ) ), std::string( "x\0\0\0\0", 5 ) );
    EXPECT_THROW( cube->getBuffer()->lock( HardwareBuffer::HBL_NORMAL ), RenderingAPIException );

    const TexturePtr smooth =
        clear( Make( TEX_TYPE_2D, 4, 4, 1, 2, TU_RENDERTARGET, PF_A8B8G8R8, 4 ), 0, 0, 0 );
    EXPECT_NE( GetTarget( smooth )->getDepthBuffer(), GetTarget( picture )->getDepthBuffer() );
}

TEST_F( D3D11TextureTest, AReloadMakesNewPixelBuffersAndAFailureSaysWhy )
{
    const TexturePtr texture = TextureManager::getSingleton().create( "wall", RGN_DEFAULT );
    const auto load = [&]( std::uint32_t width )
    {
        texture->unload();
        static_cast<Vorl::FileTexture&>( *texture )
            .SetLevels(
                { { TEX_TYPE_2D, DXGI_FORMAT_R8_UNORM, width }, std::vector<std::uint8_t>( width, 'w' ) } );
        texture->load();
    };
    load( 2 );
    load( 3 );
    EXPECT_EQ( Read( *texture->getBuffer() ), "www" );

    machine.Fail( "CreateTexture2D", E_OUTOFMEMORY );
    EXPECT_THAT( Catch( [&] { load( 4 ); } ), HasSubstr( "8007000e" ) );
    EXPECT_THAT( Catch( [&] { Make( TEX_TYPE_2D, 20000, 1, 1, 0, TU_STATIC ); } ),
        HasSubstr( "invalid parameters were passed." ) );
    EXPECT_EQ( machine.TakeComplaints().size(), 1u );
}
