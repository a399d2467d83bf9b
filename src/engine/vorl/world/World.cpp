#include <vorl/world/World.h>

#include <vorl/event/EntityEventQueueRegistry.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/world/ComponentEvents.h>
#include <vorl/world/EventDispatchSystem.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/WorldListener.h>

namespace Vorl
{

namespace
{

/// Has the components between updates.
class WorldOwner final : public ComponentUser
{
public:
    const char* GetName() const override { return "World"; }

    ComponentMask GetReadMask() const override { return {}; }

    ComponentMask GetReadWriteMask() const override { return ~ComponentMask(); }
} s_owner;

/// The store with the components that every world has.
template<class... Components>
Ecs& RegisterComponents( Ecs& store )
{
    ( store.RegisterComponent<Components>(), ... );
    return store;
}

} // namespace

World::World()
    : m_accessChecker( m_store )
    , m_hierarchy( RegisterComponents<TransformComponent, ParentComponent, SkeletonComponent>( m_store ) )
{
    BeginOwnerAccess();
    m_componentSerializer.RegisterDirect(
        *m_store.GetComponentManager( m_store.GetComponentId<TransformComponent>() ) );
    GetEntityEventQueueRegistry().CreateQueues( m_eventBuses );
    ServeFiledComponents();
    AddSystem<EventDispatchSystem>();
}

World::~World()
{
    EndOwnerAccess();
    for ( const SystemEntry& entry : m_systems )
        entry.system->Shutdown();
    while ( !m_systems.empty() )
        m_systems.pop_back();
    BeginOwnerAccess(); // the thread may have other worlds
}

void World::BeginOwnerAccess()
{
    m_accessChecker.LockGlobalReadWriteMask( ~ComponentMask(), s_owner );
    m_accessChecker.SetThreadLocalAccess( ~ComponentMask() ); // the quick way for the likeliest thread
    m_accessChecker.SetOpen( true );
}

void World::EndOwnerAccess()
{
    m_accessChecker.SetOpen( false );
    m_accessChecker.UnlockGlobalReadWriteMask( ~ComponentMask() );
}

void World::Update( float deltaTime, Executor& executor )
{
    VORL_ASSERT( !m_isUpdating );
    if ( std::exchange( m_isUpdating, true ) )
        return;
    const ProfilerScope zone( "World" );
    EndOwnerAccess();
    if ( !m_isScheduleReady.exchange( true ) )
    {
        m_scheduler.Clear();
        for ( const SystemEntry& entry : m_systems )
            entry.system->CollectDependencies( m_scheduler, {} );
    }
    m_store.SetVersion( m_store.GetVersion() + 1 );
    m_scheduler.Run( deltaTime, executor );
    BeginOwnerAccess();
    m_isUpdating = false;
}

void World::RemoveEntity( Entity ent )
{
    if ( !IsAlive( ent ) )
        return;
    m_accessChecker.CheckWriteAccess( ~ComponentMask() );
    Vector<Entity> entities;
    GetChildEntities( ent, entities, true );
    entities.push_back( ent );
    for ( const Entity next : entities )
        if ( m_store.RemoveEntity( next ) )
            NotifyEntityRemoved( next );
}

void* World::GetComponent( Entity ent, int componentId, ComponentAccess access )
{
    m_accessChecker.CheckAccess( componentId, access == COMPONENT_WRITE );
    return m_store.GetComponent( ent, componentId, access );
}

void World::ReportNotAlive( Entity ent )
{
    Assert( Message( "ERROR: trying to create component on entity=", ent.GetId(), " that is not alive!" ) );
}

void* World::CreateComponent( Entity ent, int componentId, void* value, bool move )
{
    if ( !IsAlive( ent ) )
    {
        Assert( Message( "Trying to create component on entity that is not alive! Entity : ", ent.GetId() ) );
        return nullptr;
    }
    m_accessChecker.CheckWriteAccess( ~ComponentMask() );
    return m_store.CreateComponentFrom( ent, componentId, value, move );
}

void World::RemoveComponents( Entity ent, const ComponentMask& components )
{
    m_accessChecker.CheckWriteAccess( ~ComponentMask() );
    m_store.RemoveComponents( ent, components );
}

void World::SetSharedComponent( Entity ent, SharedComponentHash hash, const void* value )
{
    m_accessChecker.CheckWriteAccess( ~ComponentMask() );
    if ( IsAlive( ent ) )
        m_store.SetSharedComponent( ent, hash, value );
}

void World::AttachToParent( Entity child, Entity parent, IdString attachment )
{
    if ( !parent.IsValid() )
        Assert( Message( "Attaching to invalid parent! Entity: ", child.GetId() ) );
    m_hierarchy.Attach( child, parent, attachment );
    const auto* const bones =
        attachment.IsEmpty() ? nullptr : m_store.GetComponent<const SkeletonComponent>( parent );
    if ( bones && bones->GetSkeletonHolder() && bones->FindBoneIndex( attachment.GetHash() ) < 0 )
        bones->GetSkeletonHolder()->TellOfMissingBone( attachment.GetString() );
}

void World::Detach( Entity child )
{
    m_hierarchy.Attach( child, Entity(), {} );
}

void World::NotifyEntitySpawned( Entity ent )
{
    m_listeners.Call( &WorldListener::OnEntitySpawned, *this, ent );
}

void World::NotifyEntityRemoved( Entity ent )
{
    m_listeners.Call( &WorldListener::OnEntityRemoved, *this, ent );
}

void World::AnnounceComponents( ComponentManagerBase& manager )
{
    const auto announce = [this, id = manager.m_componentId]<class Event>(
                              Event event, const void* component )
    {
        const Ecs& store = m_store;
        if ( !store.IsAlive( event.entity ) || store.GetComponent( event.entity, id ) != component )
            return; // it belongs to a copy of the store, which shares the manager
        event.componentId = id;
        m_eventBuses.m_componentBus.Send( event, id );
        m_eventBuses.m_systemBus.Send( event );
    };
    manager.m_createdCallbacks.Add(
        [=]( Entity ent, void* component ) { announce( ComponentCreatedEvent{ { ent } }, component ); } );
    manager.m_removedCallbacks.Add(
        [=]( Entity ent, void* component ) { announce( ComponentRemovedEvent{ { ent } }, component ); } );
    m_componentSerializer.RegisterDirect( manager );
}

} // namespace Vorl
