#include <vorl/animation/AnimationBlendFunctionHolder.h>

#include <cmath>

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/AfterLoading.h>

namespace Vorl
{

float EaseInOut( float x )
{
    return x < 0.5f ? 2 * x * x : 1 - 2 * ( x - 1 ) * ( x - 1 );
}

Vector<EnumEntry> MakeChoices( std::initializer_list<const char*> names )
{
    Vector<EnumEntry> choices;
    for ( const char* name : names )
        choices.push_back( { name, int( choices.size() ) } );
    return choices;
}

float AnimationBlendFunctionHolder::operator()( float x ) const
{
    switch ( kind )
    {
    case QUADRATIC:
        return x * x;
    case EASE_IN_OUT:
        return EaseInOut( x );
    case EXPONENTIAL:
        return std::exp2( x ) - 1;
    case UNDERDAMPED:
        return 1 - std::cos( 4 * x ) * std::exp( -3 * x );
    case SQRT:
        return std::sqrt( x );
    case CUSTOM:
        return custom ? custom( x ) : x;
    default:
        return x;
    }
}

void AnimationBlendFunctionHolder::Check()
{
    if ( kind < LINEAR || kind > CUSTOM || ( kind == CUSTOM && !custom ) )
        Assert( Message( "There is no blend function ", std::exchange( kind, LINEAR ), "; it is Linear" ) );
}

Vector<EnumEntry> AnimationBlendFunctionHolder::GetChoices()
{
    return MakeChoices(
        { "Linear", "Quadratic", "EaseInOut", "Exponential", "Underdamped", "Sqrt", "Custom" } );
}

void AnimationBlendFunctionHolder::Describe( TypeBuilder<AnimationBlendFunctionHolder>& type )
{
    using Self = AnimationBlendFunctionHolder;
    type.Field( "funtion_type", &Self::kind ).Attribute<EnumAttribute>( GetChoices() );
    type.RestIsRunTime().Serializer<&SerializeFieldsAndThen<Self, &Self::Check>>();
}

static const bool s_filed = FileTypes<AnimationBlendFunctionHolder>();

} // namespace Vorl
