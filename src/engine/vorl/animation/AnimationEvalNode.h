#pragma once

#include <span>
#include <string>

#include <vorl/animation/AnimationRuntimeLayer.h>
#include <vorl/reflection/Explain.h>

namespace Vorl
{

/// An input or the output of a node, for editors.
struct EvalSlot
{
    enum Kind
    {
        INTEGER = 1,
        FLOAT,
        STRING,
        VECTOR,
        POSE
    };

    Kind kind;
    const char* name;
    bool isOptional = false; ///< an input that may lack its wire
};

struct EvalContext
{
    AnimationRuntimeState& state;
    float timeStep;                    ///< in seconds
    const BoneTransforms& currentPose; ///< what a correction will be composed onto

    const Skeleton& GetSkeleton() const { return state.layer->GetSkeleton(); }

    PoseHandle NewNeutralPose() const
    {
        PoseHandle pose;
        pose->transforms.resize( GetSkeleton().GetBoneCount() );
        return pose;
    }
};

/// A vertex of a blend tree. It computes one value from those of its inputs, which it pulls each time. The
/// kinds are in ValueNodes.cpp, PoseNodes.cpp, PlayingNodes.cpp and BoneGoalNodes.cpp.
class AnimationEvalNode : public SelfAware<AnimationEvalNode, AnimationStateNode>
{
public:
    /// A wire. Its place in the list is the input that it feeds; the slots are for editors.
    struct EvalNodeDependency
    {
        const AnimationEvalNode* source = nullptr;
        std::int16_t sourceIndex = -1;
        int sourceSlot = -1;
        int destinationSlot = -1;

        static void Describe( TypeBuilder<EvalNodeDependency>& type );
    };

    using Slots = std::span<const EvalSlot>;
    using enum EvalSlot::Kind;

    Vector<EvalNodeDependency> dependencies;
    std::uint16_t id = 0xFFFF; ///< its place in the tree
    int blockIndex = -1;       ///< the place of what it remembers
    int evaluationCount = 1;   ///< how many nodes run for it, itself included

    AnimationEvalNode() = default;
    AnimationEvalNode( AnimationEvalNode&& ) = default;

    virtual EvalValue Evaluate( const EvalContext& context ) const = 0;
    virtual Slots GetOutputSlots() const = 0;
    virtual Slots GetInputSlots() const = 0;

    /// Reports an input without a wire, or a wire without an input.
    void CheckWires() const;

    /// How many numbers it remembers for each entity, at most four.
    virtual int GetMemorySize() const { return 0; }

    bool CanBeState() const override { return false; }

    AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& ) const override;
    void LinkTo( AnimationGraph& graph ) override;

    static void Describe( TypeBuilder<AnimationEvalNode>& type );

protected:
    /// No value where there is no such wire.
    EvalValue Pull( const EvalContext& context, std::size_t input ) const
    {
        const AnimationEvalNode* const source =
            input < dependencies.size() ? dependencies[input].source : nullptr;
        return source ? source->Evaluate( context ) : EvalValue();
    }

    /// A value of another kind is reported, and counts as none.
    template<class T>
    Optional<T> PullAs( const EvalContext& context, std::size_t input ) const
    {
        EvalValue value = Pull( context, input );
        T* const held = GetIf<T>( value );
        if ( value && !held )
            TellOfKind( input, *value );
        return held ? Optional<T>( std::move( *held ) ) : std::nullopt;
    }

    void TellOfKind( std::size_t input, const AnimationDataValueHolder& given ) const;

    float* Remember( const EvalContext& context, float initial = 0 ) const
    {
        return context.state.blocks[blockIndex].Get( initial );
    }

    /// Stores a number if it is finite, else reports it. Answers what is stored.
    float KeepIfFinite( float& stored, float value ) const;
};

/// In words, for whoever writes a graph by hand: the output, then the inputs.
std::string ExplainSlots( std::span<const EvalSlot> slots );

/// The base of a node that lists `cSlots`: its output, then its inputs.
template<class Self, class Parent = AnimationEvalNode, int memorySize = 0>
struct EvalNodeOf : SelfAware<Self, Parent>
{
    using Slots = AnimationEvalNode::Slots;

    Slots GetOutputSlots() const override { return Slots( Self::cSlots ).first( 1 ); }

    Slots GetInputSlots() const override { return Slots( Self::cSlots ).subspan( 1 ); }

    int GetMemorySize() const override { return memorySize; }

    static void Describe( TypeBuilder<Self>& type )
    {
        static const std::string s_explanation = ExplainSlots( Self::cSlots );
        Explain( type, s_explanation.c_str() );
        type.template Base<Parent>();
        Self::AddFields( type );
    }

    static void AddFields( TypeBuilder<Self>& ) {}
};

template<class Self, int memorySize>
using RememberingNodeOf = EvalNodeOf<Self, AnimationEvalNode, memorySize>;

} // namespace Vorl
