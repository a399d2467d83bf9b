#include <vorl/movement/DrivenMovements.h>

#include <algorithm>

#include <vorl/movement/ParentSpace.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

Math::Vector3 DrivenMovement::Drive( const Math::Vector3& direction, float dt )
{
    current_speed = std::max( 0.0f, std::min( current_speed + acceleration * dt, max_speed ) );
    velocity = direction * current_speed;
    return velocity * dt;
}

void SimpleDirMovement::Move( World& world, Entity ent, TransformComponent& transform, float dt )
{
    transform.local.position += ToLocalStep( GetParentSpace( world, ent ), Drive( dir, dt ) );
}

void SimpleForwardMovement::Move( World&, Entity, TransformComponent& transform, float dt )
{
    transform.local.position += Drive( transform.GetForward(), dt );
}

static Optional<Math::Vector3> FindAim( const World& world, Entity target )
{
    const auto [transform, physics] = world.GetComponents<TransformComponent, PhysicsComponent>( target );
    if ( !transform )
        return std::nullopt;
    Math::Vector3 aim = transform->world.position;
    Math::Vector3 halfExtents;
    if ( const PhysicsObject* const body = physics ? physics->GetFirstObject() : nullptr )
        body->GetWorldBounds( aim, halfExtents );
    return aim;
}

void SimpleHomingMovement::Move( World& world, Entity ent, TransformComponent& transform, float dt )
{
    if ( const Optional<Math::Vector3> aim = FindAim( world, target ) )
        TurnTowards( *aim, GetParentSpace( world, ent ), transform.local, dt );
    else
        target = {};
    transform.local.position += Drive( transform.GetForward(), dt );
}

void SimpleHomingMovement::TurnTowards(
    const Math::Vector3& aim, const Math::Transform& space, Math::Transform& local, float dt ) const
{
    using Math::Quaternion;
    const Math::Transform place = Math::Transform::Combine( space, local );
    const Math::Vector3 forward = place.GetForward().Normalized();
    const Math::Vector3 way = aim - place.position;
    if ( !( way.Length() > Math::cLengthEpsilon ) )
        return;
    const float cosine = Dot( forward, way.Normalized() );
    if ( turn_window_only && !( cosine > ( homing_reverted ? -1 : 0 ) && cosine < 1 ) )
        return;

    constexpr float cRadiansPerDegree = 0.017453294f;
    const float share = angle_speed * cRadiansPerDegree * dt / std::acos( std::clamp( cosine, -1.0f, 1.0f ) );
    Quaternion turned = Quaternion::Slerp( Quaternion::FromDirection( forward ),
        Quaternion::FromDirection( way ), std::max( 0.0f, std::min( share, 1.0f ) ) );
    // What is mirrored gets half a turn more, or it would fly backwards or on its back.
    if ( place.scale.x < 0 )
        turned = turned * Quaternion( 0, 0, 0, 1 );
    if ( place.scale.z < 0 )
        turned = turned * Quaternion( 0, 1, 0, 0 );
    local.orientation = Mirror( space.orientation.Conjugate() * turned, space.scale );
}

template<class Movement>
static void DescribeDrive( TypeBuilder<Movement>& type )
{
    type.template Base<SimpleMovement>();
    type.Field( "current_speed", &Movement::current_speed );
    type.Field( "max_speed", &Movement::max_speed )
        .template Attribute<DescriptionAttribute>( "it gets no faster; with 0 it stands" );
    type.Field( "acceleration", &Movement::acceleration );
    type.Field( "velocity", &Movement::velocity ).template Attribute<StateAttribute>();
}

void SimpleDirMovement::Describe( TypeBuilder<SimpleDirMovement>& type )
{
    Explain( type, "Goes along a direction in the world." );
    DescribeDrive( type );
    type.Field( "dir", &SimpleDirMovement::dir ).Attribute<DescriptionAttribute>( "its length counts" );
}

void SimpleForwardMovement::Describe( TypeBuilder<SimpleForwardMovement>& type )
{
    Explain( type, "Goes where it looks." );
    DescribeDrive( type );
}

void SimpleHomingMovement::Describe( TypeBuilder<SimpleHomingMovement>& type )
{
    Explain( type, "Goes where it looks, and turns towards a target that the game gives it." );
    DescribeDrive( type );
    type.Field( "target", &SimpleHomingMovement::target );
    type.Field( "angle_speed", &SimpleHomingMovement::angle_speed )
        .Attribute<DescriptionAttribute>( "degrees a second" );
    type.Field( "homing_reverted", &SimpleHomingMovement::homing_reverted );
    type.RestIsRunTime();
}

static const bool s_filed = FileTypes<SimpleDirMovement, SimpleForwardMovement, SimpleHomingMovement>();

} // namespace Vorl
