#include <vorl/ogre/ImageCodecs.h>

#include <contrib/ogre/lock/OgreLock.h>

#include <OgreCodec.h>
#include <OgreRoot.h>

namespace Vorl::ImageCodecs
{

void Load()
{
    const OgreLock lock;
    if ( !Ogre::Codec::isCodecRegistered( "png" ) )
        Ogre::Root::getSingleton().loadPlugin( VORL_OGRE_PLUGINS "/Codec_FreeImage" );
}

} // namespace Vorl::ImageCodecs
