#pragma once

#include <string>

namespace Fbx
{

/// The parser leaves out normals, colours and texture coordinates that belong to whole polygons or objects, or by an
/// index to points. So this gives them to each corner before the file is parsed.
void SpreadLayers( std::string& file );

} // namespace Fbx
