#include <vorl/entity/Ecs.h>

#include <vorl/entity/RemovedComponents.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

Ecs::Ecs() = default;

Ecs::Ecs( const Ecs& other )
    : EcsBase( other )
{
    CopyEntities( other );
}

Ecs::~Ecs()
{
    for ( const auto& [id, group] : m_signatureToGroupMap )
        group->DestroyAll();
}

ComponentMask Ecs::GetEntitySignature( Entity ent ) const
{
    const EntityInfo* const info = m_entityInfoVec.Find( ent );
    return info && info->m_group ? info->m_group->GetSignature() : ComponentMask();
}

bool Ecs::AddComponents( Entity ent, const ComponentMask& components )
{
    return ChangeSignature( ent, GetEntitySignature( ent ) | components );
}

inline DefaultEcsGroup* Ecs::GetNeighbourGroup( DefaultEcsGroup* current, int componentId )
{
    DefaultEcsGroup*& neighbour = ( current ? current->GetNeighbours() : m_firstGroups )[componentId];
    return neighbour ? neighbour : neighbour = FindNeighbourGroup( current, componentId );
}

void* Ecs::AddComponent( Entity ent, EntityInfo& info, int componentId )
{
    if ( info.m_group && info.m_group->GetSignature().Test( componentId ) )
        return nullptr;
    DefaultEcsGroup* const target = GetNeighbourGroup( info.m_group, componentId );
    if ( !target )
        return nullptr;
    MoveToGroup( ent, info, target );
    return target->Get( info.m_idx, componentId );
}

ComponentMask Ecs::SetSignature( Entity ent, const ComponentMask& signature )
{
    VORL_ASSERT( ent.IsValid() );
    VORL_ASSERT( IsAlive( ent ) );
    const ComponentMask old = GetEntitySignature( ent );
    if ( !IsAlive( ent ) || old == signature || !ChangeSignature( ent, signature ) )
        return {};
    const ComponentMask added = signature & ~old;
    ForEachSetBit( added, [&]( int id )
        { GetComponentManager( id )->m_constructor( GetComponent( ent, id, COMPONENT_WRITE ) ); } );
    return added;
}

bool Ecs::RemoveComponent( Entity ent, int componentId )
{
    EntityInfo* const info = m_entityInfoVec.Find( ent );
    DefaultEcsGroup* const current = info ? info->m_group : nullptr;
    if ( !current || !current->GetSignature().Test( componentId ) )
        return false;
    const ComponentManagerBase& manager = *GetComponentManager( componentId );
    if ( !manager.m_removedCallbacks.IsEmpty() )
    {
        manager.NotifyComponentRemoved( *this, ent, current->Get( info->m_idx, componentId ) );
        if ( !IsStillIn( ent, current ) )
            return false;
    }
    DefaultEcsGroup* const target = GetNeighbourGroup( current, componentId );
    if ( manager.m_isPlain )
        MoveToGroup( ent, *info, target );
    else
    {
        RemovedComponents removed;
        removed.Take( manager, current->Get( info->m_idx, componentId ) );
        MoveToGroup( ent, *info, target );
    }
    return true;
}

bool Ecs::RemoveComponents( Entity ent, const ComponentMask& components )
{
    const ComponentMask old = GetEntitySignature( ent );
    int count = 0;
    int lastId = -1;
    ForEachSetBit( old & components,
        [&]( int id )
        {
            ++count;
            lastId = id;
        } );
    return count == 1 ? RemoveComponent( ent, lastId )
                      : count > 1 && ChangeSignature( ent, old & ~components );
}

void Ecs::RemoveAllComponents( Entity ent )
{
    AnnounceRemoval( ent, GetEntitySignature( ent ) );
    EntityInfo* const info = m_entityInfoVec.Find( ent );
    DefaultEcsGroup* const former = info ? info->m_group : nullptr;
    if ( !former )
        return;
    RemovedComponents removed;
    ForEachSetBit( former->GetSignature(),
        [&]( int id ) { removed.Take( *GetComponentManager( id ), former->Get( info->m_idx, id ) ); } );
    MoveToGroup( ent, *info, nullptr );
    for ( const SharedComponentHash hash : former->GetId().m_sharedComponentHashVec )
        ReleaseSharedComponent( hash );
}

