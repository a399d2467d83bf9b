#include <vorl/scene/PosedBounds.h>

#include <algorithm>
#include <limits>

#include <vorl/world/SkeletonComponent.h>

namespace Vorl
{

using Math::Vector3;

namespace
{

/// Where points lie. It is cheaper to add to than a box.
struct Extent
{
    void Add( const Vector3& point )
    {
        min = Min( min, point );
        max = Max( max, point );
    }

    Vector3 min{ std::numeric_limits<float>::max() };
    Vector3 max{ std::numeric_limits<float>::lowest() };
};

} // namespace

Math::Aabb GetPosedBounds( const Math::Aabb& atRest, const SkeletonComponent& bones )
{
    const Vector<Math::Transform>& pose = bones.GetPose( SkeletonComponent::POSE_GRAPHICS );
    const int count = std::min( bones.GetSkeletonPoseCount(), int( pose.size() ) );
    if ( count == 0 )
        return {};
    Extent bound, drawn, growth;
    for ( int bone = 0; bone < count; ++bone )
    {
        const Math::Transform& inverse =
            bones.GetSkeletonHolder()->GetInverseBindingPose( std::int16_t( bone ) );
        bound.Add( -inverse.position );
        drawn.Add( pose[bone].position );
        growth.Add( pose[bone].scale * inverse.scale );
    }
    // Bones turn, so what reaches out on one side may do so on any other.
    const Vector3 beyond = Max( Max( bound.min - atRest.GetMin(), atRest.GetMax() - bound.max ), Vector3() );
    const Vector3 largest = Max( growth.max, -growth.min );
    const Vector3 reach( beyond.Length() * std::max( { largest.x, largest.y, largest.z } ) );
    return Math::Aabb::FromCorners( drawn.min - reach, drawn.max + reach );
}

} // namespace Vorl
