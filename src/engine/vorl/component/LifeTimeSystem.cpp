#include <vorl/component/LifeTimeSystem.h>

#include <vorl/component/FadeRequests.h>
#include <vorl/component/LifeTimeComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

namespace
{

/// The moments at which an entity begins to fade and at which it goes; the same for one that does not fade.
struct Ending
{
    float fade;
    float end;
};

Ending GetEnding( const LifeTimeComponent& life )
{
    const float limit = life.time.timeLimit;
    const float length = std::max( 0.0f, life.dissolveTime );
    if ( life.type == LifeTimeType::PreDissolve )
        return { std::max( 0.0f, limit - length ), limit };
    return { std::max( 0.0f, limit ),
        life.type == LifeTimeType::PostDissolve ? std::max( 0.0f, limit ) + length : limit };
}

} // namespace

void LifeTimeSystem::Init( World& world )
{
    SetAccess( world.GetSignature<LifeTimeComponent>(), {} );
    SubscribeToBoth<DissolveEntityRequest>(
        [&world]( const DissolveEntityRequest& request )
        {
            if ( !world.IsAlive( request.entity ) )
                return;
            const LifeTimeComponent wanted{
                Timer( request.delay ), request.duration, LifeTimeType::PostDissolve };
            // Who keeps shooting at a wreck does not keep it from going.
            if ( const auto* const running = world.GetComponent<const LifeTimeComponent>( request.entity );
                 running && GetEnding( *running ).end - running->time.timePassed <= GetEnding( wanted ).end )
                return;
            if ( auto* const life = world.GetOrCreateComponent<LifeTimeComponent>( request.entity ) )
                *life = wanted;
        } );
}

void LifeTimeSystem::Update( float deltaTime )
{
    // On one thread, so that entities go in the same order in every run.
    GetWorld().Visit<LifeTimeComponent>(
        [&]( Entity ent, LifeTimeComponent& life )
        {
            const auto [fade, end] = GetEnding( life );
            const float before = life.time.timePassed;
            life.time.Update( deltaTime );
            if ( !( life.time.timePassed < end ) )
                GetCommandBuffer().DestroyEntity( ent );
            else if ( before <= fade && fade < life.time.timePassed )
            {
                Vector<Entity> fading{ ent };
                GetWorld().GetChildEntities( ent, fading, true );
                for ( const Entity each : fading )
                    GetCommandBuffer().SendEvent( FadeEntityOutRequest{ { each }, end - fade } );
            }
        } );
}

static const bool s_filed = FilePlainSystems<LifeTimeSystem>();

} // namespace Vorl
