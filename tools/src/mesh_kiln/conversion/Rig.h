#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "PlacedScene.h"

namespace MeshKiln
{

/// The bones that move the meshes of one node, and how they stand and move.
///
///     Rig rig( scene, node, false );
///     rig.GetBoneIndex( influence.node );
///     Ogre::SkeletonPtr skeleton = rig.MakeSkeleton( "rock.skeleton" );
class Rig
{
public:
    /// With `removeIdleBones` only the bones that move something remain, and the bones above them. Throws
    /// std::runtime_error when there are too many.
    Rig( const PlacedScene& scene, std::uint32_t node, bool removeIdleBones );

    std::uint16_t GetBoneIndex( std::uint32_t node ) const { return m_indices.at( node ); }

    /// The skeleton with every animation that moves one of its bones.
    Ogre::SkeletonPtr MakeSkeleton( const std::string& name ) const;

private:
    /// A bone of the skeleton.
    struct Bone
    {
        std::uint32_t node;
        std::string name;
        const Bone* parent = nullptr;
        std::vector<std::uint32_t> path;   ///< the nodes below the bone above, down to this one
        std::vector<std::uint32_t> movers; ///< the nodes whose tracks move it, seen from the bone above
        Ogre::Affine3 binding;             ///< where it stood in the scene when the mesh was bound to it
    };

    /// Position, rotation and scale relative to the bone above.
    struct Pose
    {
        Ogre::Vector3 position;
        Ogre::Quaternion rotation;
        Ogre::Vector3 scale;
    };

    using Tracks = std::map<std::uint32_t, const Fbx::Track*>;

    std::vector<bool> ChooseBones( std::uint32_t node, bool removeIdleBones ) const;
    static Pose Decompose( const Ogre::Affine3& place );
    Pose GetBindingPose( const Bone& bone ) const;
    Pose GetPose( const Bone& bone, const Tracks& tracks, double seconds ) const;
    static bool IsNear( const Pose& a, const Pose& b );
    void AddAnimation(
        Ogre::Skeleton& skeleton, const std::string& name, const Fbx::Animation& animation ) const;

    const PlacedScene& m_scene;
    std::vector<Bone> m_bones;
    std::map<std::uint32_t, std::uint16_t> m_indices;
};

} // namespace MeshKiln
