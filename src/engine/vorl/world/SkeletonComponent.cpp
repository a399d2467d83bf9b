#include <vorl/world/SkeletonComponent.h>

#include <algorithm>

namespace Vorl
{

SkeletonComponent::SkeletonComponent( SharedPtr<const Skeleton> skeleton, Allocator* poseAllocator )
    : m_skeleton( std::move( skeleton ) )
{
    for ( Vector<Math::Transform>& pose : m_poseBuffers )
    {
        pose = Vector<Math::Transform>( poseAllocator );
        if ( m_skeleton )
            pose.assign( m_skeleton->GetNeutralPose().begin(), m_skeleton->GetNeutralPose().end() );
    }
}

std::int16_t SkeletonComponent::FindBoneIndex( std::uint32_t nameHash ) const
{
    const std::int16_t index = m_skeleton ? m_skeleton->GetBoneTable().FindBoneIndex( nameHash ) : -1;
    if ( index >= 0 )
        return index;
    const auto it = m_boneNameMap.find( nameHash );
    return it != m_boneNameMap.end() ? it->second : std::int16_t( -1 );
}

const Math::Transform* SkeletonComponent::FindAttachment( UtfStringView boneName ) const
{
    const std::size_t index = FindBoneIndex( StringHash::CalcHash( boneName ) );
    const Vector<Math::Transform>& pose = m_poseBuffers[POSE_MODEL];
    return index < pose.size() ? &pose[index] : nullptr;
}

int SkeletonComponent::CopyPose( Math::Transform* pose, int maxCount ) const
{
    const int boneCount = m_skeleton ? m_skeleton->GetBoneTable().GetBoneCount() : 0;
    const Vector<Math::Transform>& source = m_poseBuffers[POSE_GRAPHICS];
    const int count = std::max( std::min( { maxCount, boneCount, int( source.size() ) } ), 0 );
    std::copy_n( source.begin(), count, pose );
    return count;
}

} // namespace Vorl
