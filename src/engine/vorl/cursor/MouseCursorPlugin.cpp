#include <vorl/cursor/MouseCursorResource.h>

#include <contrib/ogre/texture/TextureFile.h>
#include <vorl/input/InputContext.h>
#include <vorl/input/Mouse.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/ogre/ImageCodecs.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

namespace
{

class MouseCursorPlugin final : public ResourcePluginOf<MouseCursorResource>
{
public:
    MouseCursorPlugin()
        : ResourcePluginOf( { "cursor" } )
    {
    }

private:
    bool Prepare( MouseCursorResource& cursor, MemoryStream& file ) override
    {
        InputContext* input = InputContext::Instance();
        if ( !input )
            throw std::runtime_error( "there is no mouse" );
        ImageCodecs::Load();
        std::string bytes( file.GetData(), std::size_t( file.GetSize() ) );
        TextureLevels texture = DecodeTextureFile( cursor.GetName().c_str(), bytes, false );
        CursorImage image{ int( texture.width ), int( texture.height ) };
        image.pixels.resize( std::size_t( texture.width ) * texture.height );
        Ogre::PixelUtil::bulkPixelConversion( texture.GetPixelBox( 0, 0 ),
            Ogre::PixelBox( texture.width, texture.height, 1, Ogre::PF_A8R8G8B8, image.pixels.data() ) );
        input->GetMouse().RegisterCursorImage( cursor.GetName(), std::move( image ) );
        return true;
    }
};

const bool s_filed = FileTypes<MouseCursorResource>() && FileResourcePlugin<MouseCursorPlugin>();

} // namespace

} // namespace Vorl
