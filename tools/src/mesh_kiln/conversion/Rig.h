#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "PlacedScene.h"
#include "Pose.h"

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
    /// With `removeIdleBones` only the bones that move something remain, and the bones above them as long as there
    /// are not too many. Throws std::runtime_error when there still are.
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

    /// What an animation does to a bone.
    struct Motion
    {
        std::set<double> times;
        bool isStretched = false; ///< it or one above grows in some directions more than in others
    };

    using Tracks = std::map<std::uint32_t, const Fbx::Track*>;

    /// Those that move vertices.
    std::vector<bool> FindMovingNodes( std::uint32_t node ) const;
    std::vector<bool> ChooseBones( std::uint32_t node, bool removeIdleBones ) const;
    /// The engine scales axis by axis: those of the model as it was when the mesh was bound.
    static Pose GetPoseInModel( const Bone& bone, const Ogre::Affine3& place );
    Pose GetBindingPose( const Bone& bone ) const;
    Ogre::Affine3 GetPlace(
        const Bone& bone, Ogre::Affine3 above, const Tracks& tracks, double seconds ) const;
    Ogre::Affine3 GetPlace( const Bone& bone, const Tracks& tracks, double seconds ) const;
    std::vector<Motion> GetMotions( const Tracks& tracks ) const;
    /// Whether one of the tracks that move its bones is meant.
    bool HasTrack( const Fbx::Animation& animation, bool ( *isMeant )( const Fbx::Track& track ) ) const;
    Pose GetPose( const Bone& bone, const Tracks& tracks, double seconds, bool isStretched ) const;
    void AddAnimation(
        Ogre::Skeleton& skeleton, const std::string& name, const Fbx::Animation& animation ) const;

    const PlacedScene& m_scene;
    std::vector<Bone> m_bones;
    std::map<std::uint32_t, std::uint16_t> m_indices;
};

} // namespace MeshKiln
