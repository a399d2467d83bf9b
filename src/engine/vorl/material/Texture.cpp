#include <vorl/material/Texture.h>

#include <OgreTextureManager.h>

#include <vorl/material/LibraryResource.h>

namespace Vorl
{

Texture::~Texture()
{
    ReleaseLibraryResource<Ogre::TextureManager>( m_texture );
}

} // namespace Vorl
