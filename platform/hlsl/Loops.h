#pragma once

#include <cstdint>
#include <vector>

namespace Hlsl
{

/// The card takes textures from an array by constants alone, and so it does with offsets into them. This marks the loops
/// whose counters pick either in a simplified program, so that they are unrolled. Answers whether there are any.
bool MarkLoops( std::vector<std::uint32_t>& words );

} // namespace Hlsl
