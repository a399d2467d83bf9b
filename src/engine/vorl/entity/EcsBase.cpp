#include <vorl/entity/EcsBase.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// Lives while an entity goes. Those who hear of that may remove others, whose going may lead back to it.
class Removal
{
public:
    Removal( const EcsBase& store, Entity ent )
        : m_store( store )
        , m_ent( ent )
        , m_outer( std::exchange( s_innermost, this ) )
    {
    }

    ~Removal() { s_innermost = m_outer; }

    bool IsRepeated() const
    {
        for ( const Removal* other = m_outer; other; other = other->m_outer )
            if ( other->m_ent == m_ent && &other->m_store == &m_store )
                return true;
        return false;
    }

private:
    static inline constinit thread_local const Removal* s_innermost = nullptr;

    const EcsBase& m_store;
    const Entity m_ent;
    const Removal* const m_outer;
};

/// Makes the value of a component that an entity has just got. When that fails, the entity loses it again, of which
/// nobody is told, and without destroying what was never made.
template<class Make, class Remove>
void MakeValue( SharedPtr<ComponentManagerBase>& manager, Make&& make, Remove&& remove )
{
    try
    {
        make();
    }
    catch ( ... )
    {
        auto other = MakeShared<ComponentManagerBase>();
        other->SetComponentType( manager->GetComponentType(), manager->m_componentId );
        other->m_destructor = []( void* ) {};
        other->m_isPlain = true;
        std::swap( manager, other );
        remove();
        std::swap( manager, other );
        throw;
    }
}

} // namespace

EcsBase::EcsBase() = default;

EcsBase::EcsBase( const EcsBase& other )
    : m_componentManagers( other.m_componentManagers )
    , m_managerOrderVec( other.m_managerOrderVec )
    , m_componentIds( other.m_componentIds )
    , m_version( other.GetVersion() )
{
}

EcsBase::~EcsBase() = default;

void EcsBase::CopyEntities( const EcsBase& other )
{
    ComponentMask copied;
    ComponentMask uncopyable;
    VisitComponentManagers(
        [&]( int id, const ComponentManagerBase& manager )
        {
            if ( manager.IsStored() )
                ( manager.GetComponentType().GetOperations().copyable ? copied : uncopyable ).Set( id );
        } );

    TakeHandles( other.m_entityManager );
    Vector<Entity> entities;
    other.CollectLiveEntities( entities );
    ComponentMask lost;
    for ( const Entity ent : entities )
    {
        lost |= other.GetEntitySignature( ent ) & uncopyable;
        const ComponentMask signature = other.GetEntitySignature( ent ) & copied;
        if ( AddComponents( ent, signature ) )
            ForEachSetBit( signature,
                [&]( int id )
                {
                    GetComponentManager( id )->m_copyConstructor(
                        GetComponent( ent, id, COMPONENT_WRITE ), other.GetComponent( ent, id ) );
                } );
    }
    ForEachSetBit( lost,
        [&]( int id )
        {
            Assert( Message( "ERROR: component ", GetComponentManager( id )->GetComponentType().GetName(),
                " cannot be copied: the copy of the store lacks it" ) );
        } );
    VisitComponentManagers(
        [&]( int id, ComponentManagerBase& )
        {
            for ( const Entity ent : entities )
                if ( copied.Test( id ) && other.GetComponent( ent, id ) )
                    AnnounceComponent( ent, id );
        } );
}

void EcsBase::TakeHandles( const EntityManager& handles )
{
    const Vector<Entity> entities = handles.GetLiveHandles();
    if ( GetEntityCount() == 0 )
    {
        // The handles of this run that are dead may still be kept somewhere.
        const EntityManager former = std::exchange( m_entityManager, handles );
        m_entityManager.AvoidDeadHandles( former );
        for ( const Entity ent : entities )
            m_entityInfoVec.Add( ent );
        return;
    }
    m_entityManager.AvoidDeadHandles( handles );
    m_entityManager.PrepareToCreate( entities );
    for ( const Entity ent : entities )
        CreateEntityWithId( ent );
}

