#pragma once

#include <vorl/blueprint/EntityTemplate.h>
#include <vorl/world/World.h>

/// Templates may hold descriptions in place of a component. Mostly the component knows how to turn one into
/// the other:
///
///     struct TeamComponent
///     {
///         void Unpack( const TeamDesc& description );
///         void Pack( TeamDesc& description ) const;
///     };
///
///     static const bool s_filed = FileTypes<TeamDesc>() &&
///                                 FileComponents<DescribedComponentManager<TeamComponent, TeamDesc>>();
///
/// A template may still hold the component itself, which is copied. Where it has both, the descriptions are
/// unpacked into the copy, unless they come from a base of the template that has the component.
namespace Vorl
{

/// For a manager that does it itself, to be called in its OnRegistered:
///
///     void Pack( const World& world, Entity ent, EntityTemplate& target );
///     void Unpack( World& world, Entity ent, const EntityTemplate& source );
///
/// Unpack is called once for an entity whose template has any of the descriptions. The component is there by
/// then, and is announced afterwards; only one that has no default value is left to Unpack to add.
template<class Component, class... Descriptions, class Manager>
void RegisterDescription( World& world, Manager& manager )
{
    FuncPack funcPack;
    funcPack.m_componentId = world.GetComponentId<Component>();
    funcPack.m_isDirect = false;
    funcPack.m_packFunc = [&manager]( Entity ent, const World* from, EntityTemplate* target )
    { manager.Pack( *from, ent, *target ); };
    funcPack.m_unpackFunc = [&manager]( Entity ent, World* into, const EntityTemplate* source )
    { manager.Unpack( *into, ent, *source ); };
    for ( const TypeHash description : { GetTypeHash<Descriptions>()... } )
    {
        funcPack.m_typeHash = description;
        world.GetComponentSerializer().Register( GetTypeHash<Component>(), funcPack );
    }
}

/// The manager of a component that has Unpack and Pack for each of its descriptions.
template<class ItsComponent, class... Descriptions>
class DescribedComponentManager : public ComponentManagerBase
{
public:
    using Component = ItsComponent;

    void OnRegistered( World& world ) override
    {
        RegisterDescription<Component, Descriptions...>( world, *this );
    }

    void Pack( const World& world, Entity ent, EntityTemplate& target ) const
    {
        const Component& component = *world.GetComponent<Component>( ent );
        ( component.Pack( *target.GetOrAddComponent<Descriptions>() ), ... );
    }

    void Unpack( World& world, Entity ent, const EntityTemplate& source ) const
    {
        Component* const component = world.GetComponent<Component>( ent );
        const auto unpack = [component]( const auto* description )
        {
            if ( component && description )
                component->Unpack( *description );
        };
        ( unpack( source.FindComponent<Descriptions>() ), ... );
    }
};

/// The manager of a component that names entities of its own, which a copy must not take over: templates take nothing
/// of it along.
template<class ItsComponent>
class UnpackedComponentManager final : public ComponentManagerBase
{
public:
    using Component = ItsComponent;

    void OnRegistered( World& world ) override { RegisterDescription<Component, Component>( world, *this ); }

    void Pack( const World&, Entity, EntityTemplate& ) const {}

    void Unpack( World&, Entity, const EntityTemplate& ) const {}
};

} // namespace Vorl
