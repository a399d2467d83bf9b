#pragma once

#include <vorl/base/Array.h>
#include <vorl/reflection/TypeName.h>
#include <vorl/skeleton/Skeleton.h>

namespace Vorl
{

/// The skeleton of an entity as it stands at the moment. Whoever animates it fills the poses.
class SkeletonComponent
{
public:
    enum PoseSpace
    {
        POSE_MODEL, ///< as seen from the entity: what others that hang under it go by
        POSE_WORLD,
        POSE_GRAPHICS, ///< what is drawn
        POSE_WORK,     ///< for whoever computes the others
        POSE_COUNT
    };

    /// The poses start as the neutral one. Their memory comes from the allocator.
    explicit SkeletonComponent(
        SharedPtr<const Skeleton> skeleton, Allocator* poseAllocator = GetDefaultAllocatorCore() );

    SkeletonComponent( SkeletonComponent&& ) = default;

    const SharedPtr<const Skeleton>& GetSkeletonHolder() const { return m_skeleton; }

    int GetSkeletonPoseCount() const { return m_skeleton ? m_skeleton->GetBoneCount() : 0; }

    Vector<Math::Transform>& GetPose( PoseSpace space ) { return m_poseBuffers[space]; }

    const Vector<Math::Transform>& GetPose( PoseSpace space ) const { return m_poseBuffers[space]; }

    /// Gives a bone a further name. Those of the skeleton come first.
    void AddBoneName( IdString name, std::int16_t bone ) { m_boneNameMap[name.GetHash()] = bone; }

    /// -1 for an unknown name.
    std::int16_t FindBoneIndex( std::uint32_t nameHash ) const;

    /// The bone of a name as seen from the entity; null when there is none.
    const Math::Transform* FindAttachment( UtfStringView boneName ) const;

    /// Copies what is drawn, up to a number of bones. Returns how many it were.
    int CopyPose( Math::Transform* pose, int maxCount ) const;

    static void Describe( TypeBuilder<SkeletonComponent>& type );

private:
    Array<Vector<Math::Transform>, POSE_COUNT> m_poseBuffers;
    FlatMap<std::uint32_t, std::int16_t> m_boneNameMap;
    SharedPtr<const Skeleton> m_skeleton;
};

} // namespace Vorl
