#pragma once

#include <vorl/base/ComponentMask.h>
#include <vorl/base/Vector.h>
#include <vorl/entity/ComponentIdRegistry.h>
#include <vorl/entity/ComponentManager.h>
#include <vorl/entity/EntityInfo.h>
#include <vorl/entity/EntityManager.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/TypeRegistry.h>

namespace Vorl
{

class SerializationArchive;

/// What a component is asked for. A write is noted on the component's page.
enum ComponentAccess
{
    COMPONENT_READ,
    COMPONENT_WRITE
};

/// A collection of entities with their components, and the component types that it serves. It comes in two
/// forms: Ecs keeps entities of the same make together and serves the worlds, LinearEcs keeps components of
/// the same type together and serves small collections.
///
///     store.RegisterComponent<HealthComponent>();
///     const Entity ent = store.CreateEntity();
///     store.CreateComponent<HealthComponent>( ent )->points = 100;
///
/// Entities are created, and IsAlive and components are read, from any thread. Everything else changes the
/// store's shape and is for one thread, while no other uses the store.
class EcsBase
{
public:
    virtual ~EcsBase();
    EcsBase& operator=( const EcsBase& ) = delete;

    // Component types

    /// The id of a component type in this store and its masks; given on first use.
    template<class Component>
    int GetComponentId() const
    {
        return m_componentIds.GetOrAssignId<Component>();
    }

    int GetOrAssignComponentId( TypeHash typeHash ) const { return m_componentIds.GetOrAssignId( typeHash ); }

    /// TypeHash::None when no type has the id.
    TypeHash GetTypeHashOfComponentId( int componentId ) const
    {
        return m_componentIds.GetTypeHash( componentId );
    }

    /// The mask of component types.
    template<class... Components>
    ComponentMask BuildComponentSignature() const
    {
        ComponentMask signature;
        ( signature.Set( GetComponentId<Components>() ), ... );
        return signature;
    }

    /// Serves a component type from now on. Include vorl/reflection/TypeBuilder.h where it is called. False,
    /// with a report, when another type has its name.
    template<class Component>
    bool RegisterComponent( SharedPtr<ComponentManagerBase> manager = MakeShared<ComponentManagerBase>() )
    {
        const int id = GetComponentId<Component>();
        if ( GetTypeHashOfComponentId( id ) == TypeHash::None )
            return false;
        manager->SetComponentType( *GetTypeRegistry().GetType<Component>(), id );
        RegisterComponentManager( std::move( manager ) );
        return true;
    }

    /// Registers a type known by its hash; one that is not reflected is reported.
    void RegisterComponent( TypeHash typeHash );

    /// Takes in a manager that knows its type. A second one for a type is reported and replaces the first.
    virtual void RegisterComponentManager( SharedPtr<ComponentManagerBase> manager );

    template<class Component>
    bool IsComponentRegistered() const
    {
        return GetComponentManager( GetComponentId<Component>() );
    }

    /// Null for an id without a registered type.
    ComponentManagerBase* GetComponentManager( int componentId ) const
    {
        return std::size_t( componentId ) < m_componentManagers.size()
                   ? m_componentManagers[componentId].get()
                   : nullptr;
    }

    /// For a registered type. The reference stays good; another manager may take the place of this one.
    const SharedPtr<ComponentManagerBase>& GetSharedComponentManager( int componentId ) const
    {
        return m_componentManagers[componentId];
    }

    ComponentManagerBase* FindComponentManager( TypeHash typeHash ) const;

    /// The manager of a type that must be registered: if not, it is reported and throws std::out_of_range.
    template<class Component>
    ComponentManagerBase& RequireComponentManager() const
    {
        return RequireComponentManager( GetComponentId<Component>() );
    }

    /// Who is told after a component was created, and before one is removed.
    template<class Component>
    ComponentCallbackList<void*>& GetCreatedCallbacks() const
    {
        return RequireComponentManager<Component>().m_createdCallbacks;
    }

    template<class Component>
    ComponentCallbackList<void*>& GetRemovedCallbacks() const
    {
        return RequireComponentManager<Component>().m_removedCallbacks;
    }

    /// Calls the function with ( int componentId, ComponentManagerBase& ) in the order of registration.
    template<class Function>
    void VisitComponentManagers( Function&& function ) const
    {
        for ( const int id : m_managerOrderVec )
            function( id, *m_componentManagers[id] );
    }

    // Entities

    /// A new entity without components. From any thread.
    Entity CreateEntity();

    /// Makes a handle of another store live in this one. A live entity with the same index goes, which is
    /// reported.
    Entity CreateEntityWithId( Entity id );

    /// From any thread.
    bool IsAlive( Entity ent ) const { return m_entityInfoVec.Find( ent ); }

    /// Removes an entity with its components, which are announced first; false when it is not alive.
    bool RemoveEntity( Entity ent );

    /// The components of an entity; none for a dead one.
    virtual ComponentMask GetEntitySignature( Entity ent ) const = 0;

    /// Appends the entities that have components, in the order of their indices.
    void CollectLiveEntities( Vector<Entity>& entities ) const;

    /// CollectLiveEntities with those that have no components.
    void CollectAllEntities( Vector<Entity>& entities ) const;

    /// How many entities are alive. From any thread.
    std::uint32_t GetEntityCount() const { return m_entityInfoVec.GetLiveCount(); }

