#include <vorl/animation/AnimationTransitionCondition.h>

#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/animation/RefuseEmptyEntries.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

using Condition = AnimationTransitionCondition;
using State = const AnimationRuntimeState*;

struct AnimationTrueTransitionCondition : SelfAware<AnimationTrueTransitionCondition, Condition>
{
    bool Evaluate( State ) const override { return true; }

    static void Describe( auto& type ) { type.template Base<Condition>(); }
};

/// The first child that gives `decisive` decides.
template<class Self, bool decisive>
struct ListCondition : SelfAware<Self, Condition>
{
    static constexpr bool cCopiesByHand = true;

    Vector<ConditionHolder> conditions;

    ListCondition() = default;
    ListCondition( ListCondition&& ) = default;

    ListCondition( const ListCondition& other )
        : SelfAware<Self, Condition>( other )
    {
        for ( const ConditionHolder& condition : other.conditions )
            conditions.push_back( CloneUnique( condition ) );
    }

    bool Evaluate( State state ) const override
    {
        for ( const ConditionHolder& condition : conditions )
            if ( condition->Evaluate( state ) == decisive )
                return decisive;
        return !decisive;
    }

    void LinkTo( AnimationGraph& graph ) const override
    {
        for ( const ConditionHolder& condition : conditions )
            condition->LinkTo( graph );
    }

    static void Describe( TypeBuilder<Self>& type )
    {
        type.template Base<Condition>()
            .Field( "conditions", &Self::conditions )
            .template Serializer<&SerializeFullList<Vector<ConditionHolder>>>();
    }
};

struct AnimationAndTransitionCondition : ListCondition<AnimationAndTransitionCondition, false>
{
};

struct AnimationOrTransitionCondition : ListCondition<AnimationOrTransitionCondition, true>
{
};

struct AnimationParamTransitionConditionBase : SelfAware<AnimationParamTransitionConditionBase, Condition>
{
    IdString param;
    int cmp = 0;

    /// Whether the parameter compares with a value as asked. Entities have no bools, but whole numbers for them.
    template<class T>
    bool CompareWith( State state, const T& compared ) const
    {
        EvalValue value = state->layer->GetParam( param.GetStringHash() );
        if ( const int* number = GetIf<int>( value ); number && std::is_same_v<T, bool> )
            value = MakeEvalValue( *number != 0 );
        const T* const given = GetIf<T>( value );
        if ( value && !given )
            state->layer->TellOfKind( param, *value, { compared } );
        if ( !given )
            return false;
        const auto order = *given <=> compared;
        const bool results[] = {
            ( order < 0 ), order <= 0, ( order > 0 ), order >= 0, order == 0, order != 0 };
        return std::size_t( cmp ) < std::size( results ) && results[cmp];
    }

    static void Describe( TypeBuilder<AnimationParamTransitionConditionBase>& type )
    {
        using Self = AnimationParamTransitionConditionBase;
        type.Base<Condition>()
            .Field( "param", &Self::param )
            .Attribute<ItemsSourceAttribute>( UtfString( "graph_params" ) );
        type.Field( "cmp", &Self::cmp )
            .Attribute<EnumAttribute>(
                MakeChoices( { "Less", "LessOrEqual", "Greater", "GreaterOrEqual", "Equal", "NotEqual" } ) );
    }
};

using ParamCondition = AnimationParamTransitionConditionBase;

template<class Self, class T>
struct TypedParamCondition : SelfAware<Self, ParamCondition>
{
    T compareValue{};

    bool Evaluate( State state ) const override { return this->CompareWith( state, compareValue ); }

    static void Describe( TypeBuilder<Self>& type )
    {
        type.template Base<ParamCondition>().Field( "compare_value", &Self::compareValue );
    }
};

struct AnimationBoolParamTransitionCondition
    : TypedParamCondition<AnimationBoolParamTransitionCondition, bool>
{
};

struct AnimationIntParamTransitionCondition : TypedParamCondition<AnimationIntParamTransitionCondition, int>
{
};

struct AnimationFloatParamTransitionCondition
    : TypedParamCondition<AnimationFloatParamTransitionCondition, float>
{
};

struct AnimationStringParamTransitionCondition
    : TypedParamCondition<AnimationStringParamTransitionCondition, UtfString>
{
};

