#pragma once

#include <string_view>

/// The library's codecs are named in lower case.
namespace Vorl
{

/// Throws std::runtime_error, with the reason, for a picture that the codec must not be given. Some take a cut-off file
/// for a whole one, wait for its rest for ever, write beyond their memory, or take gigabytes for a size that no texture
/// can have.
void CheckPictureFile( std::string_view codec, std::string_view bytes );

/// Whether the file, which has been checked, has 16 bits for each texel and none of them for alpha. Its codec gives 0
/// there all the same.
bool LacksAlphaBits( std::string_view codec, std::string_view bytes );

} // namespace Vorl
