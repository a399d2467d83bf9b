#include <vorl/ogre/ImageCodecs.h>

#include <dlfcn.h>

#include <contrib/ogre/lock/OgreLock.h>

#include <OgreCodec.h>
#include <OgreRoot.h>

namespace Vorl::ImageCodecs
{

void Load()
{
    const OgreLock lock;
    if ( Ogre::Codec::isCodecRegistered( "png" ) )
        return;
    // The code stays for good: the libraries behind it lose memory each time they are unloaded.
    [[maybe_unused]] static const void* const s_pinned =
        dlopen( VORL_OGRE_PLUGINS "/Codec_FreeImage.so", RTLD_LAZY );
    Ogre::Root::getSingleton().loadPlugin( VORL_OGRE_PLUGINS "/Codec_FreeImage" );
}

} // namespace Vorl::ImageCodecs
