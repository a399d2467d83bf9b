#include <numbers>

#include <vorl/animation/AnimationEvalNode.h>
#include <vorl/reflection/TypeBuilder.h>

// The nodes that compute the numbers and directions by which poses are steered.

namespace Vorl
{

namespace
{

using Math::Vector3;

struct AnimationConstFloatNode : EvalNodeOf<AnimationConstFloatNode>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "out" } };
    float value = 0;

    EvalValue Evaluate( const EvalContext& ) const override { return MakeEvalValue( value ); }

    static void AddFields( auto& type ) { type.Field( "const_value", &AnimationConstFloatNode::value ); }
};

struct AnimationGetTimeNode : EvalNodeOf<AnimationGetTimeNode>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "time" } };

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        return MakeEvalValue( float( context.state.time / 1000 ) );
    }
};

struct AnimationGetParamNode : SelfAware<AnimationGetParamNode, AnimationEvalNode>
{
    IdString name;

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        return context.state.layer->GetParam( name.GetStringHash() );
    }

    static void Describe( TypeBuilder<AnimationGetParamNode>& type )
    {
        type.Base<AnimationEvalNode>().Field( "param_name", &AnimationGetParamNode::name );
    }
};

struct AnimationGetFloatParamNode : EvalNodeOf<AnimationGetFloatParamNode, AnimationGetParamNode>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "out" } };
};

struct AnimationGetVectorParamNode : EvalNodeOf<AnimationGetVectorParamNode, AnimationGetParamNode>
{
    static constexpr EvalSlot cSlots[] = { { VECTOR, "out" } };
};

struct AnimationGetStringParamNode : EvalNodeOf<AnimationGetStringParamNode, AnimationGetParamNode>
{
    static constexpr EvalSlot cSlots[] = { { STRING, "out" } };
};

/// A node that has `Compute( context, x )` for the number at its first input.
template<class Self, int memorySize = 0>
struct UnaryNodeOf : RememberingNodeOf<Self, memorySize>
{
    EvalValue Evaluate( const EvalContext& context ) const override
    {
        const Optional<float> x = this->template PullAs<float>( context, 0 );
        const Optional<float> y = x ? static_cast<const Self*>( this )->Compute( context, *x ) : x;
        return y ? MakeEvalValue( *y ) : EvalValue();
    }
};

/// The same with `Compute( context, x1, x2 )` for exactly two.
template<class Self, int memorySize = 0>
struct BinaryNodeOf : RememberingNodeOf<Self, memorySize>
{
    EvalValue Evaluate( const EvalContext& context ) const override
    {
        if ( this->dependencies.size() != 2 )
            return {};
        const Optional<float> x1 = this->template PullAs<float>( context, 0 );
        const Optional<float> x2 = this->template PullAs<float>( context, 1 );
        const Optional<float> y =
            x1 && x2 ? static_cast<const Self*>( this )->Compute( context, *x1, *x2 ) : Optional<float>();
        return y ? MakeEvalValue( *y ) : EvalValue();
    }
};

/// The same with `Compute( numbers )` for a vector, which is zero where the wires do not fit.
template<class Self, std::size_t count>
struct VectorNodeOf : EvalNodeOf<Self>
{
    EvalValue Evaluate( const EvalContext& context ) const override
    {
        if ( this->dependencies.size() != count )
            return MakeEvalValue( Vector3() );
        float numbers[count] = {};
        bool arePresent = true;
        bool areNumbers = true;
        for ( std::size_t i = 0; i < count; ++i )
        {
            EvalValue value = this->Pull( context, i );
            const float* const number = GetIf<float>( value );
            arePresent &= value.has_value();
            areNumbers &= number != nullptr;
            if ( value && !number )
                this->TellOfKind( i, *value );
            numbers[i] = number ? *number : 0;
        }
        return arePresent ? MakeEvalValue( areNumbers ? Self::Compute( numbers ) : Vector3() ) : EvalValue();
    }
};

