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

void AnimationEvalNode::EvalNodeDependency::Describe( TypeBuilder<EvalNodeDependency>& type )
{
    type.RestIsRunTime().Field( "src_node_idx", &EvalNodeDependency::sourceIndex );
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
        progress[index] = Progress::Done;
    }

    static void AddFields( TypeBuilder<AnimationBlendTreeNode>& type )
    {
        type.Field( "eval_node_vec", &AnimationBlendTreeNode::nodes )
            .Attribute<HiddenFieldAttribute>()
            .Serializer<&SerializeFullList<decltype( nodes )>>();
        type.Field( "end_node_idx", &AnimationBlendTreeNode::endIndex ).Attribute<HiddenFieldAttribute>();
    }
};

} // namespace

void AnimationBlendTreeNode::UpdatePose( AnimationRuntimeState& state, float timeStep ) const
{
    EvalValue value = Evaluate( { state, timeStep, state.layer->GetGraph().GetPose() } );
    if ( const PoseHandle* pose = GetIf<PoseHandle>( value ) )
        std::swap( state.pose, **pose );
    else
        state.pose.Clear();
}

static const bool s_filed = FileTypes<AnimationEvalNode::EvalNodeDependency, AnimationEvalNode,
    AnimationEndNode, AnimationBlendTreeNode>();

} // namespace Vorl