bool Ecs::ChangeSignature( Entity ent, const ComponentMask& signature )
{
    EntityInfo& info = *m_entityInfoVec.Find( ent );
    StorageGroupId id{ signature, {} };
    if ( info.m_group )
        id.m_sharedComponentHashVec = info.m_group->GetId().m_sharedComponentHashVec;
    DefaultEcsGroup* const target = id.IsEmpty() ? nullptr : GetOrCreateStorageGroup( id );
    if ( ( !target && !id.IsEmpty() ) || !AnnounceRemoval( ent, GetEntitySignature( ent ) & ~signature ) )
        return false;
    RemovedComponents removed;
    ForEachSetBit( GetEntitySignature( ent ) & ~signature, [&]( int id )
        { removed.Take( *GetComponentManager( id ), GetComponent( ent, id, COMPONENT_READ ) ); } );
    if ( target != info.m_group )
        MoveToGroup( ent, info, target );
    return true;
}

DefaultEcsGroup* Ecs::FindNeighbourGroup( const DefaultEcsGroup* current, int componentId )
{
    StorageGroupId id = current ? current->GetId() : StorageGroupId();
    id.m_signature.Set( componentId, !id.m_signature.Test( componentId ) );
    return id.IsEmpty() ? nullptr : GetOrCreateStorageGroup( id );
}

bool Ecs::AnnounceRemoval( Entity ent, const ComponentMask& components )
{
    if ( components.IsEmpty() )
        return true;
    const DefaultEcsGroup* const current = m_entityInfoVec.Find( ent )->m_group;
    ForEachSetBit( components,
        [&]( int id )
        {
            if ( void* component = GetComponent( ent, id, COMPONENT_READ ) )
                GetComponentManager( id )->NotifyComponentRemoved( *this, ent, component );
        } );
    return IsStillIn( ent, current );
}

bool Ecs::IsStillIn( Entity ent, const DefaultEcsGroup* group ) const
{
    const EntityInfo* const info = m_entityInfoVec.Find( ent );
    if ( info && info->m_group == group )
        return true;
    Assert( "GetEntitySignature( ent ) == currentSignature" );
    return false;
}

int Ecs::MoveToGroup( Entity ent, EntityInfo& info, DefaultEcsGroup* target )
{
    const int slot = target ? target->Add( ent ) : -1;
    if ( DefaultEcsGroup* const current = info.m_group )
        if ( const Entity moved = current->Remove( info.m_idx, target, slot ); moved.IsValid() )
            m_entityInfoVec.Get( moved.GetIndex() )->m_idx = info.m_idx;
    info.m_group = target;
    info.m_idx = slot;
    return slot;
}

DefaultEcsGroup* Ecs::GetOrCreateStorageGroup( const StorageGroupId& id )
{
    if ( m_lastGroup && m_lastGroup->GetId() == id )
        return m_lastGroup;
    const auto it = m_signatureToGroupMap.find( id );
    if ( it != m_signatureToGroupMap.end() )
        return m_lastGroup = it->second.get();

    bool isComplete = true;
    ForEachSetBit( id.m_signature,
        [&]( int componentId )
        {
            if ( GetComponentManager( componentId ) )
                return;
            isComplete = false;
            if ( IsLoggingEnabled() )
                LogWithLocation( Message( "Register component first before creating group. Failed to create "
                                          "group. Component id ",
                    componentId ) );
        } );
    if ( !isComplete )
        return nullptr;

    auto group = MakeUnique<DefaultEcsGroup>( *this, id );
    if ( group->GetEntitiesPerPage() == 0 )
        return nullptr;
    ForEachSetBit( id.m_signature,
        [&]( int componentId )
        {
            if ( m_componentGroupsVec.size() <= std::size_t( componentId ) )
                m_componentGroupsVec.resize( componentId + 1 );
            m_componentGroupsVec[componentId].push_back( group.get() );
        } );
    return m_signatureToGroupMap.emplace( id, std::move( group ) ).first->second.get();
}