struct AnimationParamTransitionCondition : SelfAware<AnimationParamTransitionCondition, ParamCondition>
{
    AnimationDataValueHolder value;

    bool Evaluate( State state ) const override
    {
        const auto passes = [&]<class T>( T )
        {
            const T* const compared = std::get_if<T>( &value.value );
            return compared && CompareWith( state, *compared );
        };
        return passes( bool() ) || passes( int() ) || passes( float() );
    }

    static void Describe( TypeBuilder<AnimationParamTransitionCondition>& type )
    {
        type.Base<ParamCondition>().Field( "value", &AnimationParamTransitionCondition::value );
    }
};

struct AnimationMarkerReachedTransitionCondition
    : SelfAware<AnimationMarkerReachedTransitionCondition, Condition>
{
    UtfString markerName;

    bool Evaluate( State state ) const override
    {
        return std::ranges::count( state->pose.markerEvents, markerName, &MarkerEvent::markerName ) > 0;
    }

    void LinkTo( AnimationGraph& graph ) const override { graph.markerNames.push_back( markerName ); }

    static void Describe( TypeBuilder<AnimationMarkerReachedTransitionCondition>& type )
    {
        type.Base<Condition>().Field( "marker_name", &AnimationMarkerReachedTransitionCondition::markerName );
    }
};

struct AnimationStateActiveCondition : SelfAware<AnimationStateActiveCondition, Condition>
{
    UtfString layerName;
    UtfString stateName;
    bool active = true;

    bool Evaluate( State state ) const override
    {
        const AnimationRuntimeLayer* const layer = state->layer->GetGraph().FindLayer( layerName );
        const State current = layer ? layer->GetCurrentState() : nullptr;
        for ( const AnimationStateNode* node = current ? current->node : nullptr; node; node = node->parent )
            if ( node->GetName() == stateName )
                return active;
        return !active;
    }

    void LinkTo( AnimationGraph& graph ) const override
    {
        const auto hasState = [this]( const auto& layer ) { return layer->Contains( stateName ); };
        if ( !graph.FindLayer( layerName ) )
            Assert( Message( "A condition asks for the layer `", layerName, "`, which is not there" ) );
        else if ( std::ranges::none_of( graph.layers, hasState ) ) // references lead to those of other layers
            Assert( Message( "A condition asks for the state `", stateName, "`, which is not there" ) );
    }

    static void Describe( TypeBuilder<AnimationStateActiveCondition>& type )
    {
        type.Base<Condition>().Field( "layer_name", &AnimationStateActiveCondition::layerName );
        type.Field( "state_name", &AnimationStateActiveCondition::stateName );
        type.Field( "active", &AnimationStateActiveCondition::active );
    }
};

struct AnimationStateTransitionCondition : SelfAware<AnimationStateTransitionCondition, Condition>
{
    enum Kind
    {
        TIME_REACHED,
        COMPLETED
    };

    float maxTime = 999;
    int kind = TIME_REACHED;

    bool Evaluate( State state ) const override
    {
        return kind == TIME_REACHED ? maxTime * 1000 <= float( state->time )
                                    : kind == COMPLETED && state->isCompleted;
    }

    static void Describe( TypeBuilder<AnimationStateTransitionCondition>& type )
    {
        using Self = AnimationStateTransitionCondition;
        type.Base<Condition>()
            .Field( "max_time", &Self::maxTime )
            .Attribute<ConstraintWithRangeAttribute>( 0.0, std::nullopt, 0.1, std::nullopt );
        type.Field( "condition", &Self::kind )
            .Attribute<EnumAttribute>( MakeChoices( { "TIME_REACHED", "COMPLETED" } ) );
    }
};

} // namespace

static const bool s_filed = FileTypes<Condition, AnimationTrueTransitionCondition,
    AnimationAndTransitionCondition, AnimationOrTransitionCondition, ParamCondition,
    AnimationBoolParamTransitionCondition, AnimationIntParamTransitionCondition,
    AnimationFloatParamTransitionCondition, AnimationStringParamTransitionCondition,
    AnimationParamTransitionCondition, AnimationMarkerReachedTransitionCondition,
    AnimationStateActiveCondition, AnimationStateTransitionCondition>();

} // namespace Vorl