void EcsBase::RegisterComponent( TypeHash typeHash )
{
    const Type* const type = GetTypeRegistry().FindType( typeHash );
    // Loading makes the components of stored types without arguments.
    if ( !type || !type->GetOperations().movable ||
         !( type->GetOperations().constructible || type->GetFlags() & TF_NO_LAYOUT_CHECK ) )
    {
        if ( type )
            LogWithLocation( Message( "A `", type->GetName(), "` cannot be a component" ) );
        else
            LogWithLocation( Message( "No type has the hash ", std::uint32_t( typeHash ) ) );
        return Assert( "ERROR: invalid component type!" );
    }
    const int id = GetOrAssignComponentId( typeHash );
    if ( id >= int( ComponentMask::cSize ) )
        return Assert( "ERROR: too many component types!" );
    auto manager = MakeShared<ComponentManagerBase>();
    manager->SetComponentType( *type, id );
    RegisterComponentManager( std::move( manager ) );
}

void EcsBase::RegisterComponentManager( SharedPtr<ComponentManagerBase> manager )
{
    const int id = manager->m_componentId;
    ComponentMask().Set( id ); // throws for an id that no mask can hold
    m_componentManagers[id] = std::move( manager );
    const auto it = std::find( m_managerOrderVec.begin(), m_managerOrderVec.end(), id );
    VORL_ASSERT( it == m_managerOrderVec.end() );
    if ( it == m_managerOrderVec.end() )
        m_managerOrderVec.push_back( id );
}

ComponentManagerBase* EcsBase::FindComponentManager( TypeHash typeHash ) const
{
    for ( const SharedPtr<ComponentManagerBase>& manager : m_componentManagers )
        if ( manager && manager->m_typeHash == typeHash )
            return manager.get();
    return nullptr;
}

ComponentManagerBase& EcsBase::RequireComponentManager( int componentId ) const
{
    ComponentManagerBase* const manager = GetComponentManager( componentId );
    if ( !manager )
        LogUnfiled( componentId );
    VORL_ASSERT( manager != nullptr );
    if ( !manager )
        throw std::out_of_range( "component type" );
    return *manager;
}

Entity EcsBase::CreateEntity()
{
    const std::lock_guard lock( m_mutex );
    const Entity ent = m_entityManager.CreateEntity();
    if ( ent.IsValid() )
        m_entityInfoVec.Add( ent );
    return ent;
}

Entity EcsBase::CreateEntityWithId( Entity id )
{
    VORL_ASSERT( id.IsValid() );
    if ( !id.IsValid() )
        return id;
    const std::uint32_t index = id.GetIndex();
    const EntityInfo* const present = m_entityInfoVec.Get( index );
    if ( present && EntityInfoTable::IsInUse( *present ) )
    {
        if ( IsAlive( id ) )
        {
            m_entityManager.CreateEntityWithId( id ); // reports it
            return id;
        }
        RemoveAllComponents( Entity( index, EntityInfoTable::GetGeneration( *present ) ) );
    }

    const std::lock_guard lock( m_mutex );
    m_entityManager.CreateEntityWithId( id );
    m_entityInfoVec.Add( id );
    return id;
}

bool EcsBase::RemoveEntity( Entity ent )
{
    const Removal removal( *this, ent );
    if ( !IsAlive( ent ) || removal.IsRepeated() )
        return false;
    RemoveAllComponents( ent );
    const std::lock_guard lock( m_mutex );
    if ( EntityInfo* const info =
             m_entityInfoVec.Find( ent ) ) // unless a callback has put another in its place
    {
        m_entityInfoVec.Remove( *info );
        m_entityManager.DestroyEntity( ent );
    }
    return true;
}

void EcsBase::CollectLiveEntities( Vector<Entity>& entities ) const
{
    const std::size_t first = entities.size();
    CollectAllEntities( entities );
    const auto isBare = [&]( Entity ent ) { return GetEntitySignature( ent ).IsEmpty(); };
    entities.erase( std::remove_if( entities.begin() + first, entities.end(), isBare ), entities.end() );
}

