#pragma once

#include <optional>

#include <vorl/reflection/VertexElement.h>

#include <OgreHardwareVertexBuffer.h>

namespace Vorl
{

/// What an element of a vertex means and how it is kept, in the rendering library's terms and back. The
/// numbers of the two differ. What the other side does not have is reported and gives nothing.
std::optional<Ogre::VertexElementSemantic> ToOgre( VertexElementSemantic semantic );
std::optional<Ogre::VertexElementType> ToOgre( VertexElementType type );
std::optional<VertexElementSemantic> FromOgre( Ogre::VertexElementSemantic semantic );
std::optional<VertexElementType> FromOgre( Ogre::VertexElementType type );

} // namespace Vorl
