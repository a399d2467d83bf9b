#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "Fbx.h"

namespace Fbx
{

/// Nodes that share a mesh can each have materials of their own, but the parser knows only those of the first. This
/// reads the others from the file and gives their nodes copies of the mesh.
void GiveOwnMaterials( Scene& scene, std::string& file,
    const std::function<std::optional<std::uint32_t>( std::string_view name )>& findNode );

} // namespace Fbx
