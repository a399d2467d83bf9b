#pragma once

#include <vorl/reflection/TypeInstanceHolder.h>
#include <vorl/world/World.h>
#include <vorl/world/WorldListener.h>

/// Observers note the components of one type that come or go, so that a system deals with them in its update:
///
///     void Init( World& world ) override { m_removed.Init<EffectReferenceComponent>( world ); }
///
///     void Update( float ) override
///     {
///         m_removed.Flush<EffectReferenceComponent>( [&]( Entity ent, const auto* last ) { ... } );
///     }
///
/// An observer goes before its world, as the members of a system do. A copy of it has what it has noted, but
/// hears nothing. What it has noted is forgotten when the world is loaded.
namespace Vorl
{

namespace Detail
{

/// An observer's entry among the callbacks of a component manager, and among the listeners of the world.
class ObserverLink final : private WorldListener
{
public:
    using Callbacks = ComponentCallbackList<void*>;

    ObserverLink() = default;

    ObserverLink( const ObserverLink& ) {}

    ObserverLink& operator=( const ObserverLink& ) { return *this; }

    ~ObserverLink();

    /// A second time it ends the program; a component type that the world does not serve is reported.
    void Connect( const char* observerName, World& world, int componentId,
        Callbacks ComponentManagerBase::*list, Callbacks::Callback callback, std::function<void()> forget );

    /// Ends the program unless Connect has been called.
    void RequireConnected( const char* observerName ) const;

    bool HasComponent( Entity ent ) const { return m_world->GetEntitySignature( ent ).Test( m_componentId ); }

private:
    void OnEntitySpawned( World&, Entity ) override {}

    void OnEntityRemoved( World&, Entity ) override {}

    void OnWorldCleared( World& ) override { m_forget(); }

    std::function<void()> m_forget;
    World* m_world = nullptr;
    int m_componentId = -1;
    Callbacks* m_callbacks = nullptr;
    std::uint32_t m_callbackId = 0;
};

} // namespace Detail

/// Notes the entities that get a component, also by being loaded.
class ComponentCreateObserver
{
public:
    void Init( World& world, int componentId );

    template<class Component>
    void Init( World& world )
    {
        Init( world, world.GetComponentId<Component>() );
    }

    /// Calls the function with those that still have it, also with those that come meanwhile, and forgets
    /// them. The first one comes first, then the others from the last one back.
    void Flush( const std::function<void( Entity )>& function );

private:
    Vector<Entity> m_entities;
    Detail::ObserverLink m_link;
};

/// Notes the entities that lose a component or go with it, and keeps a copy of each component. The entities
/// can be stored, the copies cannot: whoever needs these flushes before saving.
class ComponentRemoveObserver
{
public:
    void Init( World& world, int componentId );

    template<class Component>
    void Init( World& world )
    {
        Init( world, world.GetComponentId<Component>() );
    }

    /// Calls the function with ( Entity, const Component* ) for each in the order in which they went, also for
    /// those that go meanwhile, and forgets them. Null stands for a component that cannot be copied, or that
    /// went before the observer was saved.
    template<class Component, class Function>
    void Flush( Function&& function )
    {
        FlushCopies( GetTypeHash<Component>(), [&]( Entity ent, const void* component )
            { function( ent, static_cast<const Component*>( component ) ); } );
    }

    static void Describe( TypeBuilder<ComponentRemoveObserver>& type );

private:
    void FlushCopies( TypeHash type, const std::function<void( Entity, const void* )>& function );
    static bool Serialize( SerializationArchive& archive, ComponentRemoveObserver& observer );

    int m_componentId = -1;
    Vector<Entity> m_entities;
    Vector<Optional<TypeInstanceHolder>> m_copies; ///< one for each entity
    Detail::ObserverLink m_link;
};

/// Both for one component type.
struct ComponentObserver
{
    ComponentCreateObserver created;
    ComponentRemoveObserver removed;

    template<class Component>
    void Init( World& world )
    {
        created.Init<Component>( world );
        removed.Init<Component>( world );
    }

    static void Describe( TypeBuilder<ComponentObserver>& type );
};

} // namespace Vorl
