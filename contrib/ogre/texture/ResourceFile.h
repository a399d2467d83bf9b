#pragma once

#include <optional>
#include <string>

#include <OgrePrerequisites.h>

namespace Vorl
{

/// The bytes of a file of the resource's group or of any other; nothing when there is none. Any thread may call it.
std::optional<std::string> ReadResourceFile( const std::string& name, Ogre::Resource& resource );

} // namespace Vorl
