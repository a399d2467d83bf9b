#pragma once

#include <vorl/entity/ComponentAccessChecker.h>
#include <vorl/entity/ComponentSerializer.h>
#include <vorl/entity/Ecs.h>
#include <vorl/event/EventBus.h>
#include <vorl/math/Transform.h>
#include <vorl/world/EntityHierarchyService.h>
#include <vorl/world/System.h>
#include <vorl/world/SystemScheduler.h>

namespace Vorl
{

class WorldListener;

/// A world: entities with their components, the systems that work on them, and the events between them.
///
///     World world;
///     world.RegisterComponent<HealthComponent>();
///     world.AddSystem<RegenerationSystem>();
///     const Entity ent = world.CreateEntity();
///     world.AddComponent( ent, HealthComponent{ 100 } );
///     while ( isRunning )
///         world.Update( deltaTime );
///
/// Between updates a world belongs to the thread that updates it. During one, a system may do what its access
/// allows: components are looked up through the world, which reports what is not allowed. Only CreateEntity
/// and IsAlive are for every thread; what else changes the shape of the world is for systems that run alone,
/// for command buffers and for the handlers of events.
class World
{
public:
    World();
    ~World();

    World( const World& ) = delete;
    World& operator=( const World& ) = delete;

    // The frame

    /// Delivers the events of the last frame and runs every system once.
    void Update( float deltaTime, Executor& executor );

    /// The same on the workers.
    void Update( float deltaTime ) { Update( deltaTime, GetDefaultTaskExecutor() ); }

    // Systems

    /// The system joins the world under the name that others find it by: its own, if none is given.
    System& AddSystem( UniquePtr<System> system, UtfStringView name = {} );

    template<class SystemType, class... Arguments>
    SystemType& AddSystem( Arguments&&... arguments )
    {
        return static_cast<SystemType&>(
            AddSystem( MakeUnique<SystemType>( std::forward<Arguments>( arguments )... ) ) );
    }

    /// The first system of that name, also among those inside others; null when there is none.
    System* FindSystem( UtfStringView name ) const;

    // Entities

    Entity CreateEntity();

    bool IsAlive( Entity ent ) const { return m_store.IsAlive( ent ); }

    /// Removes an entity after all that hang under it.
    void RemoveEntity( Entity ent );

    /// How many of the entities that this class has made are left.
    std::uint32_t GetEntityCount() const { return m_entityCount; }

    ComponentMask GetEntitySignature( Entity ent ) const { return m_store.GetEntitySignature( ent ); }

    /// Appends the entities that have components.
    void CollectLiveEntities( Vector<Entity>& entities ) const { m_store.CollectLiveEntities( entities ); }

    // Components

    /// Serves a component type from now on. Components that come and go are announced by events. A manager
    /// that is a WorldEventNode is connected. Include vorl/reflection/TypeBuilder.h where it is called.
    template<class Component, class Manager = ComponentManagerBase>
    void RegisterComponent( SharedPtr<Manager> manager = MakeShared<Manager>() )
    {
        if constexpr ( std::is_base_of_v<WorldEventNode, Manager> )
            manager->Connect( m_eventBuses );
        m_store.RegisterComponent<Component>( manager );
        AnnounceComponents( *manager );
        manager->OnRegistered( *this );
    }

    template<class Component>
    int GetComponentId() const
    {
        return m_store.GetComponentId<Component>();
    }

    /// The set of component types, for example for System::SetAccess.
    template<class... Components>
    ComponentMask GetSignature() const
    {
        return m_store.BuildComponentSignature<Components...>();
    }

    /// Null when the entity is not alive or lacks the component.
    void* GetComponent( Entity ent, int componentId, ComponentAccess access );

    /// GetComponent<const T> reads, GetComponent<T> writes.
    template<class Component>
    Component* GetComponent( Entity ent )
    {
        CheckAccess<Component>();
        return m_store.GetComponent<Component>( ent );
    }

    /// Several components with one look-up; null for those that the entity lacks.
    template<class... Components>
    std::tuple<Components*...> GetComponents( Entity ent )
    {
        CheckAccess<Components...>();
        return m_store.GetComponents<Components...>( ent );
    }

    /// Calls the function with ( Entity, Components&... ) for every entity that has them.
    template<class... Components, class Function>
    void Visit( Function&& function )
    {
        CheckAccess<Components...>();
        m_store.Visit<Components...>( function );
    }

    /// Reports the components that the calling thread may not use; `const` ones are only read.
    template<class... Components>
    void CheckAccess() const
    {
        if constexpr ( ( std::is_const_v<Components> || ... ) )
            m_accessChecker.CheckReadAccess( GetSignatureIf<true, Components...>() );
        if constexpr ( ( !std::is_const_v<Components> || ... ) )
            m_accessChecker.CheckWriteAccess( GetSignatureIf<false, Components...>() );
    }

