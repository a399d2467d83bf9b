#pragma once

#include <cstdint>
#include <vector>

#include <assimp/mesh.h>

namespace Fbx
{

/// Cuts the polygons of a mesh into triangles: three corners for each. Points and lines are left out. Throws
/// std::runtime_error when the mesh is damaged.
std::vector<std::uint32_t> CutPolygons( const aiMesh& mesh );

/// Cuts and turns the polygons of a mesh so that the parser can make its normals: it goes by the first corner of each
/// face, which must not be an inward one.
void PrepareForNormals( aiMesh& mesh );

} // namespace Fbx
