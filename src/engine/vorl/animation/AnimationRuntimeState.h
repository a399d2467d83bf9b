#pragma once

#include <vorl/animation/AnimationGraphInstanceDesc.h>
#include <vorl/animation/AnimationNode.h>
#include <vorl/animation/SkeletonAnimablePose.h>

namespace Vorl
{

struct AnimationStateTransition;

/// A state node as it runs for one entity.
struct AnimationRuntimeState
{
    /// What one node remembers from frame to frame.
    struct Block
    {
        AnimationGraphLayerInstanceDesc::BlendTreeDataKey key;
        std::uint16_t size = 0;
        bool isSet = false;
        float values[4] = {};

        /// The values, of which the first is `initial` at first.
        float* Get( float initial = 0 )
        {
            if ( !std::exchange( isSet, true ) )
                values[0] = initial;
            return values;
        }
    };

    AnimationRuntimeLayer* layer = nullptr;
    const AnimationStateNode* node = nullptr;
    double time = 0;    ///< in milliseconds, with their fractions
    float timeStep = 0; ///< in seconds: how much of it the pose has yet to follow
    bool isCompleted = false;
    SkeletonAnimablePose pose;
    Vector<Block> blocks;
    const AnimationStateTransition* enteredBy = nullptr; ///< null for a cut

    /// How far the blend to this state has got, from 0 to 1.
    float GetBlendProgress() const;
};

} // namespace Vorl
