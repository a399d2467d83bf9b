#pragma once

#include <cfloat>

#include <vorl/animation/AnimationBlendFunctionHolder.h>
#include <vorl/animation/AnimationRuntimeState.h>

namespace Vorl
{

/// Plays a window of an animation, for motion states and playing nodes alike.
struct Playback
{
    /// The position of what has not moved yet.
    static constexpr float cNotStarted = -1e-5f;

    const SkeletalAnim& animation;
    const AnimationBlendFunctionHolder& shape; ///< between two key frames
    float start = 0;
    float end = FLT_MAX;
    bool isLooped = true;
    bool isMirrored = false;

    /// Moves a position, in seconds from the window's start, by a step of either sign. Samples the pose there,
    /// adds the markers that were passed, and completes the state when a one-shot is over.
    void Play( float& position, float step, AnimationRuntimeState& state, SkeletonAnimablePose& pose ) const;
};

} // namespace Vorl
