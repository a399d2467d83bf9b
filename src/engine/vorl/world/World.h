#pragma once

#include <vorl/base/ListenerList.h>
#include <vorl/entity/ComponentAccessChecker.h>
#include <vorl/entity/ComponentSerializer.h>
#include <vorl/entity/Ecs.h>
#include <vorl/event/EventBus.h>
#include <vorl/math/Transform.h>
#include <vorl/world/EntityHierarchyService.h>
#include <vorl/world/ParallelVisit.h>
#include <vorl/world/System.h>
#include <vorl/world/SystemScheduler.h>

namespace Vorl
{

class WorldListener;

/// A world: entities with their components, the systems that work on them, and the events between them.
///
///     World world; // serves the components that FileComponents has named
///     world.AddSystem<RegenerationSystem>();
///     const Entity ent = world.CreateEntity();
///     world.AddComponent( ent, HealthComponent{ 100 } );
///     while ( isRunning )
///         world.Update( deltaTime );
///
/// Between updates a world is for one thread at a time, whichever that is: a loader may fill it and hand it
/// over. During an update, a system may do what its access allows: components are looked up through the
/// world, which reports what is not allowed. Only CreateEntity and IsAlive are for every thread; what else
/// changes the shape of the world is for systems that run alone, for command buffers and for the handlers of
/// events.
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

    /// Update on the workers.
    void Update( float deltaTime ) { Update( deltaTime, GetDefaultTaskExecutor() ); }

    bool IsUpdating() const { return m_isUpdating; }

    // Systems

    /// The system joins the world at its SystemPlace, behind those that have the same, and under the name that others
    /// find it by: its own, if none is given.
    System& AddSystem( UniquePtr<System> system, UtfStringView name = {} );

    template<class SystemType, class... Arguments>
    SystemType& AddSystem( Arguments&&... arguments )
    {
        return static_cast<SystemType&>(
            AddSystem( MakeUnique<SystemType>( std::forward<Arguments>( arguments )... ) ) );
    }

    /// The first system of that name, also among those inside others; null when there is none.
    System* FindSystem( UtfStringView name ) const;

    /// The first system of a class, or null.
    template<std::derived_from<System> SystemType>
    SystemType* FindSystem() const
    {
        return static_cast<SystemType*>( FindSystemIf(
            []( const System& system ) { return dynamic_cast<const SystemType*>( &system ) != nullptr; } ) );
    }

    /// Has the order of the systems worked out anew before the next frame. Systems call it when they change.
    void InvalidateSchedule() { m_isScheduleReady = false; }

    // Entities

    Entity CreateEntity() { return m_store.CreateEntity(); }

    bool IsAlive( Entity ent ) const { return m_store.IsAlive( ent ); }

    /// Removes an entity after all that hang under it.
    void RemoveEntity( Entity ent );

    /// How many entities are alive, with or without components.
    std::uint32_t GetEntityCount() const { return m_store.GetEntityCount(); }

    ComponentMask GetEntitySignature( Entity ent ) const { return m_store.GetEntitySignature( ent ); }

    /// Appends the entities that have components.
    void CollectLiveEntities( Vector<Entity>& entities ) const { m_store.CollectLiveEntities( entities ); }

    // Components