    /// A component made from a value that is moved or copied. Null when the entity has it already, and with a
    /// report when it is not alive.
    void* CreateComponent( Entity ent, int componentId, void* value, bool move );

    template<class Component>
    Component* AddComponent( Entity ent, Component component = Component() )
    {
        if ( !IsAlive( ent ) )
            ReportNotAlive( ent );
        else if ( void* place = CreateComponent( ent, GetComponentId<Component>(), &component, true ) )
            return static_cast<Component*>( place );
        return nullptr;
    }

    template<class Component>
    Component* GetOrCreateComponent( Entity ent )
    {
        Component* const component = GetComponent<Component>( ent );
        return component ? component : AddComponent<Component>( ent );
    }

    /// Nothing happens when the entity is not alive or has none of them.
    void RemoveComponents( Entity ent, const ComponentMask& components );

    template<class... Components>
    void RemoveComponents( Entity ent )
    {
        RemoveComponents( ent, GetSignature<Components...>() );
    }

    /// See Ecs. Nothing happens when the entity is not alive.
    void SetSharedComponent( Entity ent, SharedComponentHash hash, const void* value );

    // Entities that hang under others

    /// The attachment is a bone of the parent's skeleton. An invalid parent is reported, and detaches.
    void AttachToParent( Entity child, Entity parent, IdString attachment = {} );

    void Detach( Entity child );

    Entity GetParentEntity( Entity ent ) const { return m_hierarchy.GetParent( ent ); }

    Entity GetRoot( Entity ent ) const { return m_hierarchy.GetRoot( ent ); }

    /// Appends those directly below, or all below: each before what it hangs under.
    void GetChildEntities( Entity ent, Vector<Entity>& children, bool recursive = false ) const
    {
        m_hierarchy.GetChildEntities( ent, children, recursive );
    }

    // Transforms. TransformsSynchronizeSystem computes all world transforms once a frame; these serve single
    // entities in between.

    /// Moves an entity to a place in the world, wherever its parent is.
    void SetWorldTransform( Entity ent, const Math::Transform& world );

    /// Computes the world transforms of an entity and of what it hangs under.
    void UpdateWorldTransform( Entity ent );

    /// The same, and tells the result: the identity for an entity without a transform.
    Math::Transform GetWorldTransform( Entity ent );

    // Saving

    /// The entities with their components, and what the systems keep.
    bool Save( SerializationArchive& archive );

    /// Takes the place of all entities that have components. The world needs the same systems as the saved one.
    /// False when the entities could not be read; then there are none.
    bool Load( SerializationArchive& archive );

    // Others

    void AddListener( WorldListener& listener ) { m_listeners.push_back( &listener ); }

    void RemoveListener( WorldListener& listener );

    void NotifyEntitySpawned( Entity ent );
    void NotifyEntityRemoved( Entity ent );

    EventBusSet& GetEventBus() { return m_eventBuses; }

    /// For what this class does not offer. A copy of it must not outlive the world.
    Ecs& GetStore() { return m_store; }

    const EntityHierarchyService& GetHierarchy() const { return m_hierarchy; }

    ComponentSerializer& GetComponentSerializer() { return m_componentSerializer; }

    ComponentAccessChecker& GetAccessChecker() { return m_accessChecker; }

private:
    struct SystemEntry
    {
        UtfString name;
        UniquePtr<System> system;
    };

    /// The mask of those component types that are const, or of the others.
    template<bool isConst, class... Components>
    ComponentMask GetSignatureIf() const
    {
        ComponentMask signature;
        ( ( std::is_const_v<Components> == isConst &&
              ( signature.Set( GetComponentId<Components>() ), true ) ),
            ... );
        return signature;
    }

    /// Gives the calling thread all components until the next update.
    void BeginOwnerAccess();
    void EndOwnerAccess();
    static void ReportNotAlive( Entity ent );
    void AnnounceComponents( ComponentManagerBase& manager );

    EventBusSet m_eventBuses;
    Ecs m_store;
    ComponentAccessChecker m_accessChecker;
    ComponentSerializer m_componentSerializer;
    EntityHierarchyService m_hierarchy;
    Vector<WorldListener*> m_listeners;
    std::atomic<std::uint32_t> m_entityCount = 0;
    Vector<SystemEntry> m_systems;
    SystemScheduler m_scheduler;
    bool m_isScheduleReady = false;
    bool m_isUpdating = false;
};

} // namespace Vorl
