#pragma once

#include "Nodes.h"

namespace Fbx
{

/// Throws std::runtime_error with the reason when the mesh is damaged.
Mesh ConvertMesh( const aiMesh& source, const aiScene& scene, const NodeNames& nodes );

} // namespace Fbx
