#include <vorl/ogre/OgreLogDispatcher.h>

#include <vorl/report/Report.h>

void Vorl::OgreLogDispatcher::messageLogged(
    const Ogre::String& message, Ogre::LogMessageLevel, bool, const Ogre::String&, bool& skipThisMessage )
{
    skipThisMessage = true;
    // The format that MeshKiln writes is the right one here; the library only knows a newer one.
    if ( message.find( "OgreMeshUpgrader" ) == message.npos )
        LogWithoutLocation( message.c_str() );
}
