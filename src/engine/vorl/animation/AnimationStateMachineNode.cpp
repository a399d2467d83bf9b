#include <vorl/animation/AnimationStateMachineNode.h>

#include <charconv>

#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/animation/RefuseEmptyEntries.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// A transition as files hold it.
struct AnimationStateTransitionDef
{
    ConditionHolder condition;
    int blendFunctionType = 0;
    std::int16_t destination = -1;
    std::int16_t source = -1;
    float duration = 0;
    bool isAuthoritative = false;

    static void Describe( TypeBuilder<AnimationStateTransitionDef>& type )
    {
        Explain( type, "A way from one state to another, by their places in the list of nodes." );
        using Self = AnimationStateTransitionDef;
        type.Field( "condition", &Self::condition )
            .Attribute<ExpandedAttribute>()
            .Attribute<DescriptionAttribute>( "without one it is taken at once" );
        type.Field( "blend_function_type", &Self::blendFunctionType )
            .Attribute<EnumAttribute>( AnimationBlendFunctionHolder::GetChoices() );
        type.Field( "duration", &Self::duration )
            .Attribute<ConstraintWithRangeAttribute>( 0.0, std::nullopt, 0.1, std::nullopt )
            .Attribute<DescriptionAttribute>( "of the passage" );
        type.Field( "authoritative", &Self::isAuthoritative )
            .Attribute<DescriptionAttribute>( "it is taken whatever runs inside the state" );
        type.Field( "dst_idx", &Self::destination )
            .Attribute<HiddenFieldAttribute>()
            .Attribute<DescriptionAttribute>( "from 0" );
        type.Field( "src_idx", &Self::source )
            .Attribute<HiddenFieldAttribute>()
            .Attribute<DescriptionAttribute>( "from 0" );
    }
};

using Machine = AnimationStateMachineNode;

const AnimationStateNode* Machine::GetChild( int index ) const
{
    return std::size_t( index ) < m_children.size() ? m_children[index].get() : nullptr;
}

Optional<std::int16_t> Machine::FindChildIndex( const AnimationStateNode* node ) const
{
    for ( int i = 0; i < GetChildCount(); ++i )
        if ( GetChild( i ) == node )
            return std::int16_t( i );
    return {};
}

AnimationStateTransition* Machine::AddTransition(
    const AnimationStateNode* source, const AnimationStateNode* destination )
{
    Transitions& transitions = m_transitions[source];
    if ( std::ranges::count( transitions, destination, &AnimationStateTransition::destination ) > 0 )
        return nullptr;
    transitions.emplace_back().destination = destination;
    return &transitions.back();
}

const Machine::Transitions* Machine::FindTransitions( const AnimationStateNode* source ) const
{
    const auto found = m_transitions.find( source );
    return found != m_transitions.end() ? &found->second : nullptr;
}

AnimationRuntimeState* Machine::CreateRuntimeState( AnimationRuntimeLayer& layer ) const
{
    if ( !m_startNode )
    {
        ReportFault( "it has no start node" );
        return nullptr;
    }
    layer.PushPath( *this );
    return layer.Enter( *m_startNode );
}

// A child that is not the first of its name is found as "name#index".
const AnimationStateNode* Machine::FindNext( const AnimationRuntimeLayer& layer, UtfStringView name ) const
{
    for ( const auto& child : m_children )
        if ( child->GetName() == name )
            return child.get();
    const std::size_t mark = name.rfind( '#' );
    if ( mark == name.npos )
        return nullptr;
    int index = -1;
    std::from_chars( name.data() + mark + 1, name.data() + name.size(), index );
    const AnimationStateNode* const child = GetChild( index );
    return child && child->GetName() == name.substr( 0, mark ) ? child
                                                               : FindNext( layer, name.substr( 0, mark ) );
}