void EcsBase::CollectAllEntities( Vector<Entity>& entities ) const
{
    const std::lock_guard lock( m_mutex );
    for ( std::uint32_t index = 0; index < m_entityManager.GetIndexCount(); ++index )
        if ( const EntityInfo* const info = m_entityInfoVec.Get( index );
             info && EntityInfoTable::IsInUse( *info ) )
            entities.push_back( Entity( index, EntityInfoTable::GetGeneration( *info ) ) );
}

void EcsBase::LogStaleHandle( Entity ent ) const
{
    if ( !ent.IsValid() || !IsLoggingEnabled() )
        return;
    std::size_t count = 0;
    {
        const std::lock_guard lock( m_mutex );
        count = m_entityManager.GetIndexCount();
    }
    const EntityInfo* const info = m_entityInfoVec.Get( ent.GetIndex() );
    const int generation = std::uint8_t( ent.GetGeneration() );
    const int expected = info ? EntityInfoTable::GetGeneration( *info ) : 0;
    if ( ent.GetIndex() >= count )
        LogWithLocation( Message( "WARNING: GetComponent called with entity index=", ent.GetIndex(),
            " is larger than entity info size=", count ) );
    else if ( generation != expected )
        LogWithLocation( Message( "WARNING: GetComponent called with entity=", ent.GetId(),
            ", generation=", generation, ", but generation=", expected, " was expected!" ) );
}

void EcsBase::LogUnfiled( int componentId ) const
{
    LogWithLocation( Message( "`", m_componentIds.GetTypeName( componentId ).View(),
        "` is no component here: file it with FileComponents, or register it" ) );
}

void* EcsBase::CreateComponent( Entity ent, int componentId )
{
    VORL_ASSERT( ent.IsValid() );
    EntityInfo* const info = m_entityInfoVec.Find( ent );
    if ( !info )
        Assert( "IsAlive( ent )" );
    if ( !GetComponentManager( componentId ) )
    {
        LogUnfiled( componentId );
        Assert( "GetComponentManager( componentId )" );
    }
    else if ( info )
        return AddComponent( ent, *info, componentId );
    return nullptr;
}

void* EcsBase::AddComponent( Entity ent, EntityInfo&, int componentId )
{
    const bool isAdded = !GetEntitySignature( ent ).Test( componentId ) &&
                         AddComponents( ent, ComponentMask().Set( componentId ) );
    return isAdded ? GetComponent( ent, componentId, COMPONENT_WRITE ) : nullptr;
}

void* EcsBase::CreateComponentNotified( Entity ent, int componentId )
{
    void* const component = CreateComponent( ent, componentId );
    if ( !component )
        return nullptr;
    const ComponentManagerBase& manager = *GetComponentManager( componentId );
    MakeValue(
        m_componentManagers[componentId], [&] { manager.m_constructor( component ); },
        [&] { RemoveComponents( ent, ComponentMask().Set( componentId ) ); } );
    return AnnounceComponent( ent, manager, component );
}

void* EcsBase::CreateComponentFrom( Entity ent, int componentId, void* value, bool move )
{
    void* const component = CreateComponent( ent, componentId );
    if ( !component )
        return nullptr;
    const ComponentManagerBase& manager = *GetComponentManager( componentId );
    MakeValue(
        m_componentManagers[componentId],
        [&]
        {
            if ( move )
                manager.m_moveConstructor( component, value );
            else
                manager.m_copyConstructor( component, value );
        },
        [&] { RemoveComponents( ent, ComponentMask().Set( componentId ) ); } );
    return AnnounceComponent( ent, manager, component );
}

void EcsBase::AnnounceComponent( Entity ent, int componentId )
{
    const ComponentManagerBase& manager = *GetComponentManager( componentId );
    if ( manager.m_createdCallbacks.IsEmpty() )
        return;
    if ( void* const component = GetComponent( ent, componentId, COMPONENT_READ ) )
        manager.NotifyComponentCreated( *this, ent, component );
}

void* EcsBase::AnnounceComponent( Entity ent, const ComponentManagerBase& manager, void* component )
{
    if ( manager.m_createdCallbacks.IsEmpty() )
        return component;
    const int componentId = manager.m_componentId;
    manager.NotifyComponentCreated( *this, ent, component );
    return IsAlive( ent ) ? GetComponent( ent, componentId, COMPONENT_READ ) : nullptr;
}

} // namespace Vorl
