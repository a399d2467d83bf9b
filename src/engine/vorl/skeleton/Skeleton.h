#pragma once

#include <vorl/math/Transform.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/skeleton/BoneTable.h>
#include <vorl/skeleton/SkeletalAnim.h>

namespace Vorl
{

/// The bones that meshes are bound to, and the animations made for them. A pose has a transform for each bone.
class Skeleton
{
public:
    Skeleton( BoneTable boneTable, Vector<Math::Transform> neutralPose,
        Vector<Math::Transform> inverseBindingPoses, Vector<SharedPtr<SkeletalAnim>> animations = {} )
        : m_boneTable( std::move( boneTable ) )
        , m_neutralPose( std::move( neutralPose ) )
        , m_inverseBindingPoses( std::move( inverseBindingPoses ) )
        , m_animations( std::move( animations ) )
    {
    }

    int GetBoneCount() const { return int( m_neutralPose.size() ); }

    const Vector<Math::Transform>& GetNeutralPose() const { return m_neutralPose; }

    const Math::Transform& GetInverseBindingPose( std::int16_t bone ) const
    {
        return m_inverseBindingPoses[bone];
    }

    const BoneTable& GetBoneTable() const { return m_boneTable; }

    /// Null when there is none of that name.
    const SkeletalAnim* FindAnimationByName( IdString name ) const
    {
        for ( const SharedPtr<SkeletalAnim>& animation : m_animations )
            if ( animation->GetName() == name )
                return animation.get();
        return nullptr;
    }

private:
    BoneTable m_boneTable;
    Vector<Math::Transform> m_neutralPose;
    Vector<Math::Transform> m_inverseBindingPoses;
    Vector<SharedPtr<SkeletalAnim>> m_animations;
};

} // namespace Vorl
