#pragma once

#include <vorl/entity/EcsBase.h>
#include <vorl/reflection/TypeBuilder.h>

/// A module names its components once, and every world that is made from then on serves them:
///
///     static const bool s_filed = FileComponents<HealthComponent, ArmorComponent, MeshComponentManager>();
///
/// That files their types as well, so they do not stand in FileTypes. An empty tag needs no description.
///
/// A manager stands in the list in place of its component, which it names: `using Component = MeshComponent;`.
/// Each world makes one of its own, connects it if it is a WorldEventNode, and calls its OnRegistered when all
/// filed components are served. Components of one list are announced in its order.
namespace Vorl
{

/// Lets a store serve one component type, and returns the manager; null when the store refuses the type.
using ComponentRegistration = ComponentManagerBase* (*)( EcsBase& store );

/// What has been filed, in that order.
Vector<ComponentRegistration>& GetFiledComponents();

namespace Detail
{

template<class Component, class Manager>
void FileComponent( std::source_location place )
{
    if constexpr ( std::is_empty_v<Component> &&
                   !requires( TypeBuilder<Component> & type ) { Component::Describe( type ); } )
        GetTypeRegistrar().File(
            cFactsOf<Component>, []( Type& ) {}, place );
    else
        FileTypes<Component>( place );

    GetFiledComponents().push_back(
        []( EcsBase& store ) -> ComponentManagerBase*
        {
            const SharedPtr<Manager> manager = MakeShared<Manager>();
            return store.RegisterComponent<Component>( manager ) ? manager.get() : nullptr;
        } );
}

template<class Entry>
void FileComponentOrManager( std::source_location place )
{
    if constexpr ( std::is_base_of_v<ComponentManagerBase, Entry> )
        FileComponent<typename Entry::Component, Entry>( place );
    else
        FileComponent<Entry, ComponentManagerBase>( place );
}

} // namespace Detail

template<class... ComponentsOrManagers>
bool FileComponents( std::source_location place = std::source_location::current() )
{
    ( Detail::FileComponentOrManager<ComponentsOrManagers>( place ), ... );
    return true;
}

} // namespace Vorl
