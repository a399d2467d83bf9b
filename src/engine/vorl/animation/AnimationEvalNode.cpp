#include <vorl/animation/AnimationEvalNode.h>

#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/animation/RefuseEmptyEntries.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>

namespace Vorl
{

AnimationRuntimeState* AnimationEvalNode::CreateRuntimeState( AnimationRuntimeLayer& ) const
{
    throw std::logic_error( "Don't attach eval nodes to the graph state machine" );
}

void AnimationEvalNode::LinkTo( AnimationGraph& graph )
{
    AnimationStateNode::LinkTo( graph );
    evaluationCount = 1;
}

float AnimationEvalNode::KeepIfFinite( float& stored, float value ) const
{
    if ( std::isfinite( value ) )
        stored = value;
    else
        ReportFault( "its input is not a number" );
    return stored;
}

void AnimationEvalNode::TellOfKind( std::size_t input, const AnimationDataValueHolder& given ) const
{
    const EvalSlot& slot = GetInputSlots()[input];
    ReportFault( Message( "its input '", slot.name, "' takes the kind ",
        AnimationDataValueHolder::cKinds[slot.kind], ", but gets the kind ", given.GetKind() )
                     .View() );
}

void AnimationEvalNode::CheckWires() const
{
    const Slots inputs = GetInputSlots();
    if ( dependencies.size() > inputs.size() )
        ReportFault(
            Message( "it has ", dependencies.size(), " wires for ", inputs.size(), " inputs" ).View() );
    for ( std::size_t i = dependencies.size(); i < inputs.size(); ++i )
        if ( !inputs[i].isOptional )
            ReportFault( Message( "its input '", inputs[i].name, "' has no wire" ).View() );
}

std::string ExplainSlots( std::span<const EvalSlot> slots )
{
    constexpr auto& kinds = AnimationDataValueHolder::cKinds;
    std::string text = std::string( "Gives a " ) + kinds[slots[0].kind] + ".";
    for ( const EvalSlot& input : slots.subspan( 1 ) )
        text += std::string( &input == &slots[1] ? " Its wires, in this order: `" : ", `" ) + input.name +
                "` (" + kinds[input.kind] + ( input.isOptional ? ", if any)" : ")" );
    return text + ( slots.size() > 1 ? "." : "" );
}

void AnimationEvalNode::EvalNodeDependency::Describe( TypeBuilder<EvalNodeDependency>& type )
{
    Explain( type, "A wire from another node of the tree. The first one feeds the first input, and so on." );
    type.RestIsRunTime()
        .Field( "src_node_idx", &EvalNodeDependency::sourceIndex )
        .Attribute<DescriptionAttribute>( "the place of that node, from 0" );
    type.Field( "src_slot", &EvalNodeDependency::sourceSlot );
    type.Field( "dst_slot", &EvalNodeDependency::destinationSlot );
}

void AnimationEvalNode::Describe( TypeBuilder<AnimationEvalNode>& type )
{
    type.Base<AnimationStateNode>().Field( "id", &AnimationEvalNode::id ).Attribute<HiddenFieldAttribute>();
    type.Field( "dependency_vec", &AnimationEvalNode::dependencies ).Attribute<HiddenFieldAttribute>();
}

namespace
{

struct AnimationEndNode : EvalNodeOf<AnimationEndNode>
{
    static constexpr EvalSlot cSlots[] = { { POSE, "pose" } };

    Slots GetOutputSlots() const override { return {}; }

    Slots GetInputSlots() const override { return cSlots; }

    EvalValue Evaluate( const EvalContext& context ) const override { return Pull( context, 0 ); }

    static void AddFields( TypeBuilder<AnimationEndNode>& type )
    {
        Explain( type, "Gives what its one wire brings, a pose." );
    }
};

/// The state whose pose is computed by nodes.
struct AnimationBlendTreeNode : EvalNodeOf<AnimationBlendTreeNode>
{
    static constexpr EvalSlot cSlots[] = { { POSE, "pose" } };

    /// A node is evaluated for each wire that leads from it, so those that share their inputs multiply.
    static constexpr int cMaxEvaluations = 4096;

    Vector<UniquePtr<AnimationEvalNode>> nodes;
    std::int16_t endIndex = -1;
    const AnimationEvalNode* end = nullptr;
    Vector<AnimationRuntimeState::Block> blocks;

    AnimationBlendTreeNode() = default;
    AnimationBlendTreeNode( AnimationBlendTreeNode&& ) = delete;

