#pragma once

#include <vorl/animation/AnimationBlendFunctionHolder.h>
#include <vorl/animation/AnimationNode.h>
#include <vorl/animation/AnimationTransitionCondition.h>
#include <vorl/base/UnorderedMap.h>

namespace Vorl
{

class SerializationArchive;

/// A way from one child of a state machine to another.
struct AnimationStateTransition
{
    ConditionHolder condition; ///< without one it always passes
    AnimationBlendFunctionHolder blendFunction;
    const AnimationStateNode* destination = nullptr;
    float duration = 0;           ///< in seconds
    bool isAuthoritative = false; ///< it leaves a machine whatever runs in there

    bool Passes( const AnimationRuntimeState& state ) const
    {
        return destination && ( !condition || condition->Evaluate( &state ) );
    }

    static void Describe( TypeBuilder<AnimationStateTransition>& type );
};

/// States, of which one is the first, and the transitions between them. It is a state itself.
class AnimationStateMachineNode : public SelfAware<AnimationStateMachineNode, AnimationStateNode>
{
public:
    using Transitions = Vector<AnimationStateTransition>;

    AnimationStateMachineNode() = default;
    AnimationStateMachineNode( AnimationStateMachineNode&& ) = delete;

    void AddChild( UniquePtr<AnimationStateNode> child ) { m_children.push_back( std::move( child ) ); }

    int GetChildCount() const { return int( m_children.size() ); }

    /// Null for an index that names none.
    const AnimationStateNode* GetChild( int index ) const;
    Optional<std::int16_t> FindChildIndex( const AnimationStateNode* node ) const;

    void SetStartNode( const AnimationStateNode* node ) { m_startNode = node; }

    const AnimationStateNode* GetStartNode() const { return m_startNode; }

    /// Null when the two have a transition already.
    AnimationStateTransition* AddTransition(
        const AnimationStateNode* source, const AnimationStateNode* destination );

    /// Those that leave a child; null when there are none.
    const Transitions* FindTransitions( const AnimationStateNode* source ) const;

    AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& layer ) const override;
    const AnimationStateNode* FindNext( const AnimationRuntimeLayer&, UtfStringView name ) const override;
    void LinkTo( AnimationGraph& graph ) override;
    bool Contains( UtfStringView name ) const override;

    static bool Serialize( SerializationArchive& archive, AnimationStateMachineNode& machine );
    static void Describe( TypeBuilder<AnimationStateMachineNode>& type );

private:
    void ReadTransitions( SerializationArchive& archive );
    void WriteTransitions( SerializationArchive& archive ) const;

    Vector<UniquePtr<AnimationStateNode>> m_children;
    UnorderedMap<const AnimationStateNode*, Transitions> m_transitions;
    const AnimationStateNode* m_startNode = nullptr;
};

} // namespace Vorl
