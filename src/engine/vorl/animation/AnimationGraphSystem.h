#pragma once

#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/world/System.h>

namespace Vorl
{

/// Runs the graphs of all entities in parallel, fills POSE_MODEL, and tells each entity what happened in its
/// graph. It is part of the SkeletonSystem.
class AnimationGraphSystem final
    : public SelfAware<AnimationGraphSystem, System>
    , private AnimationGraphListener
{
public:
    void Init( World& world ) override;
    void Update( float deltaTime ) override;

private:
    void OnStateTransition( const AnimationRuntimeGraph& graph, UtfStringView layer, UtfStringView from,
        UtfStringView to ) override;
    void OnMarker(
        const AnimationRuntimeGraph& graph, UtfStringView layer, const MarkerEvent& marker ) override;
    void OnProgress(
        const AnimationRuntimeGraph& graph, UtfStringView layer, UtfStringView state, float phase ) override;
};

} // namespace Vorl
