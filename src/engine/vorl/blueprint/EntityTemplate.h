#pragma once

#include <vorl/base/Map.h>
#include <vorl/base/Vector.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/TypeInstanceHolder.h>
#include <vorl/reflection/TypeRegistry.h>

namespace Vorl
{

class EntityBlueprint;

/// Component values of any types, at most one of each. A copy has values of its own.
class CompContainer
{
public:
    /// A new default value. Null when there is one of the type already, and with a report for a type that no
    /// component can have.
    void* AddComponent( TypeHash typeHash );

    /// Null when there is none.
    void* FindComponent( TypeHash typeHash ) const;

    const FlatMap<TypeHash, TypeInstanceHolder>& GetComponents() const { return m_components; }

    static void Describe( TypeBuilder<CompContainer>& type );

private:
    FlatMap<TypeHash, TypeInstanceHolder> m_components;
};

/// What an entity is made of, to be spawned any number of times (see Spawning.h):
///
///     EntityTemplate lamp;
///     lamp.AddComponent<LightComponent>()->range = 10;
///
/// It also has what its base blueprints have, unless it says otherwise. Some component types are stored as a
/// description in place of the component itself, for example a MeshDesc for a MeshComponent.
class EntityTemplate
{
public:
    /// See CompContainer. The component is not removed from the bases any more. For the typed form include
    /// vorl/reflection/TypeBuilder.h.
    void* AddComponent( TypeHash typeHash );

    template<class Component>
    Component* AddComponent()
    {
        return static_cast<Component*>( AddComponent( GetTypeRegistry().GetType<Component>()->GetHash() ) );
    }

    /// The template's own, whatever its bases have.
    template<class Component>
    Component* GetOrAddComponent()
    {
        void* const present = m_components.FindComponent( GetTypeHash<Component>() );
        return present ? static_cast<Component*>( present ) : AddComponent<Component>();
    }

    /// Null when there is none. With `withBases` the first base that has it gives it.
    const void* FindComponent( TypeHash typeHash, bool withBases ) const;

    template<class Component>
    const Component* FindComponent( bool withBases = true ) const
    {
        return static_cast<const Component*>( FindComponent( GetTypeHash<Component>(), withBases ) );
    }

    /// Adds the types of the components, and leaves all types in order and once each.
    void GetComponentTypes( Vector<TypeHash>& types, bool withBases ) const;

    /// The templates of the entities that will hang under this one.
    Vector<SharedPtr<EntityTemplate>> GetChildren( bool withBases ) const;

    static void Describe( TypeBuilder<EntityTemplate>& type );

    CompContainer m_components;
    Vector<SharedPtr<EntityTemplate>> m_children;
    /// Those that come first win. They must not lead back here. A file can name one.
    Vector<SharedPtr<EntityBlueprint>> m_baseBlueprints;
    FlatSet<TypeHash> m_removedComponents; ///< what is not taken from the bases
};

} // namespace Vorl
