#include <vorl/effect/DissolveSystem.h>

#include <vorl/base/Clamp.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/World.h>

namespace Vorl
{

namespace
{

const IdString cDissolveAmount = "cDissolveAmount";

void SetAmount( MeshComponent& mesh, float amount )
{
    mesh.SetCustomParameter( cDissolveAmount, { &amount, 1 } );
}

/// From 0 at the start to 1 at the end.
float GetProgress( const LogicTimer& timer, std::int64_t now )
{
    if ( timer.limit <= timer.start || timer.limit <= now )
        return 1;
    // A loaded timer may hold any numbers, but these differences are positive and fit without a sign.
    const auto timeFrom = [&]( std::int64_t time ) { return float( std::uint64_t( timer.limit ) - time ); };
    const float secondsLeft = timeFrom( now ) * 0.000001f;
    return Clamp( 1.0f - 1000000.0f / timeFrom( timer.start ) * secondsLeft, 0.0f, 1.0f );
}

/// Whether the component has done its work.
bool UpdateEntity( const DissolveComponent& dissolve, MeshComponent& mesh, std::int64_t now )
{
    if ( dissolve.direction == DissolveDirection::Hold )
        SetAmount( mesh, dissolve.value );
    if ( dissolve.direction != DissolveDirection::In && dissolve.direction != DissolveDirection::Out )
        return false;
    const float progress = GetProgress( dissolve.timer, now );
    SetAmount( mesh, dissolve.direction == DissolveDirection::In ? 1 - progress : progress );
    return now >= dissolve.timer.limit;
}

} // namespace

void DissolveSystem::Init( World& world )
{
    SetAccess( world.GetSignature<DissolveComponent, MeshComponent>(), {} );
    m_events.Subscribe( *this );
}

void DissolveSystem::Update( float )
{
    m_events.Flush(
        [this]<class Request>( const Request& request )
        {
            constexpr bool cIsIn = std::is_same_v<Request, FadeEntityInRequest>;
            HandleFadeRequest(
                cIsIn ? DissolveDirection::In : DissolveDirection::Out, request.entity, request.duration );
        } );

    World& world = GetWorld();
    const std::int64_t now = LogicTimer::Now();
    world.Visit<const DissolveComponent, MeshComponent>(
        [&]( Entity ent, const DissolveComponent& dissolve, MeshComponent& mesh )
        {
            if ( UpdateEntity( dissolve, mesh, now ) )
                GetCommandBuffer().RemoveComponent( ent, world.GetComponentId<DissolveComponent>() );
        } );
}

void DissolveSystem::HandleFadeRequest( DissolveDirection direction, Entity ent, float duration )
{
    const auto [mesh, running] = GetWorld().GetComponents<MeshComponent, DissolveComponent>( ent );
    if ( !mesh )
        return;
    SetAmount( *mesh, direction == DissolveDirection::In ? 1.0f : 0.0f );
    const LogicTimer timer( std::isnan( duration ) ? 0 : duration );
    if ( running )
        *running = { timer, running->value, direction };
    else // not by AddComponent, which would keep the first of two
        GetCommandBuffer().Record(
            [=]( World& world )
            {
                if ( world.IsAlive( ent ) )
                    if ( auto* const dissolve = world.GetOrCreateComponent<DissolveComponent>( ent ) )
                        *dissolve = { timer, dissolve->value, direction };
            } );
}

void DissolveSystem::Load( SerializationArchive& archive )
{
    m_events = {};
    archive.Serialize( "events", m_events );
}

void DissolveSystem::Save( SerializationArchive& archive )
{
    archive.Serialize( "events", m_events );
}

void DissolveSystem::Describe( TypeBuilder<DissolveSystem>& type )
{
    type.Base<System>();
    type.Field( "events", &DissolveSystem::m_events );
}

void DissolveComponent::Describe( TypeBuilder<DissolveComponent>& type )
{
    type.Field( "timer", &DissolveComponent::timer );
    type.Field( "value", &DissolveComponent::value );
    type.FieldAs<std::int32_t>( "direction", &DissolveComponent::direction );
}

static const bool s_filed = FileTypes<FadeObserver, DissolveSystem>() && FileComponents<DissolveComponent>();

} // namespace Vorl
