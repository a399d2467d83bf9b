#include <vorl/material/GpuProgram.h>

#include <OgreGpuProgramManager.h>
#include <OgreHighLevelGpuProgramManager.h>

#include <vorl/material/LibraryResource.h>

namespace Vorl
{

GpuProgram::~GpuProgram()
{
    const OgreLock lock;
    m_defaults = {};
    if ( m_program && m_program->getCreator() == Ogre::GpuProgramManager::getSingletonPtr() )
        ReleaseLibraryResource<Ogre::GpuProgramManager>( m_program );
    else
        ReleaseLibraryResource<Ogre::HighLevelGpuProgramManager>( m_program );
}

} // namespace Vorl
