#pragma once

#include <cstdint>

#include <directx/dxgiformat.h>

#include <OgrePixelFormat.h>

/// The formats of pixels, as the rendering library names them and as the card and DDS files do.
namespace Vorl
{

/// Unknown for what no texture is made in.
DXGI_FORMAT ToDxgiFormat( Ogre::PixelFormat format );

/// Unknown for what the library has no name for. Every depth is PF_DEPTH.
Ogre::PixelFormat ToPixelFormat( DXGI_FORMAT format );

/// The format that a texture gets when that one is asked for.
Ogre::PixelFormat GetClosestSupportedPixelFormat( Ogre::PixelFormat format );

/// Red, green, blue and alpha with the depth of that one, in which its greys stay grey.
Ogre::PixelFormat GetFourChannelFormat( Ogre::PixelFormat format );

/// The least that can be copied of a format.
struct TexelBlock
{
    std::uint32_t bytes = 0; ///< 0 for a format that is not in the table
    std::uint32_t edge = 1;  ///< 4 where it is compressed
};

TexelBlock GetTexelBlock( DXGI_FORMAT format );

bool CanBeDrawnInto( DXGI_FORMAT format );

/// Through unordered access.
bool CanBeWrittenByPrograms( DXGI_FORMAT format );

/// For a format of depth: that of its texture, and that through which programs read it.
DXGI_FORMAT GetDepthTypelessFormat( DXGI_FORMAT format );
DXGI_FORMAT GetDepthShaderResourceFormat( DXGI_FORMAT format );

} // namespace Vorl
