#include <vorl/movement/LightAffectors.h>

#include <algorithm>
#include <numbers>

#include <vorl/reflection/Explain.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/scene/LightComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

void LightAffector::Update( World& world, Entity ent, float dt )
{
    LightComponent* const light = world.GetComponent<LightComponent>( ent );
    if ( !light )
        return Complete();
    timer += dt;
    light->desc.factor = Evaluate();
}

float LightRampAffector::Evaluate()
{
    if ( !( duration >= timer ) )
        Complete();
    // In this order 0 / 0 counts as the start.
    const float share = Shape( std::max( 0.0f, std::min( timer / duration, 1.0f ) ) );
    return ( 1 - share ) * start + share * end;
}

float LightFadeInOutAffector::Evaluate()
{
    if ( !( fade_out_end > timer ) )
        Complete();
    if ( timer <= fade_in_end )
        return ( timer - fade_in_start ) / ( fade_in_end - fade_in_start );
    return timer < fade_out_start ? 1 : 1 - ( timer - fade_out_start ) / ( fade_out_end - fade_out_start );
}

float LightPulseAffector::Evaluate()
{
    return std::sin( frequency * (2 * std::numbers::pi_v<float>)*timer ) * delta_power + 1;
}

/// From 0 to 2^31.
static float Noise( std::uint32_t cell )
{
    const std::uint32_t mixed = ( cell << 13 ) ^ cell;
    return float( ( mixed * ( mixed * mixed * 15731 + 789221 ) - 771171059 ) & 0x7FFFFFFF );
}

/// From -1 to 1: half of it is the cell's own, a quarter each of its neighbours'.
static float SmoothNoise( std::uint32_t cell )
{
    return ( 0.25f - Noise( cell - 1 ) / 0x1p32f ) + ( 0.5f - Noise( cell ) / 0x1p31f ) +
           ( 0.25f - Noise( cell + 1 ) / 0x1p32f );
}

float LightPerlinAffector::Evaluate()
{
    const float place = frequency * timer;
    const float whole = std::trunc( place );
    const float rest = place - whole;
    const auto cell = std::uint32_t( std::abs( whole ) < 0x1p31f ? int( whole ) : 0 );
    const float noise = SmoothNoise( cell + 1 ) * rest + SmoothNoise( cell ) * ( 1 - rest );
    float sum = 0;
    for ( int step = 0; step < steps; ++step )
        sum += std::pow( persistance, float( step ) ) * noise;
    return sum + const_value;
}

template<class Ramp>
static void DescribeRamp( TypeBuilder<Ramp>& type )
{
    type.template Base<AffectorLambda>();
    type.Field( "start", &Ramp::start );
    type.Field( "end", &Ramp::end );
    type.Field( "duration", &Ramp::duration );
    type.Field( "timer", &Ramp::timer ).template Attribute<StateAttribute>();
}

void LightLinearAffector::Describe( TypeBuilder<LightLinearAffector>& type )
{
    Explain( type, "Takes the light from one factor to another, evenly." );
    DescribeRamp( type );
}

void LightQuadraticAffector::Describe( TypeBuilder<LightQuadraticAffector>& type )
{
    Explain( type, "The same, slowly at first." );
    DescribeRamp( type );
}

void LightFadeInOutAffector::Describe( TypeBuilder<LightFadeInOutAffector>& type )
{
    Explain( type, "The light rises, stays, and goes out. The four times count from its beginning." );
    type.Base<AffectorLambda>();
    type.Field( "fade_in_start", &LightFadeInOutAffector::fade_in_start );
    type.Field( "fade_in_end", &LightFadeInOutAffector::fade_in_end );
    type.Field( "fade_out_start", &LightFadeInOutAffector::fade_out_start );
    type.Field( "fade_out_end", &LightFadeInOutAffector::fade_out_end );
    type.Field( "timer", &LightFadeInOutAffector::timer ).Attribute<StateAttribute>();
}

void LightPulseAffector::Describe( TypeBuilder<LightPulseAffector>& type )
{
    Explain( type, "The light swings around its full brightness for ever: it blinks." );
    type.Base<AffectorLambda>();
    type.Field( "frequency", &LightPulseAffector::frequency )
        .Attribute<DescriptionAttribute>( "swings a second" );
    type.Field( "delta_power", &LightPulseAffector::delta_power )
        .Attribute<DescriptionAttribute>( "how far; with 1 it goes out each time" );
    type.Field( "timer", &LightPulseAffector::timer ).Attribute<StateAttribute>();
}

void LightPerlinAffector::Describe( TypeBuilder<LightPerlinAffector>& type )
{
    Explain( type, "The light flickers for ever, like a fire." );
    type.Base<AffectorLambda>();
    type.Field( "const_value", &LightPerlinAffector::const_value )
        .Attribute<DescriptionAttribute>( "the brightness around which it does" );
    type.Field( "frequency", &LightPerlinAffector::frequency );
    type.Field( "persistance", &LightPerlinAffector::persistance )
        .Attribute<DescriptionAttribute>( "the weight of each further step" );
    type.Field( "steps", &LightPerlinAffector::steps );
    type.Field( "timer", &LightPerlinAffector::timer ).Attribute<StateAttribute>();
}

static const bool s_filed = FileTypes<LightLinearAffector, LightQuadraticAffector, LightFadeInOutAffector,
    LightPulseAffector, LightPerlinAffector>();

} // namespace Vorl
