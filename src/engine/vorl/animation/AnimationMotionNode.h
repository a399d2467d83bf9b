#pragma once

#include <vorl/animation/Playback.h>
#include <vorl/base/IdString.h>

namespace Vorl
{

/// A state that plays one animation.
class AnimationMotionNode : public SelfAware<AnimationMotionNode, AnimationStateNode>
{
public:
    IdString animName;
    AnimationBlendFunctionHolder blendFunction;
    bool loop = true;
    bool mirror = false;
    float startTime = 0;
    float endTime = FLT_MAX;
    float speed = 1;
    float firstPosition = Playback::cNotStarted; ///< not stored

    AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& layer ) const override;

    bool RunsItself() const override { return true; }

    IdString GetAnimationName() const override { return animName; }

    void MakeBlocks( AnimationRuntimeState& state ) const override;
    void UpdatePose( AnimationRuntimeState& state, float timeStep ) const override;

    static void Describe( TypeBuilder<AnimationMotionNode>& type );
};

} // namespace Vorl
