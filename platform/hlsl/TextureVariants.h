#pragma once

#include <cstdint>
#include <vector>

namespace glslang
{
class TIntermediate;
}

/// Where a texture is read both with a comparison and without, the reader declares it twice. That does for a texture by
/// itself, but nobody sets the second of a parameter, a variable or an array.
namespace Hlsl
{

/// Makes one of these two again.
void UnifyTextures( glslang::TIntermediate& tree );

/// Makes one type of those for textures that are compared and those that are not. Duplicates stay.
void UnifyTextureTypes( std::vector<std::uint32_t>& words );

} // namespace Hlsl
