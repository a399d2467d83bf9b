#pragma once

#include <string>

namespace Fbx
{

/// The parser moves everything straight ahead from key to key. So this gives the animations of a file more keys
/// before it is parsed: where a value is held until the next key, where it runs in a curve, and where a node turns about
/// several axes at once.
void StraightenCurves( std::string& file );

} // namespace Fbx
