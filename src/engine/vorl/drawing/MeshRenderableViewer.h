#pragma once

#include <vorl/drawing/PassSubmitEntry.h>
#include <vorl/scene/FlatMeshRenderable.h>

/// How meshes are read from the records of a frame. Their viewer is `GetViewer( RT_MESH )`.
namespace Vorl
{

/// All of an entry but its pass.
PassSubmitEntry MakeMeshEntry( const FlatMeshRenderable::Entry& entry, const FrameNode& node );

/// The place of a mesh's entity, whatever its bones do.
Math::Matrix4 GetEntityMatrix( const FlatMeshRenderable& record );

} // namespace Vorl
