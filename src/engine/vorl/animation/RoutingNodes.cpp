#include <vorl/animation/AnimationMotionNode.h>
#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/reflection/TypeBuilder.h>

// The states that lead elsewhere: into a machine, out of it, or to another layer.

namespace Vorl
{

namespace
{

/// What conditions see of a node that has just been entered.
AnimationRuntimeState MakeProbe( AnimationRuntimeLayer& layer, const AnimationStateNode& node )
{
    AnimationRuntimeState probe;
    probe.layer = &layer;
    probe.node = &node;
    return probe;
}

AnimationRuntimeState* GiveNoState( const AnimationStateNode& node, UtfStringView reason )
{
    node.ReportFault( reason );
    return nullptr;
}

/// Hands over to one of its transitions, and is the state itself while none passes.
struct AnimationEntryNode : SelfAware<AnimationEntryNode, AnimationMotionNode>
{
    AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& layer ) const override
    {
        if ( !parent || !parent->FindTransitions( this ) )
            return GiveNoState( *this, "no transition leaves it" );
        const AnimationStateTransition* const way =
            layer.SelectTransition( *this, MakeProbe( layer, *this ) );
        AnimationRuntimeState* const state =
            way ? layer.Enter( *way->destination ) : &layer.ActivateState( *this );
        if ( state )
            layer.GetGraph().Notify( &AnimationGraphListener::OnStateTransition, layer.GetDefinition().name,
                state->node->GetName(), parent->GetName() );
        return state;
    }

    static void Describe( TypeBuilder<AnimationEntryNode>& type ) { type.Base<AnimationStateNode>(); }
};

/// Leaves its machine by the first transition that passes, else by the first.
struct AnimationExitNode : SelfAware<AnimationExitNode, AnimationStateNode>
{
    bool isTerminal = false;

    AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& layer ) const override
    {
        const AnimationStateNode* const left = layer.LeaveMachine();
        const auto* const ways = left ? left->parent->FindTransitions( left ) : nullptr;
        if ( !ways )
            return GiveNoState( *this, "there is no way out of its machine" );
        const AnimationRuntimeState probe = MakeProbe( layer, *this );
        const auto passing =
            std::ranges::find_if( *ways, [&]( const auto& way ) { return way.Passes( probe ); } );
        AnimationRuntimeState* state =
            passing != ways->end() ? layer.Enter( *passing->destination ) : nullptr;
        if ( !state && ways->front().destination )
            state = layer.Enter( *ways->front().destination );
        if ( !state )
            return nullptr;
        const UtfString& layerName = layer.GetDefinition().name;
        layer.GetGraph().Notify( &AnimationGraphListener::OnStateTransition, layerName, parent->GetName(),
            state->node->GetName() );
        if ( isTerminal )
            layer.GetGraph().Notify( &AnimationGraphListener::OnTerminalExit, layerName, GetName() );
        return state;
    }

    static void Describe( TypeBuilder<AnimationExitNode>& type )
    {
        type.Base<AnimationStateNode>().Field( "terminal_node", &AnimationExitNode::isTerminal );
    }
};

/// Stands for a state of another layer.
struct AnimationStateReferenceNode : SelfAware<AnimationStateReferenceNode, AnimationStateNode>
{
    UtfString layerName;
    UtfString stateName;

    bool IsReference() const override { return true; }

    const AnimationStateNode* FindNext(
        const AnimationRuntimeLayer& layer, UtfStringView name ) const override
    {
        const AnimationGraphLayer* const other = layer.GetGraph().GetDefinition()->FindLayer( layerName );
        const AnimationStateNode* const target = other ? other->FindNext( layer, stateName ) : nullptr;
        if ( dynamic_cast<const AnimationEntryNode*>( target ) && name != stateName )
            return other->FindNext( layer, name ); // to which the entry has handed over
        return name == stateName ? target : nullptr;
    }

    AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& layer ) const override
    {
        const AnimationStateNode* const target = FindNext( layer, stateName );
        if ( !target )
            return GiveNoState( *this, "the state that it refers to is not there" );
        layer.PushPath( *this );
        return layer.Enter( *target );
    }

    static void Describe( TypeBuilder<AnimationStateReferenceNode>& type )
    {
        type.Base<AnimationStateNode>().Field( "layer_name", &AnimationStateReferenceNode::layerName );
        type.Field( "state_name", &AnimationStateReferenceNode::stateName );
    }
};

/// Shows the pose of another layer; of a later one, that of the last frame.
struct AnimationPoseReferenceNode : SelfAware<AnimationPoseReferenceNode, AnimationStateNode>
{
    UtfString layerName;

    bool RunsItself() const override { return true; }

    AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& layer ) const override
    {
        return &layer.ActivateState( *this );
    }

    void UpdatePose( AnimationRuntimeState& state, float ) const override
    {
        const AnimationRuntimeLayer* const other = state.layer->GetGraph().FindLayer( layerName );
        if ( !other || other == state.layer )
            return ReportFault( "it refers to no other layer" );
        state.pose = other->GetPose();
        state.pose.markerEvents = other->ShareMarkers();
        for ( MarkerEvent& marker : state.pose.markerEvents )
            marker.isEmitted |= other->GetDefinition().emitMarkerEvents;
    }

    static void Describe( TypeBuilder<AnimationPoseReferenceNode>& type )
    {
        type.Base<AnimationStateNode>().Field( "reference_layer", &AnimationPoseReferenceNode::layerName );
    }
};

} // namespace

static const bool s_filed = FileTypes<AnimationEntryNode, AnimationExitNode, AnimationStateReferenceNode,
    AnimationPoseReferenceNode>();

} // namespace Vorl
