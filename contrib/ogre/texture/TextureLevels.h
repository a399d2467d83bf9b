#pragma once

#include <span>
#include <vector>

#include <contrib/ogre/texture/TextureFormats.h>

#include <OgreTexture.h>

namespace Vorl
{

/// The size of one level, with its rows packed. Where the format is compressed, rows are rows of blocks.
struct TextureLevelSize
{
    std::size_t GetSlicePitch() const { return std::size_t( rowPitch ) * rows; }

    std::size_t GetBytes() const { return GetSlicePitch() * depth; }

    std::uint32_t width;
    std::uint32_t height;
    std::uint32_t depth;
    std::uint32_t rowPitch;
    std::uint32_t rows;
};

/// The kind, format and size of a texture.
struct TextureLayout
{
    static constexpr std::uint32_t cMaxEdge = 16384;
    static constexpr std::uint32_t cMaxLayers = 2048; ///< also the longest edge of a volume

    TextureLevelSize GetLevel( std::uint32_t level ) const;

    /// Of all levels of all layers.
    std::size_t GetBytes() const;

    /// As cards count them.
    std::uint32_t GetSubresource( std::uint32_t layer, std::uint32_t level ) const
    {
        return layer * levels + level;
    }

    /// Whether a card can have it.
    bool IsPossible() const;

    Ogre::TextureType type = Ogre::TEX_TYPE_2D;
    DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
    std::uint32_t width = 1;
    std::uint32_t height = 1;
    std::uint32_t depth = 1;  ///< of a volume
    std::uint32_t layers = 1; ///< slices of an array, faces of a cube
    std::uint32_t levels = 1;
    std::uint32_t sampleCount = 1;
    std::uint32_t sampleQuality = 0;
};

/// A texture's pixels as plain bytes: layer by layer, each with all its levels.
struct TextureLevels : TextureLayout
{
    std::span<const std::uint8_t> Get( std::uint32_t layer, std::uint32_t level ) const;
    std::span<std::uint8_t> Get( std::uint32_t layer, std::uint32_t level );

    /// A level's pixels for the library to convert or scale.
    Ogre::PixelBox GetPixelBox( std::uint32_t layer, std::uint32_t level );

    std::vector<std::uint8_t> bytes;
};

} // namespace Vorl
