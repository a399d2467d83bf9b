#include <contrib/ogre/texture/TextureFile.h>

#include <contrib/ogre/texture/DdsFile.h>
#include <contrib/ogre/texture/PictureDecoder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

#include <OgreException.h>
#include <OgreString.h>

namespace Vorl
{

namespace
{

constexpr const char* cFaceSuffixes[] = { "_rt", "_lf", "_up", "_dn", "_fr", "_bk" };

/// Where the extension begins, with its point; the end when there is none.
std::size_t FindExtension( const std::string& name )
{
    const std::size_t point = name.find_last_of( "./\\" );
    return point != name.npos && name[point] == '.' ? point : name.size();
}

bool IsNamedDds( const std::string& name )
{
    return Ogre::StringUtil::endsWith( name, ".dds" );
}

void ReportBroken( const std::string& name, std::string_view reason )
{
    Assert( Message( "ERROR: The texture '", name, "' cannot be read: ", reason ) );
}

std::optional<TextureLevels> Decode(
    const std::string& name, std::string& bytes, bool withSmallerLevels = true )
{
    try
    {
        return DecodeTextureFile( name, bytes, withSmallerLevels );
    }
    catch ( const Ogre::Exception& error )
    {
        ReportBroken( name, error.getDescription() );
    }
    catch ( const std::exception& error )
    {
        ReportBroken( name, error.what() );
    }
    return std::nullopt;
}

std::optional<TextureLevels> ReadOne(
    const std::string& name, const FileReader& readFile, bool withSmallerLevels )
{
    if ( std::optional<std::string> bytes = readFile( name ) )
        return Decode( name, *bytes, withSmallerLevels );
    Assert( Message( "Missing data stream: '", name, "'" ) );
    LogWithoutLocation( Message( "Error preparing texture: ", name,
        ". Texture: `error.dds` will be used!!!! Data stream is missing." ) );
    return std::nullopt;
}

std::optional<TextureLevels> ReadFaces( const std::string& name, const FileReader& readFile )
{
    TextureLevels cube;
    for ( const std::string& faceName : ListTextureFiles( name, Ogre::TEX_TYPE_CUBE_MAP ) )
    {
        const std::optional<TextureLevels> face = ReadOne( faceName, readFile, false );
        if ( !face )
            return std::nullopt;
        if ( cube.bytes.empty() )
            cube = { { Ogre::TEX_TYPE_CUBE_MAP, face->format, face->width, face->width, 1, 6 }, {} };
        if ( face->format != cube.format || face->width != cube.width || face->height != cube.width ||
             face->depth != 1 )
        {
            ReportBroken( faceName, "the faces of a cube are squares of one size and format" );
            return std::nullopt;
        }
        const std::span pixels = face->Get( 0, 0 );
        cube.bytes.insert( cube.bytes.end(), pixels.begin(), pixels.end() );
    }
    return cube;
}

/// Magenta and black squares.
TextureLevels MakeErrorTexture( bool isCube )
{
    constexpr std::uint32_t cEdge = 8;
    TextureLevels texture{ { isCube ? Ogre::TEX_TYPE_CUBE_MAP : Ogre::TEX_TYPE_2D, DXGI_FORMAT_R8G8B8A8_UNORM,
                               cEdge, cEdge, 1, isCube ? 6u : 1u },
        {} };
    for ( std::uint32_t row = 0; row < cEdge * texture.layers; ++row )
        for ( std::uint32_t column = 0; column < cEdge; ++column )
        {
            const std::uint8_t bright = ( row ^ column ) & cEdge / 2 ? 0 : 0xFF;
            texture.bytes.insert( texture.bytes.end(), { bright, 0, bright, 0xFF } );
        }
    return texture;
}

TextureLevels MakeWhiteTexture()
{
    TextureLevels texture{ { Ogre::TEX_TYPE_2D, DXGI_FORMAT_R8G8B8A8_UNORM, 1, 1 }, {} };
    texture.bytes.assign( 4, 0xFF );
    return texture;
}

} // namespace

Ogre::StringVector ListTextureFiles( const std::string& name, Ogre::TextureType type )
{
    if ( type != Ogre::TEX_TYPE_CUBE_MAP || IsNamedDds( name ) )
        return { name };
    Ogre::StringVector faces;
    for ( const char* suffix : cFaceSuffixes )
        faces.push_back( std::string( name ).insert( FindExtension( name ), suffix ) );
    return faces;
}

TextureLevels DecodeTextureFile( const std::string& name, std::string& bytes, bool withSmallerLevels )
{
    if ( IsDdsFile( bytes ) )
        return DecodeDdsFile( bytes );
    const std::string extension =
        IsNamedDds( name ) ? "" : name.substr( std::min( FindExtension( name ) + 1, name.size() ) );
    return DecodePicture( extension, bytes, withSmallerLevels );
}

std::optional<TextureLevels> TryReadTextureFile(
    const std::string& name, Ogre::TextureType type, const FileReader& readFile )
{
    if ( name == cErrorTexture || name == cErrorCubeTexture )
        return ReadErrorTexture(
            name == cErrorTexture ? Ogre::TEX_TYPE_2D : Ogre::TEX_TYPE_CUBE_MAP, readFile );
    if ( name == cWhiteTexture )
        return MakeWhiteTexture();
    return type == Ogre::TEX_TYPE_CUBE_MAP && !IsNamedDds( name ) ? ReadFaces( name, readFile )
                                                                  : ReadOne( name, readFile, true );
}

TextureLevels ReadTextureFile( const std::string& name, Ogre::TextureType type, const FileReader& readFile )
{
    std::optional<TextureLevels> texture = TryReadTextureFile( name, type, readFile );
    return texture ? std::move( *texture ) : ReadErrorTexture( type, readFile );
}

TextureLevels ReadErrorTexture( Ogre::TextureType type, const FileReader& readFile )
{
    const bool isCube = type == Ogre::TEX_TYPE_CUBE_MAP;
    const std::string name = isCube ? cErrorCubeTexture : cErrorTexture;
    std::optional<std::string> bytes = readFile( name );
    std::optional<TextureLevels> texture = bytes ? Decode( name, *bytes ) : std::nullopt;
    return texture ? std::move( *texture ) : MakeErrorTexture( isCube );
}

} // namespace Vorl
