#include <vorl/material/TexturePlugin.h>

#include <OgreTextureManager.h>

#include <contrib/ogre/texture/FileTexture.h>
#include <contrib/ogre/texture/TextureFile.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/material/LibraryResource.h>
#include <vorl/report/Message.h>

namespace Vorl
{

namespace
{

const bool s_filed = FileResourcePlugin<TexturePlugin>();

std::optional<TextureLevels> ReadFaces( const Ogre::StringVector& files, const FileReader& readFile )
{
    TextureLevels cube;
    for ( const std::string& file : files )
    {
        const std::optional<TextureLevels> face = TryReadTextureFile( file, Ogre::TEX_TYPE_2D, readFile );
        if ( !face )
            return std::nullopt;
        if ( cube.bytes.empty() )
            cube = {
                { Ogre::TEX_TYPE_CUBE_MAP, face->format, face->width, face->width, 1, 6, face->levels }, {} };
        if ( face->format != cube.format || face->width != cube.width || face->height != cube.width ||
             face->levels != cube.levels || face->depth * face->layers != 1 )
            throw std::runtime_error( "the faces of a cube are squares of one size and format" );
        cube.bytes.insert( cube.bytes.end(), face->bytes.begin(), face->bytes.end() );
    }
    return cube;
}

bool CanConvert( Ogre::PixelFormat format )
{
    return Ogre::PixelUtil::isAccessible( format ) && !Ogre::PixelUtil::isDepth( format );
}

/// Through that format, as greys have four channels too.
void ConvertThrough( Ogre::PixelFormat format, const Ogre::PixelBox& source, const Ogre::PixelBox& target )
{
    std::vector<std::uint8_t> bytes(
        Ogre::PixelUtil::getMemorySize( source.getWidth(), source.getHeight(), source.getDepth(), format ) );
    const Ogre::PixelBox between(
        source.getWidth(), source.getHeight(), source.getDepth(), format, bytes.data() );
    Ogre::PixelUtil::bulkPixelConversion( source, between );
    Ogre::PixelUtil::bulkPixelConversion( between, target );
}

/// As far as what the file holds allows.
TextureLevels Adapt( TextureLevels source, const TextureOptions& options )
{
    const bool isFlat = source.type == Ogre::TEX_TYPE_2D;
    if ( isFlat && options.type != Ogre::TEX_TYPE_CUBE_MAP &&
         ( options.type != Ogre::TEX_TYPE_1D || source.height == 1 ) )
        source.type = options.type;

    TextureLevels adapted{ source, {} };
    if ( options.mipmaps >= 0 )
        adapted.levels = std::min( source.levels - 1, std::uint32_t( options.mipmaps ) ) + 1;
    const bool isConverted = CanConvert( options.format ) && CanConvert( ToPixelFormat( source.format ) );
    const bool isGrey = isConverted && Ogre::PixelUtil::isLuminance( options.format );
    if ( isConverted )
        adapted.format = ToDxgiFormat( isGrey ? GetFourChannelFormat( options.format )
                                              : GetClosestSupportedPixelFormat( options.format ) );
    if ( adapted.levels == source.levels && adapted.format == source.format && !isGrey )
        return source;

    adapted.bytes.resize( adapted.GetBytes() );
    for ( std::uint32_t layer = 0; layer < adapted.layers; ++layer )
        for ( std::uint32_t level = 0; level < adapted.levels; ++level )
            if ( isGrey )
                ConvertThrough(
                    options.format, source.GetPixelBox( layer, level ), adapted.GetPixelBox( layer, level ) );
            else if ( adapted.format == source.format )
                std::ranges::copy( source.Get( layer, level ), adapted.Get( layer, level ).begin() );
            else
                Ogre::PixelUtil::bulkPixelConversion(
                    source.GetPixelBox( layer, level ), adapted.GetPixelBox( layer, level ) );
    return adapted;
}

} // namespace

TexturePlugin::TexturePlugin()
    : ResourcePluginOf( { "dds", "png", "jpg", "jpeg", "tga", "bmp", "gif", "hdr", "psd" } )
{
}

void TexturePlugin::OnStart( ResourceManager& manager, Vfs& vfs )
{
    m_watch.Start( manager, vfs );
    for ( const char* name : { Texture::cErrorName, Texture::cErrorCubeName, Texture::cWhiteName } )
        Add( MakeShared<Texture>( name ) );
}

void TexturePlugin::OnShutdown()
{
    m_watch.Stop();
    m_variants.clear();
    ForgetAll();
}

std::string TexturePlugin::GetVariantName( const Ogre::StringVector& files, const TextureOptions& options )
{
    for ( const std::string& file : files.size() == 1 ? ListTextureFiles( files[0], options.type ) : files )
        if ( !Find( UtfStringView( file ) ) )
            return file;

    const bool isDds = Ogre::StringUtil::endsWith( files[0], ".dds" );
    const bool isCube = options.type == Ogre::TEX_TYPE_CUBE_MAP;
    const bool isPlain = options == TextureOptions{ isCube && isDds ? options.type : Ogre::TEX_TYPE_2D };
    if ( files.size() == 1 && isPlain )
        return files[0];

    Message name;
    for ( const std::string& file : files )
        name.Append( file, ' ' );
    name.Append( "(type ", int( options.type ), ", mipmaps ", options.mipmaps, ", ",
        Ogre::PixelUtil::getFormatName( options.format ), options.hardwareGamma ? ", gamma)" : ")" );
    const std::lock_guard lock( m_mutex );
    if ( m_variants.emplace( name.View(), Variant{ files, options } ).second )
        Add( MakeShared<Texture>( name.View() ) );
    return std::string( name.View() );
}

bool TexturePlugin::Prepare( Texture& texture, MemoryStream& file )
{
    auto& textures = GetLibraryManager<Ogre::TextureManager>();
    const std::string name( texture.GetName().View() );
    Variant variant{ { name } };
    {
        const std::lock_guard lock( m_mutex );
        if ( const auto found = m_variants.find( texture.GetName().View() ); found != m_variants.end() )
            variant = found->second;
    }

    m_watch.Forget( texture );
    const FileReader readFile = [&]( const std::string& path ) -> std::optional<std::string>
    {
        if ( path != name )
            return m_watch.ReadFile( texture, path );
        if ( FindFile( UtfStringView( name ) ).empty() )
            return std::nullopt;
        return std::string( file.GetData(), std::size_t( file.GetSize() ) );
    };
    std::optional<TextureLevels> levels =
        variant.files.size() > 1 ? ReadFaces( variant.files, readFile )
                                 : TryReadTextureFile( variant.files[0], variant.options.type, readFile );
    if ( !levels )
        return false;
    levels = Adapt( std::move( *levels ), variant.options );

    const OgreLock lock;
    FreeLibraryName( textures, name );
    texture.m_texture = textures.create( name, OgreResourceGroup::cName );
    texture.m_texture->setHardwareGammaEnabled( variant.options.hardwareGamma );
    dynamic_cast<FileTexture&>( *texture.m_texture ).SetLevels( std::move( *levels ) );
    texture.m_texture->load();
    return true;
}

} // namespace Vorl
