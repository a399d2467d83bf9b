#include <contrib/ogre/material/BuiltInProgram.h>

#include <optional>

#include <OgreHighLevelGpuProgram.h>
#include <OgreHighLevelGpuProgramManager.h>

#include <contrib/ogre/lock/OgreLock.h>

namespace Vorl
{

Ogre::GpuProgramPtr CompileBuiltInProgram( const Ogre::String& name, Ogre::GpuProgramType type,
    const char* source, const Ogre::NameValuePairList& parameters )
{
    std::optional<OgreLock> lock( std::in_place );
    auto& manager = Ogre::HighLevelGpuProgramManager::getSingleton();
    const auto program = manager.createProgram( name, Ogre::RGN_INTERNAL, "hlsl", type );
    manager.remove( program );
    program->setSource( source );
    program->setParameterList( parameters );
    lock.reset(); // who compiles at the same time may need it for a file
    program->load();
    return program;
}

} // namespace Vorl
