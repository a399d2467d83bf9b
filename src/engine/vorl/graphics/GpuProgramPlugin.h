#pragma once

#include <vorl/base/UnorderedMap.h>

#include <OgrePrerequisites.h>

namespace Vorl
{

/// Keeps what GPU programs load and share.
struct GpuProgramPlugin
{
    /// Named constants that several programs share, by the hash of their set's name.
    UnorderedMap<StringHash, Ogre::GpuSharedParametersPtr> sharedParams;
};

/// The set of a name; an empty pointer when there is none.
const Ogre::GpuSharedParametersPtr& FindGpuSharedParams( const GpuProgramPlugin& plugin, UtfStringView name );

} // namespace Vorl