void Ecs::SetSharedComponent(
    Entity ent, SharedComponentHash sharedComponentHash, const void* sharedComponent )
{
    VORL_ASSERT( sharedComponent );
    EntityInfo* const entityInfo = m_entityInfoVec.Find( ent );
    VORL_ASSERT( entityInfo );
    if ( !sharedComponent || !entityInfo )
        return;

    StorageGroupId id;
    if ( entityInfo->m_group )
        id = entityInfo->m_group->GetId();
    SharedComponentHashes& hashes = id.m_sharedComponentHashVec;
    const auto place = std::ranges::lower_bound(
        hashes, sharedComponentHash.m_typeHash, {}, &SharedComponentHash::m_typeHash );
    const bool hasOld = place != hashes.end() && place->m_typeHash == sharedComponentHash.m_typeHash;
    const SharedComponentHash oldSharedComponentHash = hasOld ? *place : SharedComponentHash();
    VORL_ASSERT( oldSharedComponentHash != sharedComponentHash );
    if ( oldSharedComponentHash == sharedComponentHash )
        return;

    auto shared = m_sharedComponentMap.find( sharedComponentHash );
    if ( shared == m_sharedComponentMap.end() )
    {
        TypeInstanceHolder copy( sharedComponentHash.m_typeHash, sharedComponent );
        if ( copy.GetHash() != sharedComponentHash.m_typeHash )
            return; // it is no reflected type, which has been reported
        shared = m_sharedComponentMap.emplace( sharedComponentHash, SharedComponent{ 0, std::move( copy ) } )
                     .first;
    }
    ++shared->second.m_referenceCount;

    if ( hasOld )
        *place = sharedComponentHash;
    else
        hashes.insert( place, sharedComponentHash );
    MoveToGroup( ent, *entityInfo, GetOrCreateStorageGroup( id ) );
    if ( hasOld )
        ReleaseSharedComponent( oldSharedComponentHash );
}

void Ecs::ReleaseSharedComponent( SharedComponentHash hash )
{
    const auto it = m_sharedComponentMap.find( hash );
    VORL_ASSERT( it != m_sharedComponentMap.end() );
    if ( it != m_sharedComponentMap.end() && --it->second.m_referenceCount == 0 )
        m_sharedComponentMap.erase( it );
}

const void* Ecs::GetSharedComponent( SharedComponentHash hash ) const
{
    const auto it = m_sharedComponentMap.find( hash );
    return it != m_sharedComponentMap.end() ? it->second.m_value.Get().value : nullptr;
}

int Ecs::FindLeastUsedComponent( const ComponentMask& include, const ComponentMask& exclude ) const
{
    if ( !( include & exclude ).IsEmpty() )
        Assert( "Include and exclude mask overlap" );
    int best = -1;
    std::size_t bestCount = std::size_t( -1 );
    ForEachSetBit( include,
        [&]( int id )
        {
            const std::size_t count =
                std::size_t( id ) < m_componentGroupsVec.size() ? m_componentGroupsVec[id].size() : 0;
            if ( count < bestCount )
            {
                best = count > 0 ? id : -1;
                bestCount = count;
            }
        } );
    return best;
}

bool Ecs::HasAll( const SharedComponentHashes& all, const SharedComponentHashes& some )
{
    return std::ranges::all_of(
        some, [&]( SharedComponentHash hash ) { return std::ranges::binary_search( all, hash ); } );
}

void Ecs::VisitStorageGroupsMatching(
    Vector<DefaultEcsGroup*>& groups, const ComponentMask& include, const ComponentMask& exclude ) const
{
    VisitStorageGroups( include, exclude, [&]( DefaultEcsGroup& group ) { groups.push_back( &group ); } );
}

} // namespace Vorl
