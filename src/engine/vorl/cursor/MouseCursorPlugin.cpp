#include <vorl/cursor/MouseCursorResource.h>

#include <OgreDataStream.h>
#include <OgreImage.h>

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
        input->GetMouse().RegisterCursorImage( cursor.GetName(), Decode( file ) );
        return true;
    }

    static CursorImage Decode( MemoryStream& file )
    {
        ImageCodecs::Load();
        Ogre::Image image;
        image.load( Ogre::DataStreamPtr(
            new Ogre::MemoryDataStream( const_cast<char*>( file.GetData() ), file.GetSize() ) ) );
        CursorImage decoded{ int( image.getWidth() ), int( image.getHeight() ) };
        decoded.pixels.resize( std::size_t( image.getWidth() ) * image.getHeight() );
        const Ogre::PixelBox target(
            image.getWidth(), image.getHeight(), 1, Ogre::PF_A8R8G8B8, decoded.pixels.data() );
        Ogre::PixelUtil::bulkPixelConversion( image.getPixelBox(), target );
        return decoded;
    }
};

const bool s_filed = FileTypes<MouseCursorResource>() && FileResourcePlugin<MouseCursorPlugin>();

} // namespace

} // namespace Vorl
