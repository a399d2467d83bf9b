#pragma once

#include <OgrePrerequisites.h>
#include <vorl/io/MemoryStream.h>

/// The engine's model files. They have the rendering library's form, which its own programs read too once the
/// key at the start of a mesh file is theirs again.
namespace MeshKiln
{

/// Stands at this place of a mesh file, and is as long as the library's own key.
inline constexpr const char* MeshKey = "[VorlSerializer_v1.41]";
inline constexpr const char* LibraryMeshKey = "[MeshSerializer_v1.41]";
inline constexpr std::size_t MeshKeyOffset = 2;

Vorl::MemoryStream WriteMeshFile( const Ogre::Mesh& mesh );
Vorl::MemoryStream WriteSkeletonFile( const Ogre::Skeleton& skeleton );

/// A cooked triangle mesh behind the letter that says so.
Vorl::MemoryStream WriteCollisionFile( const std::vector<char>& cooked );

} // namespace MeshKiln
