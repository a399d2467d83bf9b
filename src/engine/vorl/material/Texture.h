#pragma once

#include <OgrePrerequisites.h>
#include <OgreSharedPtr.h>

#include <vorl/resource/Resource.h>

namespace Vorl
{

/// A picture file as a texture of the render system, or in memory where there is none.
///
///     const SharedPtr<Texture> sky = ResourceManager::Instance()->Load<Texture>( "materials/textures/sky.dds" );
class Texture final : public SelfAware<Texture, Resource>
{
public:
    // These are always there, and stand in for those that are not.
    static constexpr const char* cErrorName = "materials/textures/error.dds";
    static constexpr const char* cErrorCubeName = "materials/textures/error_cube.dds";
    static constexpr const char* cWhiteName = "materials/textures/white.dds"; ///< for shadow maps

    using SelfAware::SelfAware;
    ~Texture() override;

    const Ogre::TexturePtr& GetOgreTexture() const { return m_texture; }

private:
    friend class TexturePlugin;

    Ogre::TexturePtr m_texture;
};

} // namespace Vorl
