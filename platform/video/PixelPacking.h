#pragma once

#include <cstdint>

#include <theora/codec.h>

namespace Theora
{

/// Writes the picture's part of a frame as texels of Y, U, V and a spare byte, `stride` of them from row to row.
void PackPicture( const th_info& info, const th_ycbcr_buffer planes, std::uint8_t* texels, int stride );

} // namespace Theora
