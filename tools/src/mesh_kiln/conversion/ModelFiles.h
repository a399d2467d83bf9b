#pragma once

#include <OgrePrerequisites.h>
#include <vorl/io/MemoryStream.h>

/// The engine's model files. They have the rendering library's form, which its own programs read too once the
/// key at the start of a mesh file is theirs again.
namespace MeshKiln
{

Vorl::MemoryStream WriteMeshFile( const Ogre::Mesh& mesh );
Vorl::MemoryStream WriteSkeletonFile( const Ogre::Skeleton& skeleton );

/// A cooked triangle mesh behind the letter that says so.
Vorl::MemoryStream WriteCollisionFile( const std::vector<char>& cooked );

} // namespace MeshKiln
