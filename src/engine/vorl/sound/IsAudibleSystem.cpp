#include <vorl/sound/IsAudibleSystem.h>

#include <vorl/sound/SoundComponents.h>
#include <vorl/sound/SoundVariables.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

static const bool s_filed = FilePlainSystems<IsAudibleSystem>();

void IsAudibleSystem::Init( World& world )
{
    SetAccess( world.GetSignature<IsAudibleComponent>(),
        world.GetSignature<SoundComponent, EarsComponent, TransformComponent>() );
}

void IsAudibleSystem::Update( float )
{
    const World& world = GetWorld();
    SmallVector<Math::Vector3, 2> listeners;
    world.Visit<EarsComponent, TransformComponent>(
        [&]( Entity, const EarsComponent& ears, const TransformComponent& place )
        {
            if ( ears.active )
                listeners.push_back( place.world.position );
        } );

    const int tag = world.GetComponentId<IsAudibleComponent>();
    const float reach = g_soundMaxDistance.Get();
    world.Visit<SoundComponent, TransformComponent>(
        [&]( Entity ent, const SoundComponent&, const TransformComponent& place )
        {
            const bool isAudible = std::ranges::any_of( listeners, [&]( const Math::Vector3& listener )
                { return ( place.world.position - listener ).Length() <= reach; } );
            const bool isMarked = world.GetEntitySignature( ent ).Test( tag );
            if ( isAudible && !isMarked )
                GetCommandBuffer().AddComponent( ent, IsAudibleComponent() );
            else if ( isMarked && !isAudible )
                GetCommandBuffer().RemoveComponent( ent, tag );
        } );

    const int sound = world.GetComponentId<SoundComponent>();
    world.Visit<IsAudibleComponent>(
        [&]( Entity ent, const IsAudibleComponent& )
        {
            if ( !world.GetEntitySignature( ent ).Test( sound ) )
                GetCommandBuffer().RemoveComponent( ent, tag );
        } );
}

} // namespace Vorl
