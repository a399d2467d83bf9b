#pragma once

#include <string>
#include <string_view>

namespace Vorl
{

/// The rendering library believes all that a mesh file says, and aborts, takes gigabytes or reads beyond its memory
/// where that is wrong. This answers the file as the library may have it: under its own key, and without the chunks
/// that the engine does not use. Throws std::runtime_error, with the reason, for a file that is damaged.
std::string CheckMeshFile( std::string_view bytes );

} // namespace Vorl
