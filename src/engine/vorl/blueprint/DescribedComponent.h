#pragma once

#include <vorl/blueprint/EntityTemplate.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// Lets templates store a description in place of a component. The component's manager calls it when it joins
/// a world, and turns one into the other:
///
///     class MeshComponentManager final : public ComponentManagerBase
///     {
///         void OnRegistered( World& world ) override
///         {
///             RegisterDescription<MeshComponent, MeshDesc>( world, *this );
///         }
///
///         void Pack( const World& world, Entity ent, EntityTemplate& target );
///         void Unpack( World& world, Entity ent, const EntityTemplate& source );
///     };
///
/// Unpack is called for entities whose template has the description, and adds or changes the component.
template<class Component, class Description, class Manager>
void RegisterDescription( World& world, Manager& manager )
{
    FuncPack funcPack;
    funcPack.m_componentId = world.GetComponentId<Component>();
    funcPack.m_typeHash = GetTypeHash<Description>();
    funcPack.m_isDirect = false;
    funcPack.m_packFunc = [&manager]( Entity ent, const World* from, EntityTemplate* target )
    { manager.Pack( *from, ent, *target ); };
    funcPack.m_unpackFunc = [&manager]( Entity ent, World* into, const EntityTemplate* source )
    { manager.Unpack( *into, ent, *source ); };
    world.GetComponentSerializer().Register( GetTypeHash<Component>(), funcPack );
}

} // namespace Vorl
