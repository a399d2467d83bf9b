#pragma once

#include <cstddef>

namespace Vorl
{

class MemoryStream;
class Mesh;

/// A mesh file has the rendering library's form, but for this key, which is as long as the library's own.
inline constexpr const char* MeshKey = "[VorlSerializer_v1.41]";
inline constexpr const char* LibraryMeshKey = "[MeshSerializer_v1.41]";
inline constexpr std::size_t MeshKeyOffset = 2;

/// Fills an empty mesh from a file. Throws a sentence about a file that is of another kind or damaged. It needs the
/// rendering library's managers and a buffer manager.
void ReadMeshFile( MemoryStream& file, Mesh& mesh );

} // namespace Vorl
