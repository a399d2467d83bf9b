#include <vorl/gui/GuiMedia.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/gui/GuiResources.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/ogre/ImageCodecs.h>
#include <vorl/resource/ResourcePlugin.h>

#include <OgreDataStream.h>
#include <OgreImage.h>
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
        const UtfString path = FindFile( picture.GetName().View() );
        const OgreLock lock;
        if ( !Ogre::Root::getSingletonPtr() )
            throw std::runtime_error( "pictures cannot be read without the rendering library" );
        ImageCodecs::Load();
        Ogre::Image image;
        image.load( std::make_shared<Ogre::MemoryDataStream>(
                        const_cast<char*>( file.GetData() ), std::size_t( file.GetSize() ), false, true ),
            std::string( GetExtension( path ) ) );
        picture.size = { float( image.getWidth() ), float( image.getHeight() ) };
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
