#pragma once

#include <span>

#include <OgrePrerequisites.h>
#include <OgreSharedPtr.h>

#include <contrib/ogre/material/MatrixMath.h>
#include <vorl/base/StringHash.h>
#include <vorl/base/UnorderedMap.h>

namespace Vorl
{

/// Tells from frame to frame what is drawn: two ids of a renderable.
constexpr std::uint64_t MakeHistoryKey( std::uint32_t first, std::uint32_t second )
{
    return ( std::uint64_t( first ) << 32 ) + second;
}

/// What the last frame has drawn. All contexts may read one, while nobody writes it.
struct DrawHistory
{
    UnorderedMap<std::uint64_t, std::span<const Math::Matrix4>> worldMatrices; ///< by history key
    UnorderedMap<StringHash, PreciseMatrix> viewProjections;                   ///< by the camera's name
    UnorderedMap<std::uint64_t, Math::Vector4> velocities;                     ///< by history key
};

/// What a render context keeps for the automatic constants.
struct DrawTables
{
    static constexpr std::size_t cTextureUnits = 16;
    using Textures = std::array<Ogre::TexturePtr, cTextureUnits>;

    Textures firstTextures; ///< by unit, for units that have none of their own
    Textures secondTextures;
    const DrawHistory* history = nullptr;

    /// From the first table, else from the second; null when neither has one.
    Ogre::Texture* FindTexture( std::size_t unit ) const
    {
        if ( unit >= cTextureUnits )
            return nullptr;
        return ( firstTextures[unit] ? firstTextures[unit] : secondTextures[unit] ).get();
    }
};

} // namespace Vorl
