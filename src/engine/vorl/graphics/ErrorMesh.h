#pragma once

#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

class Mesh;

inline constexpr const char* cErrorMeshName = "meshes/error.mesh";

/// What stands in for a mesh that is missing: the file of that name, or else a cube with the error material.
SharedPtr<Mesh> LoadErrorMesh();

} // namespace Vorl
