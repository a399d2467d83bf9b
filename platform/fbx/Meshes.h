#pragma once

#include <assimp/Importer.hpp>

#include "Nodes.h"

namespace Fbx
{

/// Reads the meshes of the scene that was parsed. Throws std::runtime_error with the reason when one is damaged.
std::vector<Mesh> ReadMeshes( Assimp::Importer& importer, const NodeNames& nodes );

} // namespace Fbx
