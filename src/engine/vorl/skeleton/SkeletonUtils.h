#pragma once

#include <vorl/skeleton/Skeleton.h>

namespace Vorl
{

/// A transform for each bone. Those of animations are relative to the neutral pose.
using BoneTransforms = Vector<Math::Transform>;

/// Math::Transform::Blend for as many bones as both have. The target may be either of them.
void BlendTransforms(
    BoneTransforms& target, const BoneTransforms& from, const BoneTransforms& to, float weight );

/// The pose of an animation at a time. The function shapes the weight between two key frames.
template<class Function = std::identity>
void SampleAnimation(
    BoneTransforms& target, const SkeletalAnim& animation, float time, const Function& shape = {} )
{
    const SkeletalAnim::Sample sample = animation.FindKeyFrames( time );
    BlendTransforms( target, *sample.previous, *sample.next, shape( sample.weight ) );
}

/// A transform as a mirror across the axis 0, 1 or 2 shows it.
Math::Transform Reflect( const Math::Transform& transform, int axis );

/// Exchanges left and right.
void MirrorPose( BoneTransforms& pose, const Skeleton& skeleton );

/// From each bone in the space of its parent to each in that of the model. The two may be the same.
void ComputeModelTransforms( BoneTransforms& model, const Skeleton& skeleton, const BoneTransforms& local );

/// ComputeModelTransforms from a pose, which has all bones and is relative to the neutral one.
void ComputeModelPose( BoneTransforms& model, const Skeleton& skeleton, const BoneTransforms& pose );

} // namespace Vorl