    bool CanBeState() const override { return true; }

    bool RunsItself() const override { return true; }

    void MakeBlocks( AnimationRuntimeState& state ) const override { state.blocks = blocks; }

    AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& layer ) const override
    {
        return &layer.ActivateState( *this );
    }

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        return end ? end->Evaluate( context ) : EvalValue();
    }

    void UpdatePose( AnimationRuntimeState& state, float timeStep ) const override;

    void LinkTo( AnimationGraph& graph ) override
    {
        AnimationEvalNode::LinkTo( graph );
        for ( const auto& node : nodes )
            node->LinkTo( graph );
        end = nullptr;
        if ( std::size_t( endIndex ) < nodes.size() )
        {
            Vector<Progress> progress( nodes.size(), Progress::Waiting );
            Wire( endIndex, progress );
            if ( const int count = nodes[endIndex]->evaluationCount; count <= cMaxEvaluations )
            {
                end = nodes[endIndex].get();
                evaluationCount = count;
            }
            else
                ReportFault(
                    Message( "a pose takes more than ", cMaxEvaluations, " evaluations of its nodes" )
                        .View() );
        }
        blocks.clear();
        AddBlocks( blocks );
    }

    /// A tree inside a tree remembers in the outer one's blocks.
    void AddBlocks( Vector<AnimationRuntimeState::Block>& all )
    {
        for ( std::size_t i = 0; i < nodes.size(); ++i )
        {
            AnimationEvalNode& node = *nodes[i];
            node.id = std::uint16_t( i );
            node.blockIndex = int( all.size() );
            if ( const int size = node.GetMemorySize() )
                all.push_back( { { std::uint32_t( node.GetTypeHash() ), node.id },
                    std::uint16_t( size * sizeof( float ) ) } );
            if ( auto* inner = dynamic_cast<AnimationBlendTreeNode*>( &node ) )
                inner->AddBlocks( all );
        }
    }

    enum class Progress
    {
        Waiting,
        Begun,
        Done
    };

    void Wire( std::size_t index, Vector<Progress>& progress )
    {
        AnimationEvalNode& node = *nodes[index];
        progress[index] = Progress::Begun;
        for ( EvalNodeDependency& wire : node.dependencies )
        {
            const std::size_t source = wire.sourceIndex;
            const bool isSound = source < nodes.size() && progress[source] != Progress::Begun;
            wire.source = isSound ? nodes[source].get() : nullptr;
            if ( !isSound )
                node.ReportFault(
                    source < nodes.size() ? "a wire leads back to itself" : "a wire has no source" );
            else if ( progress[source] == Progress::Waiting )
                Wire( source, progress );
            if ( isSound )
                node.evaluationCount =
                    std::min( node.evaluationCount + wire.source->evaluationCount, cMaxEvaluations + 1 );
        }
        node.CheckWires();
        progress[index] = Progress::Done;
    }

    static void AddFields( TypeBuilder<AnimationBlendTreeNode>& type )
    {
        Explain( type, "A state whose pose is computed by nodes, which wires feed." );
        type.Field( "eval_node_vec", &AnimationBlendTreeNode::nodes )
            .Attribute<HiddenFieldAttribute>()
            .Serializer<&SerializeFullList<decltype( nodes )>>();
        type.Field( "end_node_idx", &AnimationBlendTreeNode::endIndex )
            .Attribute<HiddenFieldAttribute>()
            .Attribute<DescriptionAttribute>( "place in that list, from 0, of the node that gives the pose" );
    }
};

} // namespace

void AnimationBlendTreeNode::UpdatePose( AnimationRuntimeState& state, float timeStep ) const
{
    EvalValue value = Evaluate( { state, timeStep, state.layer->GetGraph().GetPose() } );
    if ( const PoseHandle* pose = GetIf<PoseHandle>( value ) )
        return std::swap( state.pose, **pose );
    if ( value )
        ReportFault( Message( "it gives a ", value->GetKind(), " in place of a pose" ).View() );
    else if ( end )
        ReportFault(
            "it gives no pose: a node lacks an input, a parameter its value, or the skeleton the animation",
            true );
    state.pose.Clear();
}

static const bool s_filed = FileTypes<AnimationEvalNode::EvalNodeDependency, AnimationEvalNode,
    AnimationEndNode, AnimationBlendTreeNode>();

} // namespace Vorl
