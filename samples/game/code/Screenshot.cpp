#include <samples/game/code/Screenshot.h>

#include <OgreException.h>
#include <OgreImage.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <platform/gpu/Presentation.h>
#include <vorl/report/Report.h>

bool Yard::SaveScreenshot( const Vorl::WindowWin32& window, const char* path )
{
    using namespace Ogre;
    Win32::Bitmap shown = Gpu::ReadWindow( window.handle );
    std::vector<uchar> bytes( shown.pixels.size() * 3 );
    const auto width = uint32( shown.width ), height = uint32( shown.height );
    const PixelBox colours( width, height, 1, PF_BYTE_RGB, bytes.data() );
    try
    {
        PixelUtil::bulkPixelConversion( { width, height, 1, PF_X8R8G8B8, shown.pixels.data() }, colours );
        const Vorl::OgreLock lock;
        Image().loadDynamicImage( colours.data, width, height, PF_BYTE_RGB ).save( path );
        return true;
    }
    catch ( const Exception& error )
    {
        Vorl::Assert( error.getDescription().c_str() );
        return false;
    }
}
