#pragma once

#include <OgreLog.h>

namespace Vorl
{

/// Writes the rendering library's log into the engine's.
class OgreLogDispatcher final : public Ogre::LogListener
{
public:
    void messageLogged( const Ogre::String& message, Ogre::LogMessageLevel level, bool maskDebug,
        const Ogre::String& logName, bool& skipThisMessage ) override;
};

} // namespace Vorl
