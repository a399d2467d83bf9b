#include <vorl/skeleton/SkeletonUtils.h>

namespace Vorl
{

using Math::Transform;

void BlendTransforms(
    BoneTransforms& target, const BoneTransforms& from, const BoneTransforms& to, float weight )
{
    const std::size_t count = std::min( from.size(), to.size() );
    target.resize( count );
    for ( std::size_t i = 0; i < count; ++i )
        target.data()[i] = Transform::Blend( from.data()[i], to.data()[i], weight );
}

Transform Reflect( const Transform& transform, int axis )
{
    const Math::Vector3 flip( axis == 0 ? -1 : 1, axis == 1 ? -1 : 1, axis == 2 ? -1 : 1 );
    return { { transform.orientation.w, -( transform.orientation.Vector() * flip ) },
        transform.position * flip, transform.scale };
}

void MirrorPose( BoneTransforms& pose, const Skeleton& skeleton )
{
    const Vector<Skeleton::MirrorBone>& bones = skeleton.GetMirrorBones();
    pose.resize( std::max( pose.size(), bones.size() ) );
    for ( std::size_t i = 0; i < bones.size(); ++i )
    {
        if ( std::size_t( bones[i].partner ) > i )
            std::swap( pose[i], pose[bones[i].partner] );
        const Transform image = Reflect( pose[i], skeleton.GetMirrorAxis() );
        const Math::Quaternion back = bones[i].frame.Conjugate();
        const Math::Matrix3 turn = back.ToRotationMatrix();
        const auto scaleAlong = [&]( int axis )
        { return Dot( turn.rows[axis] * turn.rows[axis], image.scale ); };
        pose[i] = { back * image.orientation * bones[i].frame, turn * image.position,
            { scaleAlong( 0 ), scaleAlong( 1 ), scaleAlong( 2 ) } };
    }
}

void ComputeModelTransforms( BoneTransforms& model, const Skeleton& skeleton, const BoneTransforms& local )
{
    const int count = int( std::min( skeleton.GetParents().size(), local.size() ) );
    model.resize( count );
    for ( const std::int16_t bone : skeleton.GetBoneOrder() )
        if ( const int parent = skeleton.GetParents().data()[bone]; bone < count )
            model.data()[bone] = parent < 0 || parent >= count
                                     ? local.data()[bone]
                                     : Transform::Combine( model.data()[parent], local.data()[bone] );
}

void ComputeModelPose( BoneTransforms& model, const Skeleton& skeleton, const BoneTransforms& pose )
{
    const BoneTransforms& neutral = skeleton.GetNeutralPose();
    model.resize( std::min( neutral.size(), pose.size() ) );
    for ( std::size_t i = 0; i < model.size(); ++i )
        model.data()[i] = Transform::Combine( neutral.data()[i], pose.data()[i] );
    ComputeModelTransforms( model, skeleton, model );
}

} // namespace Vorl
