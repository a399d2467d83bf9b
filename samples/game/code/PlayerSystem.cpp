#include <samples/game/code/PlayerSystem.h>

#include <vorl/action/ActionComponent.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/component/DatabaseComponent.h>
#include <vorl/component/FadeRequests.h>
#include <vorl/component/TeamComponents.h>
#include <vorl/physics/CharacterControllerComponent.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/reflection/Explain.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

using namespace Vorl;
using Math::Vector3;

namespace Yard
{

// From this follow its form in blueprints and saved games, and that the impact is loaded with the player.
void PlayerComponent::Describe( TypeBuilder<PlayerComponent>& type )
{
    Explain( type, "The one whom the player steers. He shoots, too." );
    type.Field( "speed", &PlayerComponent::speed );
    type.Field( "impact", &PlayerComponent::impact )
        .Serializer<&SerializeResourceName<EntityBlueprint, IdString>>()
        .Attribute<DescriptionAttribute>( "appears where a shot ends" );
}

/// From the hip, and a little downwards.
static void Shoot( World& world, Entity shooter, IdString impact )
{
    constexpr float cRange = 50;
    const TransformComponent& place = *world.GetComponent<const TransformComponent>( shooter );
    const Vector3 muzzle = place.world.position + Vector3( 0, 1, 0 );
    const Vector3 direction = ( place.GetWorldForward() + Vector3( 0, -0.25f, 0 ) ).Normalized();

    PhysxScene& bodies = world.FindSystem<PhysicsSystem>()->GetScene();
    PhysicsBatchQuery* const rays = bodies.CreateBatchQuery( 1, 1, PhysicsQueryKind::Raycast );
    rays->Raycast( muzzle, direction, cRange, 1, MakeQueryFilter( ~0u, shooter ), nullptr );
    rays->Execute();
    for ( const PhysicsQueryHit& hit : rays->GetResults()->GetHits() )
    {
        // With its Y axis out of the surface, and along with what was hit, should that move.
        Math::Transform at{ .position = hit.position };
        at.LookAlong( hit.normal );
        at.orientation.RotateDegrees( { 0, 0, 1 }, -90 );
        const Entity target = hit.GetEntity();
        SpawnChild( world, GetBlueprint( impact ), target, {},
            Math::Transform::ToLocal( world.GetWorldTransform( target ), at ) );
        if ( world.GetComponent<const WreckTeamComponent>( target ) )
            world.SendEvent( DissolveEntityRequest{ { target }, 2 } );
    }
    bodies.ReleaseBatchQuery( rays );
}

void PlayerSystem::Init( World& world )
{
    SetAccess( world.GetSignature<TransformComponent, CharacterControllerComponent, DatabaseComponent>(),
        world.GetSignature<PlayerComponent, ActionComponent>() );
}

/// Sticks never rest quite at 0.
static constexpr float cDeadZone = 0.2f;

void PlayerSystem::Update( float )
{
    GetWorld()
        .Visit<const PlayerComponent, const ActionComponent, TransformComponent, CharacterControllerComponent,
            DatabaseComponent>(
            [this]( Entity ent, const PlayerComponent& player, const ActionComponent& actions,
                TransformComponent& place, CharacterControllerComponent& character,
                DatabaseComponent& values )
            {
                const ActionMapper* const input = actions.FindMapper( "walking" );
                if ( !input )
                    return;
                Vector3 way( input->GetValue( "forward" ), 0, input->GetValue( "right" ) );
                if ( way.Length() < cDeadZone )
                    way = {};
                character.velocity = way * ( player.speed / std::max( way.Length(), 1.0f ) );
                values.GetDatabase().Set( "speed", character.velocity.Length() );
                if ( way.Length() > 0 )
                    place.local.SetForward( way );

                // Entities are made when no other system runs.
                if ( input->IsActionActive( "fire" ) && input->HasActionChanged( "fire" ) )
                    GetCommandBuffer().Record(
                        [ent, impact = player.impact]( World& world ) { Shoot( world, ent, impact ); } );
            } );
}

static const bool s_filed = FileComponents<PlayerComponent>() && FilePlainSystems<PlayerSystem>();

} // namespace Yard
