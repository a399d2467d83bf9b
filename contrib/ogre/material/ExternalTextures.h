#pragma once

#include <OgrePrerequisites.h>

namespace Vorl
{

/// Tells the library's external texture sources of the "texture_source" blocks of a material that has its textures, or
/// that it has none any more. A source that is not there yet calls this itself when it comes. Needs OgreLock.
void DefineExternalTextures( const Ogre::Material& material );

} // namespace Vorl
