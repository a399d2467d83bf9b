#pragma once

#include <string_view>

#include <contrib/ogre/texture/TextureLevels.h>

namespace Vorl
{

bool IsDdsFile( std::string_view bytes );

/// Throws std::runtime_error, with the reason, for a file that is cut off or that no card could take.
TextureLevels DecodeDdsFile( std::string_view bytes );

} // namespace Vorl
