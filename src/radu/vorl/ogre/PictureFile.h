#pragma once

#include <string>
#include <string_view>

namespace Vorl
{

/// Throws std::runtime_error, with the reason, for a picture that the codec of that name must not be given. Some
/// take a cut-off file for a whole one, wait for its rest for ever, or write beyond their memory.
void CheckPictureFile( std::string codec, std::string_view bytes );

} // namespace Vorl