    /// What FileComponents does for all worlds, for this one alone; include vorl/reflection/TypeBuilder.h.
    /// Components that come and go are announced by events. A manager that is a WorldEventNode is connected.
    template<class Component, class Manager = ComponentManagerBase>
    void RegisterComponent( SharedPtr<Manager> manager = MakeShared<Manager>() )
    {
        if constexpr ( std::is_base_of_v<WorldEventNode, Manager> )
            manager->Connect( m_eventBuses );
        if ( !m_store.RegisterComponent<Component>( manager ) )
            return;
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

    /// Calls the function with ( Entity, Components&... ) for every entity that has them. What changes which
    /// entities there are, and what they have, belongs in a command buffer.
    template<class... Components, class Function>
    void Visit( Function&& function )
    {
        CheckAccess<Components...>();
        m_store.Visit<Components...>( function );
    }

    /// Visit on the workers, which have the caller's rights meanwhile; it returns when all are done. The
    /// function changes only what it is given, and records all else in a command buffer. `grain` is how many
    /// entities are worth a task.
    template<class... Components, class Function>
    void VisitParallel( const Function& function, int grain = 256 )
    {
        CheckAccess<Components...>();
        VisitSlicesParallel( m_store, GetSignature<Components...>(), grain,
            [&]( const GroupSlice& slice ) { slice.ForEach<Components...>( function ); } );
    }

    /// Through a const world all components are only read.
    template<class Component>
    const Component* GetComponent( Entity ent ) const
    {
        return const_cast<World*>( this )->GetComponent<const Component>( ent );
    }

    template<class... Components>
    std::tuple<const Components*...> GetComponents( Entity ent ) const
    {
        return const_cast<World*>( this )->GetComponents<const Components...>( ent );
    }

    template<class... Components, class Function>
    void Visit( Function&& function ) const
    {
        const_cast<World*>( this )->Visit<const Components...>( function );
    }

    /// Reports the components that the calling thread may not use; `const` ones are only read.
    template<class... Components>
    void CheckAccess() const
    {
        ( m_accessChecker.CheckAccess( GetComponentId<Components>(), !std::is_const_v<Components> ), ... );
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

    // Singletons: components of which a world has at most one, on any entity

    /// The invalid entity when none has it. More than one is reported, and so is a type that is not served.
    Entity FindSingletonEntity( int componentId ) const;

    template<class Component>
    Entity FindSingletonEntity() const
    {
        return FindSingletonEntity( GetComponentId<Component>() );
    }

    /// Null when there is none.
    template<class Component>
    Component* GetSingletonComponent()
    {
        return GetComponent<Component>( FindSingletonEntity<Component>() );
    }

    template<class Component>
    const Component* GetSingletonComponent() const
    {
        return GetComponent<Component>( FindSingletonEntity<Component>() );
    }

    /// Makes an entity for it if need be, which changes the shape of the world.
    template<class Component>
    Component* GetOrCreateSingletonComponent()
    {
        Component* const component = GetSingletonComponent<Component>();
        return component ? component : AddComponent<Component>( CreateEntity() );
    }

    // Events. They arrive with the next update, or with the first one that finds the delay used up. Systems that
    // run beside others call the same on their command buffer.

    /// On the system bus.
    template<class Event>
    void SendEvent( const Event& event, float delay = 0 )
    {
        SendOn( m_eventBuses.m_systemBus, {}, event, delay );
    }

    /// On the entity bus.
    template<class Event>
    void SendEventTo( Entity ent, const Event& event, float delay = 0 )
    {
        SendOn( m_eventBuses.m_entityBus, ent, event, delay );
    }

    /// News of an entity: on the system bus, and to the event's `entity`. Each listener subscribes to one.
    template<class Event>
    void SendEventToBoth( const Event& event, float delay = 0 )
    {
        SendEvent( event, delay );
        SendEventTo( event.entity, event, delay );
    }

    // Entities that hang under others

    /// The attachment is a bone of the parent's skeleton. An invalid parent is reported, and detaches.
    void AttachToParent( Entity child, Entity parent, IdString attachment = {} );

    void Detach( Entity child ); ///< keeps the local transform: call SetWorldTransform to leave it in place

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

    /// Computes the world transform of an entity: the identity for one without a transform.
    Math::Transform GetWorldTransform( Entity ent );

    // Saving: between updates, or from what may change the shape of the world.

    /// The entities with their components, what the systems keep, and the events that wait. What the systems
    /// have recorded is done first.
    bool Save( SerializationArchive& archive );

    /// Takes the place of all entities and events. Components are announced when all entities are whole and
    /// have their world transforms; then the systems get what was saved under their names, and the saved
    /// events are sent. State and events for which this world has no place are reported and left out.
    ///
    /// False when something could not be read, which is reported. A game can go on with the rest when there are
    /// entities: from a text, a component or state comes as far as it can be read, and from bytes, which are checked
    /// first, there are all entities or none.
    ///
    /// What a save lacks of a system's state stays as this game has it, unless the system resets itself when
    /// WorldListener::OnWorldCleared tells of the load. In a command buffer it is recorded last.
    bool Load( SerializationArchive& archive );

    // Others

    void AddListener( WorldListener& listener ) { m_listeners.Add( listener ); }

    void RemoveListener( WorldListener& listener ) { m_listeners.Remove( listener ); }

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
        SystemPlace place;
    };

    System* FindSystemIf( bool ( *isWanted )( const System& system ) ) const;
    /// Every system, each before those inside it, with the names that lead to it: "graphics/WaitSystem".
    Vector<std::pair<UtfString, System*>> GetSystemsByPath() const;
    void FlushCommandBuffers();
    /// Removes all entities and drops all events.
    void Clear();
    /// False when there are none. `areWhole` tells whether all of their components could be read.
    bool LoadEntities( SerializationArchive& archive, bool& areWhole );
    void UpdateWorldTransforms();

    /// Opens all components until the next update.
    void BeginOwnerAccess();
    void EndOwnerAccess();
    static void ReportNotAlive( Entity ent );
    void AnnounceComponents( ComponentManagerBase& manager );
    void ServeFiledComponents();

    template<class Bus, class Event>
    static void SendOn( Bus& bus, const typename Bus::Address& address, const Event& event, float delay )
    {
        if ( delay > 0 )
            bus.SendDelayed( event, delay, address );
        else
            bus.Send( event, address );
    }

    EventBusSet m_eventBuses;
    Ecs m_store;
    ComponentAccessChecker m_accessChecker;
    ComponentSerializer m_componentSerializer;
    EntityHierarchyService m_hierarchy;
    ListenerList<WorldListener> m_listeners;
    Vector<SystemEntry> m_systems; ///< by their places
    const System* m_lastAdded = nullptr;
    SystemScheduler m_scheduler;
    std::atomic<bool> m_isScheduleReady = false;
    bool m_isUpdating = false;
};

} // namespace Vorl
