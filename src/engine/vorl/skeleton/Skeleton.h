#pragma once

#include <mutex>

#include <vorl/math/Transform.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/resource/Resource.h>
#include <vorl/skeleton/BoneTable.h>
#include <vorl/skeleton/SkeletalAnim.h>

namespace Vorl
{

/// The bones that meshes are bound to, and the animations made for them. A pose has a transform for each bone.
/// It is known by the name of its ".skeleton" file; see SkeletonFile.h.
class Skeleton : public SelfAware<Skeleton, Resource>
{
public:
    /// How a bone is mirrored: it takes its partner's pose, which `frame` turns into its own space.
    struct MirrorBone
    {
        std::int16_t partner;
        Math::Quaternion frame;
    };

    explicit Skeleton( UtfStringView name )
        : SelfAware( name )
    {
    }

    Skeleton( BoneTable boneTable, Vector<Math::Transform> neutralPose,
        Vector<Math::Transform> inverseBindingPoses, Vector<SharedPtr<SkeletalAnim>> animations = {} );

    /// Fills it before anybody uses it; the neutral pose is the binding pose.
    void SetBones( BoneTable boneTable, Vector<Math::Transform> neutralPose );

    void SetAnimations( Vector<SharedPtr<SkeletalAnim>> animations )
    {
        m_animations = std::move( animations );
    }

    /// The axis is 0, 1 or 2. Bones that are in no pair are their own partners.
    void SetMirror( int axis, const Vector<std::pair<std::int16_t, std::int16_t>>& pairs );

    int GetBoneCount() const { return int( m_neutralPose.size() ); }

    /// Each bone in the space of its parent.
    const Vector<Math::Transform>& GetNeutralPose() const { return m_neutralPose; }

    /// Position, orientation and scale of the bone in the model, each inverted by itself.
    const Math::Transform& GetInverseBindingPose( std::int16_t bone ) const
    {
        return m_inverseBindingPoses[bone];
    }

    const BoneTable& GetBoneTable() const { return m_boneTable; }

    /// For each bone; -1 for a root.
    const Vector<std::int16_t>& GetParents() const { return m_parents; }

    /// The bones, each after its parent. Those that hang under themselves are missing.
    const Vector<std::int16_t>& GetBoneOrder() const { return m_boneOrder; }

    int GetMirrorAxis() const { return m_mirrorAxis; }

    const Vector<MirrorBone>& GetMirrorBones() const { return m_mirrorBones; }

    const Vector<SharedPtr<SkeletalAnim>>& GetAnimations() const { return m_animations; }

    /// Null when there is none of that name.
    const SkeletalAnim* FindAnimationByName( IdString name ) const
    {
        for ( const SharedPtr<SkeletalAnim>& animation : m_animations )
            if ( animation->GetName() == name )
                return animation.get();
        return nullptr;
    }

    /// Writes into the log, once for each name, that something hangs from a bone that is not there.
    void TellOfMissingBone( UtfStringView name ) const;

private:
    BoneTable m_boneTable;
    Vector<Math::Transform> m_neutralPose;
    Vector<Math::Transform> m_inverseBindingPoses;
    Vector<SharedPtr<SkeletalAnim>> m_animations;
    Vector<std::int16_t> m_parents;
    Vector<std::int16_t> m_boneOrder;
    Vector<MirrorBone> m_mirrorBones;
    int m_mirrorAxis = 0;
    mutable std::mutex m_mutex;
    mutable FlatSet<StringHash> m_missingBones; ///< that have been told of; guarded by the mutex
};

} // namespace Vorl
