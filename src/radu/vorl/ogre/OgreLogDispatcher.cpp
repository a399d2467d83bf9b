#include <vorl/ogre/OgreLogDispatcher.h>

#include <vorl/report/Report.h>

void Vorl::OgreLogDispatcher::messageLogged(
    const Ogre::String& message, Ogre::LogMessageLevel, bool, const Ogre::String&, bool& skipThisMessage )
{
    LogWithoutLocation( message.c_str() );
    skipThisMessage = true;
}
