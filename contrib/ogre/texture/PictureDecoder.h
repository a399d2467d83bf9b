#pragma once

#include <string>

#include <contrib/ogre/texture/TextureLevels.h>

namespace Vorl
{

/// A picture as red, green, blue and alpha, whatever its file stores: of 8 bits, but 16 bits and floats keep their
/// depth. The extension tells the kind of those that bear no mark. What is broken throws.
TextureLevels DecodePicture( const std::string& extension, std::string& bytes, bool withSmallerLevels );

} // namespace Vorl