struct AnimationFloat1FunctionNode : UnaryNodeOf<AnimationFloat1FunctionNode>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "y" }, { FLOAT, "x" } };

    enum Function
    {
        SIN,
        COS,
        QUADRATIC,
        TRIANGULAR,
        EASE,
        ABS,
        SIGN
    };

    int function = SIN;

    Optional<float> Compute( const EvalContext&, float x ) const
    {
        switch ( function )
        {
        case SIN:
            return std::sin( x );
        case COS:
            return std::cos( x );
        case QUADRATIC:
            return x * x;
        case TRIANGULAR:
            return x <= 0 || x >= 1 ? 0 : 2 * std::min( x, 1 - x );
        case EASE:
            return EaseInOut( x );
        case ABS:
            return std::abs( x );
        case SIGN:
            return x > 0 ? 1.0f : x == 0 ? 0.0f : -1.0f;
        default:
            return {};
        }
    }

    static void AddFields( TypeBuilder<AnimationFloat1FunctionNode>& type )
    {
        type.Field( "function", &AnimationFloat1FunctionNode::function )
            .Attribute<EnumAttribute>(
                MakeChoices( { "SIN", "COS", "QUADRATIC", "TRIANGULAR", "EASE", "ABS", "SIGN" } ) );
    }
};

struct AnimationFloat2FunctionNode : BinaryNodeOf<AnimationFloat2FunctionNode>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "y" }, { FLOAT, "x1" }, { FLOAT, "x2" } };

    enum Function
    {
        ADD,
        SUB,
        MUL,
        DIV,
        MOD
    };

    int function = ADD;

    Optional<float> Compute( const EvalContext&, float x1, float x2 ) const
    {
        switch ( function )
        {
        case ADD:
            return x1 + x2;
        case SUB:
            return x1 - x2;
        case MUL:
            return x1 * x2;
        case DIV:
            return x1 / x2;
        case MOD:
            return std::fmod( x1, x2 );
        default:
            return {};
        }
    }

    static void AddFields( TypeBuilder<AnimationFloat2FunctionNode>& type )
    {
        type.Field( "function", &AnimationFloat2FunctionNode::function )
            .Attribute<EnumAttribute>( MakeChoices( { "ADD", "SUB", "MUL", "DIV", "MOD" } ) );
    }
};

struct AnimationFloatClampNode : UnaryNodeOf<AnimationFloatClampNode>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "x" }, { FLOAT, "y" } };
    float min = 0;
    float max = 1;

    float Compute( const EvalContext&, float x ) const
    {
        if ( std::isnan( x ) )
            ReportFault( "!isnan( x )" );
        return std::max( std::min( x, max ), min );
    }

    static void AddFields( auto& type )
    {
        type.Field( "min", &AnimationFloatClampNode::min );
        type.Field( "max", &AnimationFloatClampNode::max );
    }
};

struct AnimationFloatRemapNode : UnaryNodeOf<AnimationFloatRemapNode>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "y" }, { FLOAT, "x" } };
    float argMin = 0;
    float argMax = 1;
    float valueMin = 0;
    float valueMax = 1;

    float Compute( const EvalContext&, float x ) const
    {
        return ( std::max( std::min( x, argMax ), argMin ) - argMin ) / ( argMax - argMin ) *
                   ( valueMax - valueMin ) +
               valueMin;
    }

    static void AddFields( auto& type )
    {
        type.Field( "arg_min", &AnimationFloatRemapNode::argMin );
        type.Field( "arg_max", &AnimationFloatRemapNode::argMax );
        type.Field( "value_min", &AnimationFloatRemapNode::valueMin );
        type.Field( "value_max", &AnimationFloatRemapNode::valueMax );
    }
};

