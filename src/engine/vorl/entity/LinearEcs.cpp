#include <vorl/entity/LinearEcs.h>

#include <vorl/entity/RemovedComponents.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

LinearEcs::LinearEcs() = default;

LinearEcs::LinearEcs( const LinearEcs& other )
    : EcsBase( other )
{
    CopyEntities( other );
}

LinearEcs::~LinearEcs()
{
    for ( const auto& [id, storage] : m_storages )
        storage.m_components->DestroyAll();
}

ComponentMask LinearEcs::GetEntitySignature( Entity ent ) const
{
    return IsAlive( ent ) && ent.GetIndex() < m_signatures.size() ? m_signatures[ent.GetIndex()]
                                                                  : ComponentMask();
}

void* LinearEcs::GetComponent( Entity ent, int componentId, ComponentAccess access )
{
    if ( !GetEntitySignature( ent ).Test( componentId ) )
        return nullptr;
    const SinglePagedComponentStorage& storage = m_storages.at( componentId );
    return storage.m_components->Get( storage.m_indexer.GetIdx( ent ), componentId, access );
}

bool LinearEcs::AddComponents( Entity ent, const ComponentMask& components )
{
    const ComponentMask added = components & ~GetEntitySignature( ent );
    bool haveStorage = true;
    ForEachSetBit( added, [&]( int id ) { haveStorage = GetOrCreateStorage( id ) && haveStorage; } );
    if ( !haveStorage )
        return false;
    if ( ent.GetIndex() >= m_signatures.size() )
        m_signatures.resize( ent.GetIndex() + 1 );
    ForEachSetBit( added,
        [&]( int id )
        {
            SinglePagedComponentStorage& storage = m_storages.at( id );
            storage.m_components->Add( ent );
            storage.m_indexer.Add( ent );
        } );
    m_signatures[ent.GetIndex()] |= added;
    return true;
}

bool LinearEcs::RemoveComponents( Entity ent, const ComponentMask& components )
{
    const ComponentMask currentSignature = GetEntitySignature( ent );
    ForEachSetBit( currentSignature & components,
        [&]( int id )
        {
            if ( void* const component = GetComponent( ent, id, COMPONENT_READ ) )
                GetComponentManager( id )->NotifyComponentRemoved( *this, ent, component );
        } );
    VORL_ASSERT( GetEntitySignature( ent ) == currentSignature );
    RemovedComponents removed;
    ForEachSetBit( GetEntitySignature( ent ) & components,
        [&]( int id )
        {
            SinglePagedComponentStorage& storage = m_storages.at( id );
            removed.Take( *GetComponentManager( id ), GetComponent( ent, id, COMPONENT_READ ) );
            storage.m_components->Remove( storage.m_indexer.GetIdx( ent ) );
            storage.m_indexer.Remove( ent );
            m_signatures[ent.GetIndex()].Set( id, false );
        } );
    return GetEntitySignature( ent ) != currentSignature;
}

SinglePagedComponentStorage* LinearEcs::GetOrCreateStorage( int componentId )
{
    const auto it = m_storages.find( componentId );
    if ( it != m_storages.end() )
        return &it->second;
    auto components =
        MakeUnique<DefaultEcsGroup>( *this, StorageGroupId{ ComponentMask().Set( componentId ), {} } );
    return components->GetEntitiesPerPage() > 0
               ? &m_storages
                      .emplace( componentId, SinglePagedComponentStorage{ std::move( components ), {} } )
                      .first->second
               : nullptr;
}

} // namespace Vorl
