#pragma once

#include <string>
#include <string_view>

namespace Fbx
{

/// Where the file gives triangles no material, the parser makes one up, with a name that some programs give real
/// ones. This renames the real ones, before the parser reads the file.
void RenameDefaultMaterials( std::string& file );

/// The name of a material as it was in the file; empty for the one that the parser made up.
std::string ToMaterialName( std::string_view name );

} // namespace Fbx
