#pragma once

#include <OgreStringVector.h>
#include <OgreTexture.h>

#include <vorl/base/IdString.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Matrix4.h>

namespace Vorl
{

/// How a script wants a texture file read.
struct TextureOptions
{
    Ogre::TextureType type = Ogre::TEX_TYPE_2D;
    int mipmaps = Ogre::MIP_DEFAULT;
    Ogre::PixelFormat format = Ogre::PF_UNKNOWN;
    bool hardwareGamma = false;

    bool operator==( const TextureOptions& ) const = default;
};

/// What the engine adds to a texture unit. Its textures are here too, as the library would write what one unit wishes
/// into a texture that others are drawn with.
struct UnitRecord
{
    static constexpr std::size_t cMostFrames = 4096;

    enum class Content : std::uint8_t
    {
        Named,
        Shadow,
        Compositor,
        Shared ///< the scene's texture of the name `sharedTextureName`
    };

    enum class Binding : std::uint8_t
    {
        Fragment,
        Vertex,
        Geometry,
        Compute
    };

    /// A "texture_source" block.
    struct ExternalSource
    {
        Ogre::String type; ///< empty when there is none
        Vector<std::pair<Ogre::String, Ogre::String>> parameters;
    };

    Content content = Content::Named;
    Binding binding = Binding::Fragment;
    IdString sharedTextureName;
    Ogre::String alias;
    ExternalSource externalSource;

    Ogre::StringVector textureNames; ///< one for each frame; of a cube with several, one for each face
    TextureOptions options;
    float duration = 0;              ///< of all frames, in seconds
    Vector<Ogre::TexturePtr> frames; ///< once the material is loaded

    /// What it shows at a time; null when it has no texture of its own.
    const Ogre::TexturePtr& GetTexture( float seconds = 0 ) const;
};

/// The transform of a unit's coordinates at a time, with what scrolls, turns and waves.
Math::Matrix4 GetTextureTransform( const Ogre::TextureUnitState& unit, float seconds );

} // namespace Vorl
