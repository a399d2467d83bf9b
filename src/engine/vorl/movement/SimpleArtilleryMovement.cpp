#include <vorl/movement/SimpleArtilleryMovement.h>

#include <vorl/reflection/Explain.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

void SimpleArtilleryMovement::Move( World&, Entity, TransformComponent& transform, float dt )
{
    const Math::Vector3 way = ( target_position - initial_position ).Normalized();
    const Math::Vector3 heading = Math::Vector3( way.x, 0, way.z ).Normalized();
    const float upSpeed = std::sin( angle_turn_rate.radian ) * current_speed;
    const float groundSpeed = std::cos( angle_turn_rate.radian ) * current_speed;
    const auto offsetAt = [&]( float time )
    {
        return heading * ( groundSpeed * time ) +
               Math::Vector3( 0, upSpeed * time - time * time * ( gravity * 0.5f ), 0 );
    };

    const Math::Vector3 before = offsetAt( timer );
    timer += dt;
    const Math::Vector3 now = offsetAt( timer );
    velocity = now - before;
    if ( velocity.Length() > Math::cLengthEpsilon )
        transform.local.SetForward( velocity );
    transform.local.position = initial_position + now;
}

void SimpleArtilleryMovement::Describe( TypeBuilder<SimpleArtilleryMovement>& type )
{
    Explain( type, "Flies like a shell, and looks where it flies." );
    using Self = SimpleArtilleryMovement;
    type.Base<SimpleMovement>();
    type.Field( "current_speed", &Self::current_speed ).Attribute<DescriptionAttribute>( "at the launch" );
    type.Field( "timer", &Self::timer ).Attribute<StateAttribute>();
    type.Field( "gravity", &Self::gravity );
    type.Field( "angle_turn_rate", &Self::angle_turn_rate )
        .Attribute<DescriptionAttribute>( "how steep the launch is" );
    type.Field( "target_position", &Self::target_position )
        .Attribute<DescriptionAttribute>( "gives the heading, no more" );
    type.Field( "initial_position", &Self::initial_position )
        .Attribute<DescriptionAttribute>(
            "of the launch, relative to its parent; its TransformComponent does not count" );
    type.Field( "velocity", &Self::velocity ).Attribute<StateAttribute>();
}

static const bool s_filed = FileTypes<SimpleArtilleryMovement>();

} // namespace Vorl
