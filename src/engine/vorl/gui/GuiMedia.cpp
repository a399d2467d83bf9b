#include <vorl/gui/GuiMedia.h>

#include <contrib/ogre/texture/TextureFile.h>
#include <vorl/gui/definition/GuiResources.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/ogre/ImageCodecs.h>
#include <vorl/resource/ResourcePlugin.h>

#include <OgreRoot.h>

namespace Vorl
{

/// What the interface knows of a picture file, which is named by its path without extension.
struct GuiPictureFile : SelfAware<GuiPictureFile, Resource>
{
    using SelfAware::SelfAware;

    Math::Vector2 size;
};

namespace
{

class PicturePlugin final : public ResourcePluginOf<GuiPictureFile>
{
public:
    PicturePlugin()
        : ResourcePluginOf(
              Vector<UtfString>( std::begin( cGuiPictureExtensions ), std::end( cGuiPictureExtensions ) ) )
    {
    }

private:
    UtfString GetResourceName( UtfStringView path ) const override
    {
        return ResourcePluginOf::GetResourceName( path.substr( 0, path.rfind( '.' ) ) );
    }

    bool Prepare( GuiPictureFile& picture, MemoryStream& file ) override
    {
        if ( !Ogre::Root::getSingletonPtr() )
            throw std::runtime_error( "pictures cannot be read without the rendering library" );
        ImageCodecs::Load();
        std::string bytes( file.GetData(), std::size_t( file.GetSize() ) );
        const TextureLevels texture =
            DecodeTextureFile( FindFile( picture.GetName().View() ).c_str(), bytes, false );
        picture.size = { float( texture.width ), float( texture.height ) };
        return true;
    }
};

const bool s_filed = FileResourcePlugin<PicturePlugin>();

} // namespace

Optional<GuiPicture> FindPictureFile( IdString material )
{
    const auto file = ResourceManager::Instance()->LoadOnce<GuiPictureFile>( material, false );
    return file ? Optional( GuiPicture{ file->size } ) : std::nullopt;
}

} // namespace Vorl
