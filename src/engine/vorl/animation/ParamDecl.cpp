#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using ParamDecl = AnimationGraph::ParamDecl;

void ParamDecl::Describe( TypeBuilder<ParamDecl>& type )
{
    type.Field( "data_type", &ParamDecl::dataType )
        .Attribute<DisplayOrderAttribute>( 0 )
        .Attribute<ReadOnlyAttribute>()
        .Attribute<EnumAttribute>( Vector<EnumEntry>{
            { "Bool", 0 }, { "Float", 2 }, { "Integer", 1 }, { "String", 3 }, { "Vector3", 4 } } );
    type.Field( "param_name", &ParamDecl::paramName ).Attribute<DisplayOrderAttribute>( 1 );
    type.Field( "is_const", &ParamDecl::isConst );
}

namespace
{

/// Up to VECTOR3 it counts as ValueVariant does.
enum DataType
{
    BOOL,
    INTEGER,
    FLOAT,
    STRING,
    VECTOR3,
    COMPUTED = 6
};

template<class Self, class T, DataType kind>
struct DeclWithDefault : SelfAware<Self, ParamDecl>
{
    T defaultValue{};

    DeclWithDefault() { this->dataType = kind; }

    AnimationDataValueHolder MakeValue( AnimationRuntimeLayer& ) const override { return { defaultValue }; }

    static void Describe( TypeBuilder<Self>& type )
    {
        auto add = [&, order = 2]( const char* key, auto member ) mutable
        { type.Field( key, member ).template Attribute<DisplayOrderAttribute>( order++ ); };
        type.template Base<ParamDecl>();
        add( "default", &Self::defaultValue );
        if constexpr ( requires { &Self::min; } )
        {
            add( "min", &Self::min );
            add( "max", &Self::max );
        }
    }
};

struct BoolParamDecl : DeclWithDefault<BoolParamDecl, bool, BOOL>
{
};

struct IntParamDecl : DeclWithDefault<IntParamDecl, int, INTEGER>
{
    int min = 0;
    int max = 1;
};

struct FloatParamDecl : DeclWithDefault<FloatParamDecl, float, FLOAT>
{
    float min = 0;
    float max = 1;

    FloatParamDecl() { defaultValue = 1; }
};

struct Vector3ParamDecl : DeclWithDefault<Vector3ParamDecl, Math::Vector3, VECTOR3>
{
    Math::Vector3 min;
    Math::Vector3 max;
};

struct StringParamDecl : DeclWithDefault<StringParamDecl, UtfString, STRING>
{
    Vector<UtfString> items;

    static void Describe( TypeBuilder<StringParamDecl>& type )
    {
        DeclWithDefault::Describe( type );
        type.Field( "items", &StringParamDecl::items ).Attribute<DisplayOrderAttribute>( 3 );
    }
};

struct StringMapperParamDecl : DeclWithDefault<StringMapperParamDecl, UtfString, COMPUTED>
{
    FlatMap<UtfString, UtfString> valueMap;
    IdString observed;

    AnimationDataValueHolder MakeValue( AnimationRuntimeLayer& layer ) const override
    {
        EvalValue value = layer.GetParam( observed.GetStringHash() );
        const UtfString* const text = GetIf<UtfString>( value );
        const auto found = text ? valueMap.find( *text ) : valueMap.end();
        return { found != valueMap.end() ? found->second : defaultValue };
    }

    static void Describe( TypeBuilder<StringMapperParamDecl>& type )
    {
        DeclWithDefault::Describe( type );
        type.Field( "observed_param_name", &StringMapperParamDecl::observed )
            .Attribute<DisplayOrderAttribute>( 3 );
        type.Field( "value_map", &StringMapperParamDecl::valueMap ).Attribute<DisplayOrderAttribute>( 4 );
    }
};

struct ConditionalParamDecl : DeclWithDefault<ConditionalParamDecl, bool, COMPUTED>
{
    ConditionHolder condition;

    ConditionalParamDecl() = default;

    ConditionalParamDecl( const ConditionalParamDecl& other )
        : DeclWithDefault( other )
        , condition( other.condition ? CloneUnique( other.condition ) : nullptr )
    {
    }

    AnimationDataValueHolder MakeValue( AnimationRuntimeLayer& layer ) const override
    {
        if ( !condition )
            ReportFault( layer, "has no condition" );
        AnimationRuntimeState probe;
        probe.layer = &layer;
        return { condition ? condition->Evaluate( &probe ) : defaultValue };
    }

    void LinkTo( AnimationGraph& graph ) const override
    {
        if ( condition )
            condition->LinkTo( graph );
    }

    static void Describe( TypeBuilder<ConditionalParamDecl>& type )
    {
        DeclWithDefault::Describe( type );
        type.Field( "condition", &ConditionalParamDecl::condition ).Attribute<ExpandedAttribute>();
    }
};

} // namespace

void ParamDecl::CheckKind( std::size_t kind, const AnimationRuntimeLayer& layer ) const
{
    const std::size_t declared = dataType;
    const std::size_t wanted = declared == BOOL ? std::size_t( INTEGER ) : declared; // entities have no bools
    constexpr auto& kinds = AnimationDataValueHolder::cKinds;
    if ( kind != wanted && declared <= VECTOR3 && kind <= VECTOR3 )
        ReportFault(
            layer, Message( "is declared as ", kinds[declared], ", but the entity's value is ", kinds[kind] )
                       .View() );
}

void ParamDecl::ReportFault( const AnimationRuntimeLayer& layer, UtfStringView fault ) const
{
    if ( m_fault.IsNew() )
        Assert( Message( "The parameter '", paramName.GetString(), "' of the graph ",
            layer.GetGraph().GetDefinition()->GetName(), " ", fault ) );
}

static const bool s_filed = FileTypes<ParamDecl, BoolParamDecl, IntParamDecl, FloatParamDecl,
    Vector3ParamDecl, StringParamDecl, StringMapperParamDecl, ConditionalParamDecl>();

} // namespace Vorl
