#include <vorl/movement/ShapeAffectors.h>

#include <algorithm>
#include <numbers>

#include <vorl/reflection/Explain.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

static float Swing( float phase )
{
    return std::sin( phase * std::numbers::pi_v<float> );
}

void EmissiveBlinkAffector::Update( World& world, Entity ent, float dt )
{
    MeshComponent* const mesh = world.GetComponent<MeshComponent>( ent );
    float glow = 1;
    if ( mesh && timer < time )
    {
        timer += time / float( quantity ) * dt;
        glow = std::max( 0.0f, ( Swing( timer ) + 1 ) * power * 0.5f + 1 );
    }
    else
        Complete();
    static const IdString parameter = "cGlowFactor";
    if ( mesh )
        mesh->SetCustomParameter( parameter, { &glow, 1 } );
}

void TransformScaleAffector::Update( World& world, Entity ent, float dt )
{
    TransformComponent* const transform = world.GetComponent<TransformComponent>( ent );
    if ( !transform )
        return Complete();
    timer += dt * speed;
    const float share = Swing( timer );
    transform->local.scale = Math::Vector3( ( 1 - share ) * min + share * max );
}

void EmissiveBlinkAffector::Describe( TypeBuilder<EmissiveBlinkAffector>& type )
{
    Explain( type,
        "The mesh glows in pulses, if a program of its material has the constant `cGlowFactor`, which "
        "rests at 1." );
    type.Base<AffectorLambda>();
    type.Field( "power", &EmissiveBlinkAffector::power )
        .Attribute<DescriptionAttribute>( "how far it rises" );
    type.Field( "time", &EmissiveBlinkAffector::time )
        .Attribute<DescriptionAttribute>( "two for each pulse" );
    type.Field( "quantity", &EmissiveBlinkAffector::quantity )
        .Attribute<DescriptionAttribute>( "the seconds that all pulses take" );
    type.Field( "timer", &EmissiveBlinkAffector::timer ).Attribute<StateAttribute>();
}

void TransformScaleAffector::Describe( TypeBuilder<TransformScaleAffector>& type )
{
    Explain( type, "Its size swings for ever." );
    type.Base<AffectorLambda>();
    type.Field( "min", &TransformScaleAffector::min );
    type.Field( "max", &TransformScaleAffector::max );
    type.Field( "speed", &TransformScaleAffector::speed );
    type.Field( "timer", &TransformScaleAffector::timer ).Attribute<StateAttribute>();
}

static const bool s_filed = FileTypes<EmissiveBlinkAffector, TransformScaleAffector>();

} // namespace Vorl
