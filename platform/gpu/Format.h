#pragma once

#include <array>
#include <cstddef>

#include <directx/dxgiformat.h>

namespace Gpu
{

/// The least that can be copied of a format: a texel, or 4 by 4 of them where it is compressed.
struct Block
{
    unsigned bytes = 0; ///< 0: the software GPU does not have the format
    unsigned edge = 1;
};

Block GetBlock( DXGI_FORMAT format );

/// Red, green, blue and alpha; or depth and stencil.
using Colour = std::array<float, 4>;

/// False for what cannot be drawn into: compressed and typeless formats.
bool HasColours( DXGI_FORMAT format );

/// Writes the channels whose bits are set in `channels`.
void WriteTexel( DXGI_FORMAT format, const Colour& colour, std::byte* texel, unsigned channels = 0xF );
Colour ReadTexel( DXGI_FORMAT format, const std::byte* texel );

} // namespace Gpu
