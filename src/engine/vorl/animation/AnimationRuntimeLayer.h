#pragma once

#include <vorl/animation/AnimationGraph.h>
#include <vorl/animation/AnimationRuntimeState.h>

namespace Vorl
{

class AnimationRuntimeGraph;

/// A layer as it runs for one entity: the states that show, the last of them the current one, and the path that
/// leads to it: the layer, and the machines and references that were entered.
class AnimationRuntimeLayer
{
public:
    AnimationRuntimeLayer( AnimationRuntimeGraph& graph, const AnimationGraphLayer& definition );

    AnimationRuntimeGraph& GetGraph() const { return m_graph; }

    const AnimationGraphLayer& GetDefinition() const { return m_definition; }

    const Skeleton& GetSkeleton() const;

    const AnimationRuntimeState* GetCurrentState() const
    {
        return m_states.empty() ? nullptr : m_states.back().get();
    }

    /// As of the layer's last update.
    const SkeletonAnimablePose& GetPose() const
    {
        return m_states.size() == 1 ? m_states[0]->pose : m_blended;
    }

    /// Those of the pose that the layer had not shown before, for another layer to show.
    const MarkerEvents& ShareMarkers() const;

    /// The entity's value, else that of the declaration, else none.
    EvalValue GetParam( StringHash name );

    /// Reports a parameter whose value is of another kind than what it is compared with.
    void TellOfKind( IdString name, const AnimationDataValueHolder& given,
        const AnimationDataValueHolder& compared ) const;

    /// Advances the layer, and puts it onto the pose of those below.
    void Update( float seconds, BoneTransforms& pose );

    AnimationGraphLayerInstanceDesc Capture() const;

    /// For a layer that has not run. What does not fit starts anew.
    void Restore( const AnimationGraphLayerInstanceDesc& description );

    // For nodes that are entered

    /// Null when the node gives no state, or leads back to itself.
    AnimationRuntimeState* Enter( const AnimationStateNode& node );

    /// A new state, which is the current one.
    AnimationRuntimeState& ActivateState( const AnimationStateNode& node );

    void PushPath( const AnimationStateNode& node ) { m_path.push_back( &node ); }

    /// Takes the innermost machine off the path, and answers what stands for it in the machine around it.
    const AnimationStateNode* LeaveMachine();

    /// One of those that leave a node and pass, at random; or null.
    const AnimationStateTransition* SelectTransition( const AnimationStateNode& source,
        const AnimationRuntimeState& state, bool onlyAuthoritative = false );

private:
    using Path = SmallVector<const AnimationStateNode*, 8>;

    void UpdateTransitions();
    bool TakeTransition( const AnimationStateNode& source, std::size_t depth, bool onlyAuthoritative );
    void BlendStates();
    void ShowMarkers();
    void PutOnto( BoneTransforms& pose ) const;

    AnimationRuntimeGraph& m_graph;
    const AnimationGraphLayer& m_definition;
    Vector<UniquePtr<AnimationRuntimeState>> m_states;
    Path m_path;
    Path m_entering; ///< the nodes that are being entered
    SmallVector<const AnimationGraph::ParamDecl*, 4> m_computing;
    int m_computationCount = 0;     ///< of parameters, for the first of those
    Vector<std::int16_t> m_bones;   ///< that it concerns
    SkeletonAnimablePose m_blended; ///< while several states show
    mutable MarkerEvents m_markers; ///< most are never shared, and so need no list of who shows them
    bool m_isRestoring = false;
};

} // namespace Vorl