void Machine::LinkTo( AnimationGraph& graph )
{
    AnimationStateNode::LinkTo( graph );
    for ( const auto& child : m_children )
    {
        child->parent = this;
        child->LinkTo( graph );
    }
    for ( const auto& [source, ways] : m_transitions )
        for ( const AnimationStateTransition& way : ways )
            if ( way.condition )
                way.condition->LinkTo( graph );
}

bool Machine::Contains( UtfStringView name ) const
{
    const auto contains = [name]( const auto& child ) { return child->Contains( name ); };
    return AnimationStateNode::Contains( name ) || std::ranges::any_of( m_children, contains );
}

void Machine::ReadTransitions( SerializationArchive& archive )
{
    Vector<AnimationStateTransitionDef> definitions;
    archive.Serialize( "transition_vec", definitions );
    for ( AnimationStateTransitionDef& definition : definitions )
    {
        const AnimationStateNode* const source = GetChild( definition.source );
        if ( !source && definition.source != -1 )
            Assert( Message( "A transition leaves the state ", definition.source, ", which is not there" ) );
        else if ( auto* transition = AddTransition( source, GetChild( definition.destination ) ) )
        {
            if ( !transition->destination )
                Assert( Message(
                    "A transition leads to the state ", definition.destination, ", which is not there" ) );
            transition->condition = std::move( definition.condition );
            transition->blendFunction.kind = definition.blendFunctionType;
            transition->blendFunction.Check();
            transition->duration = definition.duration;
            transition->isAuthoritative = definition.isAuthoritative;
        }
        else
            Assert( Message( "Of two transitions from the state ", definition.source, " to ",
                definition.destination,
                " the second is left out: one with an AnimationOrTransitionCondition does for both" ) );
    }
}

void Machine::WriteTransitions( SerializationArchive& archive ) const
{
    Vector<AnimationStateTransitionDef> definitions;
    for ( std::int16_t source = -1; source < GetChildCount(); ++source )
        if ( const Transitions* transitions = FindTransitions( GetChild( source ) ) )
            for ( const AnimationStateTransition& way : *transitions )
                definitions.push_back( { way.condition ? CloneUnique( way.condition ) : nullptr,
                    way.blendFunction.kind, FindChildIndex( way.destination ).value_or( -1 ), source,
                    way.duration, way.isAuthoritative } );
    if ( !definitions.empty() || !archive.IsText() )
        archive.Serialize( "transition_vec", definitions );
}

bool Machine::Serialize( SerializationArchive& archive, Machine& machine )
{
    if ( archive.IsLoading() || !machine.m_children.empty() || !archive.IsText() )
        SerializeFullList( archive, machine.m_children, "animation_node_vec" );
    int start = archive.IsLoading() ? 0 : machine.FindChildIndex( machine.m_startNode ).value_or( -1 );
    archive.Serialize( "start_node_idx", start );
    if ( archive.IsLoading() )
    {
        for ( const auto& child : machine.m_children )
            if ( !child->CanBeState() )
                archive.Fail( "Don't attach eval nodes to the graph state machine" );
        machine.m_transitions.clear();
        machine.ReadTransitions( archive );
        machine.m_startNode = machine.GetChild( start );
    }
    else
        machine.WriteTransitions( archive );
    archive.Serialize( "metadata", machine.metadata );
    archive.Serialize( "emit_progress_event", machine.emitProgressEvent );
    return true;
}

void Machine::Describe( TypeBuilder<Machine>& type )
{
    type.Base<AnimationStateNode>().Serializer<&Serialize>();
}

void AnimationStateTransition::Describe( TypeBuilder<AnimationStateTransition>& type )
{
    type.RestIsRunTime().Field( "duration", &AnimationStateTransition::duration );
    type.Field( "authoritativity", &AnimationStateTransition::isAuthoritative );
}

static const bool s_filed = FileTypes<AnimationStateTransitionDef, AnimationStateTransition, Machine>();

} // namespace Vorl
