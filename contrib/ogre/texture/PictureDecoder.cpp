#include <contrib/ogre/texture/PictureDecoder.h>

#include <algorithm>
#include <bit>
#include <stdexcept>

#include <contrib/ogre/texture/BmpFile.h>
#include <contrib/ogre/texture/PictureFile.h>
#include <vorl/io/FileCursor.h>

#include <OgreDataStream.h>
#include <OgreImage.h>
#include <OgreString.h>

namespace Vorl
{

namespace
{

constexpr std::uint8_t cOpaque = 0xFF;

Ogre::DataStreamPtr Open( std::string& bytes )
{
    return Ogre::DataStreamPtr( new Ogre::MemoryDataStream( bytes.data(), bytes.size(), false, true ) );
}

/// In lower case.
std::string FindCodec( const std::string& extension, std::string& bytes )
{
    std::string codec = bytes.empty() ? "" : Ogre::Image::getFileExtFromMagic( Open( bytes ) );
    if ( codec.empty() )
        codec = extension;
    if ( codec.empty() || bytes.empty() )
        throw std::runtime_error( "it is no picture" );
    Ogre::StringUtil::toLowerCase( codec );
    return codec;
}

/// Sets the alpha of each texel of the first level by its grey, which has the depth of the channels.
template<class GetAlpha>
void SetAlpha( TextureLevels& texture, GetAlpha getAlpha )
{
    const std::size_t depth = GetTexelBlock( texture.format ).bytes / 4;
    const std::span bytes = texture.Get( 0, 0 );
    for ( std::size_t texel = 0; texel < bytes.size(); texel += 4 * depth )
    {
        const unsigned grey = depth == 1 ? bytes[texel] : bytes[texel] | bytes[texel + 1] << 8;
        std::fill_n( &bytes[texel + 3 * depth], depth, getAlpha( grey ) );
    }
}

/// What a PNG file says of colours that can be seen through: one of them, or a list for its palette.
struct PngTransparency
{
    unsigned bits;
    bool hasPalette;
    std::string_view palette;
    std::string_view content; ///< empty when there are none
};

PngTransparency ReadTransparency( std::string_view png )
{
    constexpr unsigned cPalette = 3;
    FileCursor file( png );
    PngTransparency found{ unsigned( file.Skip( 24 ).Byte() ), file.Byte() == cPalette };
    file.Skip( 7 );
    for ( std::string_view kind; kind != "IDAT"; file.Skip( 4 ) )
    {
        const std::uint64_t size = file.Big( 4 );
        kind = file.Take( 4 );
        const std::string_view content = file.Take( size );
        if ( kind == "PLTE" )
            found.palette = content;
        else if ( kind == "tRNS" )
            found.content = content;
    }
    return found;
}

/// The codec has left it out.
void RestoreTransparentGreys( const PngTransparency& transparency, TextureLevels& texture )
{
    const auto& [bits, hasPalette, palette, content] = transparency;
    if ( content.empty() )
        return;
    if ( !hasPalette )
    {
        const unsigned most = ( 1u << bits ) - 1;
        const unsigned stored = unsigned( FileCursor( content ).Big( 2 ) ) & most;
        const unsigned clear = bits < 8 ? stored * 0xFF / most : stored;
        return SetAlpha( texture, [=]( unsigned grey ) { return grey == clear ? 0 : cOpaque; } );
    }
    std::array<std::uint8_t, 256> alphas;
    alphas.fill( cOpaque );
    for ( std::size_t colour = 0; colour < std::min( content.size(), palette.size() / 3 ); ++colour )
        alphas[std::uint8_t( palette[colour * 3] )] = std::uint8_t( content[colour] );
    SetAlpha( texture, [&]( unsigned grey ) { return alphas[grey]; } );
}

bool MayLeaveAlphaUnused( std::string_view codec )
{
    return codec == "bmp" || codec == "tga" || codec == "targa";
}

bool IsInvisible( const TextureLevels& texture )
{
    const std::span bytes = texture.Get( 0, 0 );
    for ( std::size_t alpha = 3; alpha < bytes.size(); alpha += 4 )
        if ( bytes[alpha] != 0 )
            return false;
    return true;
}

/// With room for the smaller levels.
TextureLevels MakeTexture( const Ogre::Image& image, bool withSmallerLevels )
{
    TextureLevels texture;
    texture.format = ToDxgiFormat( GetFourChannelFormat( image.getFormat() ) );
    texture.width = image.getWidth();
    texture.height = image.getHeight();
    if ( withSmallerLevels ) // they stop before the shorter side is 1
        texture.levels =
            std::max<std::uint32_t>( std::bit_width( std::min( texture.width, texture.height ) / 2 ), 1 );
    if ( !texture.IsPossible() )
        throw std::runtime_error( "no texture can have its size" );
    texture.bytes.resize( texture.GetBytes() );
    Ogre::PixelUtil::bulkPixelConversion( image.getPixelBox(), texture.GetPixelBox( 0, 0 ) );
    return texture;
}

} // namespace

TextureLevels DecodePicture( const std::string& extension, std::string& bytes, bool withSmallerLevels )
{
    const std::string codec = FindCodec( extension, bytes );
    CheckPictureFile( codec, bytes );
    const bool lacksAlpha = LacksAlphaBits( codec, bytes );
    if ( codec == "bmp" )
        SimplifyBmpFile( bytes );
    Ogre::Image image;
    image.load( Open( bytes ), codec );

    TextureLevels texture = MakeTexture( image, withSmallerLevels );
    if ( lacksAlpha || ( MayLeaveAlphaUnused( codec ) && IsInvisible( texture ) ) )
        SetAlpha( texture, []( unsigned ) { return cOpaque; } );
    else if ( codec == "png" && Ogre::PixelUtil::isLuminance( image.getFormat() ) )
        RestoreTransparentGreys( ReadTransparency( bytes ), texture );
    for ( std::uint32_t level = 1; level < texture.levels; ++level )
        Ogre::Image::scale( texture.GetPixelBox( 0, level - 1 ), texture.GetPixelBox( 0, level ),
            Ogre::Image::FILTER_BILINEAR );
    return texture;
}

} // namespace Vorl
