#pragma once

#include <platform/physx/PxTriangleMesh.h>
#include <vorl/graphics/Mesh.h>

#include "Rig.h"

namespace MeshKiln
{

/// Builds the engine's mesh of one node: a record for each material, with the node's place in the scene
/// worked into the vertices.
class MeshBuilder
{
public:
    /// `rig` is null for a mesh that no bones move.
    MeshBuilder( const std::string& name, const PlacedScene& scene, std::uint32_t node, const Rig* rig );

    /// Its records refer to the builder's bone assignments.
    const Vorl::Mesh& GetMesh() const { return *m_mesh; }

    /// GetMesh as a mesh of the rendering library. The two share their buffers.
    Ogre::MeshPtr MakeOgreMesh( Ogre::SkeletonPtr skeleton ) const;

private:
    Vorl::SharedPtr<Vorl::Mesh> m_mesh;
    std::vector<Vorl::Mesh::BoneAssignments> m_boneAssignments;
};

/// The triangles of one node, cooked for collisions.
std::vector<char> CookCollision( const PlacedScene& scene, std::uint32_t node );

} // namespace MeshKiln