struct AnimationFloatSmoothingNode : UnaryNodeOf<AnimationFloatSmoothingNode, 1>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "x" }, { FLOAT, "y" } };
    float smoothing = 0;

    float Compute( const EvalContext& context, float x ) const
    {
        float& smooth = *Remember( context, std::isfinite( x ) ? x : 0 );
        return KeepIfFinite( smooth, ( 1 - smoothing ) * x + smoothing * smooth );
    }

    static void AddFields( auto& type )
    {
        type.Field( "smoothing", &AnimationFloatSmoothingNode::smoothing );
    }
};

struct AnimationFloatIntegratorNode : UnaryNodeOf<AnimationFloatIntegratorNode, 1>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "x" }, { FLOAT, "out" } };

    float Compute( const EvalContext& context, float x ) const
    {
        float& sum = *Remember( context );
        return KeepIfFinite( sum, sum + context.timeStep * x );
    }
};

struct AnimationFloatDifferentialNode : BinaryNodeOf<AnimationFloatDifferentialNode, 2>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "dy/dx" }, { FLOAT, "y" }, { FLOAT, "x" } };
    static constexpr float cSteepest = 99999;

    float Compute( const EvalContext& context, float y, float x ) const
    {
        float* const previous = Remember( context );
        const float dx = x - std::exchange( previous[0], x );
        const float dy = y - std::exchange( previous[1], y );
        const float slope = std::abs( dx ) > 0 ? dy / dx : dy * cSteepest;
        if ( std::isnan( slope ) )
            ReportFault( "!isnan( ret )" );
        return slope;
    }
};

struct AnimationVector3AngleDiffNode : RememberingNodeOf<AnimationVector3AngleDiffNode, 3>
{
    static constexpr EvalSlot cSlots[] = { { FLOAT, "angle" }, { VECTOR, "dir" } };

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        const Optional<Vector3> now = dependencies.size() == 1 ? PullAs<Vector3>( context, 0 ) : std::nullopt;
        if ( !now )
            return {};
        float* const kept = Remember( context );
        const Vector3 before( std::exchange( kept[0], now->x ), std::exchange( kept[1], now->y ),
            std::exchange( kept[2], now->z ) );
        const Vector3 axis = Cross( before, *now );
        const float angle = before == Vector3() ? 0 : std::atan2( axis.Length(), Dot( before, *now ) );
        return MakeEvalValue( axis.y < 0 ? -angle : angle );
    }
};

struct AnimationVector3ComposeNode : VectorNodeOf<AnimationVector3ComposeNode, 3>
{
    static constexpr EvalSlot cSlots[] = { { VECTOR, "v" }, { FLOAT, "x" }, { FLOAT, "y" }, { FLOAT, "z" } };

    static Vector3 Compute( const float* numbers ) { return { numbers[0], numbers[1], numbers[2] }; }
};

struct AnimationAnglesToDirectionVectorNode : VectorNodeOf<AnimationAnglesToDirectionVectorNode, 2>
{
    static constexpr EvalSlot cSlots[] = { { VECTOR, "dir" }, { FLOAT, "pitch" }, { FLOAT, "yaw" } };

    static Vector3 Compute( const float* degrees )
    {
        constexpr float cToRadians = std::numbers::pi_v<float> / 180;
        const float pitch = degrees[0] * cToRadians;
        const float yaw = degrees[1] * cToRadians;
        return {
            std::cos( yaw ) * std::cos( pitch ), std::sin( pitch ), -std::sin( yaw ) * std::cos( pitch ) };
    }
};

} // namespace

static const bool s_filed = FileTypes<AnimationConstFloatNode, AnimationGetTimeNode, AnimationGetParamNode,
    AnimationGetFloatParamNode, AnimationGetVectorParamNode, AnimationGetStringParamNode,
    AnimationFloat1FunctionNode, AnimationFloat2FunctionNode, AnimationFloatClampNode,
    AnimationFloatRemapNode, AnimationFloatSmoothingNode, AnimationFloatIntegratorNode,
    AnimationFloatDifferentialNode, AnimationVector3AngleDiffNode, AnimationVector3ComposeNode,
    AnimationAnglesToDirectionVectorNode>();

} // namespace Vorl
