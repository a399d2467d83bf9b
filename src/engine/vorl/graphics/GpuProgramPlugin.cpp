#include <vorl/graphics/GpuProgramPlugin.h>

#include <OgreGpuProgramParams.h>

namespace Vorl
{

const Ogre::GpuSharedParametersPtr& FindGpuSharedParams( const GpuProgramPlugin& plugin, UtfStringView name )
{
    static const Ogre::GpuSharedParametersPtr none;
    const auto found = plugin.sharedParams.find( name );
    return found == plugin.sharedParams.end() ? none : found->second;
}

} // namespace Vorl
