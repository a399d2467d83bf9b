#pragma once

#include <cstdint>

#include <vorl/base/StringHash.h>

namespace Vorl
{

/// The input code of a key, a mouse button or a pad's button by the name that the console knows it by: "a",
/// "7", "f5", "space", "mouse_left", "pad_a". 0 for an unknown name.
std::uint32_t FindKeyCode( UtfStringView name );

} // namespace Vorl