    /// Writes all entities, their components of stored types, and which handles are used up. What goes wrong is
    /// treated as by SerializationArchive::TrySerialize.
    bool Save( SerializationArchive& archive );

    /// Adds the entities of a saved store under their own handles; none when the archive is faulty. In a text, a
    /// component that cannot be read is reported and kept as far as it was read: then all entities are there, and the
    /// answer is false. A store that had no entities goes on to issue the handles that the saved one would have. The
    /// function is called when all entities are whole, and then their components are announced.
    bool Load( SerializationArchive& archive, const std::function<void()>& beforeAnnouncing = {} );

    /// Load for the serializers of stores: a store that lacks something is good enough where the archive accepts parts.
    bool LoadAsValue( SerializationArchive& archive );

    // Components

    /// Null when the entity is not alive or lacks the component.
    virtual void* GetComponent( Entity ent, int componentId, ComponentAccess access ) = 0;

    const void* GetComponent( Entity ent, int componentId ) const
    {
        return const_cast<EcsBase*>( this )->GetComponent( ent, componentId, COMPONENT_READ );
    }

    /// GetComponent<const T> reads, GetComponent<T> writes.
    template<class Component>
    Component* GetComponent( Entity ent )
    {
        return static_cast<Component*>( GetComponent( ent, GetComponentId<Component>(),
            std::is_const_v<Component> ? COMPONENT_READ : COMPONENT_WRITE ) );
    }

    template<class Component>
    const Component* GetComponent( Entity ent ) const
    {
        return static_cast<const Component*>( GetComponent( ent, GetComponentId<Component>() ) );
    }

    /// Adds a component and returns its memory, in which the caller constructs it and then announces it with
    /// NotifyComponentCreated of its manager. Null when the entity has it already, and with a report when it
    /// cannot have it.
    void* CreateComponent( Entity ent, int componentId );

    /// Adds a component with its default value and announces it.
    void* CreateComponentNotified( Entity ent, int componentId );

    /// Adds a component made from a value, which is moved or copied, and announces it.
    void* CreateComponentFrom( Entity ent, int componentId, void* value, bool move );

    template<class Component>
    Component* CreateComponent( Entity ent )
    {
        return static_cast<Component*>( CreateComponentNotified( ent, GetComponentId<Component>() ) );
    }

    // Versions

    /// What writes are stamped with, so that readers can tell what has changed since.
    std::uint32_t GetVersion() const { return m_version.load( std::memory_order_relaxed ); }

    /// Returns the one before.
    std::uint32_t SetVersion( std::uint32_t version ) { return m_version.exchange( version ); }

protected:
    EcsBase();
    /// Takes over the component types, without entities: the copy constructors of the stores call CopyEntities.
    EcsBase( const EcsBase& other );

    /// Takes over what saving and loading would: all entities are complete before the first is announced.
    void CopyEntities( const EcsBase& other );

    /// Gives a live entity further components, whose values the caller constructs. False, with a report, when
    /// it cannot have them, which changes nothing.
    virtual bool AddComponents( Entity ent, const ComponentMask& components ) = 0;

    /// Adds one component of a registered type. Returns its memory; null also when the entity has it already.
    virtual void* AddComponent( Entity ent, EntityInfo& info, int componentId );

    /// Tells those who listen that a component was created. They may change the entity: returns where the
    /// component is then, or null when it is gone.
    void* AnnounceComponent( Entity ent, const ComponentManagerBase& manager, void* component );
    /// Announces a component that may be gone already.
    void AnnounceComponent( Entity ent, int componentId );

    /// Announces and destroys components of an entity; false when it has none of them.
    virtual bool RemoveComponents( Entity ent, const ComponentMask& components ) = 0;

    /// Removes all that a live entity has, and what it shares.
    virtual void RemoveAllComponents( Entity ent ) = 0;

    /// What differs between the stores in a saved one.
    struct SavedForm
    {
        const char* componentTypes; ///< the name of their list
        const char* componentType;  ///< the name of the type before its components
        bool reportSizes;           ///< whether the log gets to know what the components take
        bool isValue = false;       ///< whether loading takes the place of what is there, as for a value
    };

    virtual SavedForm GetSavedForm() const = 0;

    ComponentManagerBase& RequireComponentManager( int componentId ) const;

    /// Lets the log know of a component type that is not served, and of the way out.
    void LogUnfiled( int componentId ) const;

    /// Lets the log know of a handle that was never issued here, or whose index has another entity by now.
    void LogStaleHandle( Entity ent ) const;

    EntityInfoTable m_entityInfoVec;

private:
    void SaveEntities( SerializationArchive& archive );
    bool LoadEntities( SerializationArchive& archive, const std::function<void()>& beforeAnnouncing );
    /// Makes the handles live that are in another store, and avoids its dead ones.
    void TakeHandles( const EntityManager& handles );

    std::array<SharedPtr<ComponentManagerBase>, ComponentMask::cSize> m_componentManagers; // by component id
    Vector<int> m_managerOrderVec; // component ids as they were registered
    mutable ComponentIdRegistry m_componentIds;
    EntityManager m_entityManager;
    mutable std::mutex m_mutex; // guards m_entityManager and the growth of m_entityInfoVec
    std::atomic<std::uint32_t> m_version = 1;
};

} // namespace Vorl
