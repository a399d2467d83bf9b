#pragma once

#include <atomic>

#include <vorl/base/IdString.h>
#include <vorl/base/UtfString.h>
#include <vorl/math/Vector2.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

template<class T>
class TypeBuilder;
class AnimationGraph;
class AnimationRuntimeLayer;
class AnimationStateMachineNode;
struct AnimationRuntimeState;

/// A fault of a graph, which is told once however many entities run into it.
class GraphFault
{
public:
    GraphFault() = default;

    GraphFault( const GraphFault& ) {}

    /// True for the first who asks.
    bool IsNew() const { return !m_isTold.load( std::memory_order_relaxed ) && !m_isTold.exchange( true ); }

private:
    mutable std::atomic<bool> m_isTold = false;
};

struct AnimationNodeMetaData
{
    Math::Vector2 position;
    UtfString name;

    static void Describe( TypeBuilder<AnimationNodeMetaData>& type );
};

/// The root of all that a graph is made of. Nodes are linked once, and then only read, by any number of threads.
class AnimationNode : public SelfAware<AnimationNode>
{
public:
    UniquePtr<AnimationNodeMetaData> metadata = MakeUnique<AnimationNodeMetaData>();

    static void Describe( TypeBuilder<AnimationNode>& type );
};

/// What can be a state of a state machine.
class AnimationStateNode : public SelfAware<AnimationStateNode, AnimationNode>
{
public:
    const AnimationStateMachineNode* parent = nullptr;
    float evaluateBlendThreshold = 1; ///< how far a blend away from it goes before it keeps its last pose
    bool emitProgressEvent = false;

    /// Enters the node, and answers the state that runs now. Without one, the caller restores the layer's path.
    virtual AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& layer ) const = 0;

    virtual bool CanBeState() const { return true; }

    /// Whether it stands for a state of another layer.
    virtual bool IsReference() const { return false; }

    /// Whether it runs as a state, rather than leading to one.
    virtual bool RunsItself() const { return false; }

    /// Gives a new state room for what its nodes remember.
    virtual void MakeBlocks( AnimationRuntimeState& ) const {}

    /// For nodes that run as states themselves: computes the state's pose.
    virtual void UpdatePose( AnimationRuntimeState&, float /*timeStep*/ ) const {}

    /// The node that this one leads to under a name, or null.
    virtual const AnimationStateNode* FindNext( const AnimationRuntimeLayer&, UtfStringView ) const
    {
        return nullptr;
    }

    /// Tells the node, and all in it, what graph they are part of.
    virtual void LinkTo( AnimationGraph& graph );

    /// Empty when it plays none by its name.
    virtual IdString GetAnimationName() const { return {}; }

    virtual const UtfString& GetName() const;

    /// Whether it, or a state in it, has a name.
    virtual bool Contains( UtfStringView name ) const { return GetName() == name; }

    /// Reports the first fault of this node, or only logs it.
    void ReportFault( UtfStringView fault, bool mayBeIntended = false ) const;

    static void Describe( TypeBuilder<AnimationStateNode>& type );

private:
    const AnimationGraph* m_graph = nullptr;
    GraphFault m_fault;
};

} // namespace Vorl
