#include <vorl/entity/DefaultEcsGroup.h>

#include <vorl/base/StlHash.h>
#include <vorl/memory/VirtualMemory.h>
#include <vorl/report/Message.h>

namespace Vorl
{

std::uint64_t StorageGroupId::GetHash() const
{
    std::uint64_t hash = 0;
    for ( const std::uint64_t word : m_signature.GetWords() )
        hash = MixHash( hash ^ word );
    for ( const SharedComponentHash shared : m_sharedComponentHashVec )
        hash ^= shared.GetHash();
    return hash;
}

DefaultEcsGroup::DefaultEcsGroup( EcsBase& ecs, const StorageGroupId& id )
    : m_ecs( ecs )
    , m_id( id )
{
    std::size_t entitySize = 0;
    ForEachSetBit( id.m_signature,
        [&]( int componentId )
        {
            const int column = int( m_columns.size() );
            const int size = int( ecs.GetComponentManager( componentId )->m_componentSize );
            m_columnOfId[componentId] = std::uint8_t( column );
            m_columns.push_back( { componentId, { column, 0, size }, 0, {} } );
            entitySize += size;
        } );

    // Alignment can cost some bytes between the columns, and so an entity or two.
    std::size_t end = cPageSize + 1;
    for ( m_entitiesPerPage = int( cPageSize / std::max<std::size_t>( entitySize, 1 ) );
          end > cPageSize && m_entitiesPerPage > 0; m_entitiesPerPage -= end > cPageSize )
    {
        end = 0;
        for ( Column& column : m_columns )
        {
            const std::size_t alignment =
                ecs.GetComponentManager( column.m_componentId )->m_componentAlignment;
            end = ( end + alignment - 1 ) / alignment * alignment;
            column.m_info.m_offset = int( end );
            end += std::size_t( column.m_info.m_size ) * m_entitiesPerPage;
        }
    }
    if ( m_entitiesPerPage == 0 )
        Assert( Message(
            "ERROR: the components of an entity take ", entitySize, " bytes, but a page has ", cPageSize ) );
}

DefaultEcsGroup::~DefaultEcsGroup()
{
    for ( std::byte* page : m_pageVec )
        ReleaseVirtualMemory( { page, cPageSize } );
    ReleaseVirtualMemory( { m_sparePage, cPageSize } );
}

int DefaultEcsGroup::Add( Entity ent )
{
    const MutualAccessDetector::ExclusiveScope scope( m_accessDetector );
    const int slot = GetEntityCount();
    const int page = slot / m_entitiesPerPage;
    if ( page == GetPageCount() )
    {
        if ( !m_sparePage )
            m_sparePage = static_cast<std::byte*>( AllocateVirtualMemory( cPageSize ).pointer );
        if ( !m_sparePage )
            throw std::bad_alloc();
        m_pageVec.push_back( m_sparePage );
        m_sparePage = nullptr;
        for ( Column& column : m_columns )
            column.m_pageVersions.push_back( 0 );
    }
    m_entities.push_back( ent );
    for ( const Column& column : m_columns )
        MarkComponentChanged( page, column.m_info.m_column, m_ecs.GetVersion() );
    return slot;
}

Entity DefaultEcsGroup::Remove( int slot )
{
    const MutualAccessDetector::ExclusiveScope scope( m_accessDetector );
    const int last = GetEntityCount() - 1;
    Entity moved;
    if ( slot != last )
    {
        for ( const Column& column : m_columns )
        {
            m_ecs.GetComponentManager( column.m_componentId )
                ->m_moveConstructor( GetAddress( column.m_info, slot ), GetAddress( column.m_info, last ) );
            MarkComponentChanged( slot / m_entitiesPerPage, column.m_info.m_column,
                column.m_pageVersions[last / m_entitiesPerPage] );
        }
        moved = m_entities[slot] = m_entities[last];
    }
    m_entities.pop_back();
    if ( last % m_entitiesPerPage == 0 && last > 0 )
    {
        ReleaseVirtualMemory( { m_sparePage, cPageSize } );
        m_sparePage = m_pageVec.back();
        m_pageVec.pop_back();
        for ( Column& column : m_columns )
            column.m_pageVersions.pop_back();
    }
    return moved;
}

void DefaultEcsGroup::DestroyAll()
{
    for ( int slot = 0; slot < GetEntityCount(); ++slot )
        VisitComponents( slot, []( const ComponentManagerBase& manager, void* component )
            { manager.m_destructor( component ); } );
    m_entities.clear();
}

void* DefaultEcsGroup::Get( int slot, int componentId, ComponentAccess access )
{
    m_accessDetector.CheckShared();
    const ComponentInfo* const info = FindComponentInfo( componentId );
    if ( !info )
        return nullptr;
    if ( access == COMPONENT_WRITE )
        MarkComponentChanged( slot / m_entitiesPerPage, info->m_column, m_ecs.GetVersion() );
    return GetAddress( *info, slot );
}

void DefaultEcsGroup::MarkComponentChanged( int page, int column, std::uint32_t version )
{
    // Several threads may write different entities of a page at once.
    const auto raise = [version]( std::uint32_t& stored )
    {
        const std::atomic_ref present( stored );
        if ( present.load( std::memory_order_relaxed ) < version )
            present.store( version, std::memory_order_relaxed );
    };
    Column& written = m_columns.data()[column];
    raise( written.m_pageVersions[page] );
    raise( written.m_version );
}

std::uint32_t DefaultEcsGroup::GetPageVersion( int page, int componentId ) const
{
    const ComponentInfo* const info = FindComponentInfo( componentId );
    return info ? m_columns[info->m_column].m_pageVersions[page] : 0;
}

std::uint32_t DefaultEcsGroup::GetColumnVersion( int componentId ) const
{
    const ComponentInfo* const info = FindComponentInfo( componentId );
    return info ? m_columns[info->m_column].m_version : 0;
}

} // namespace Vorl
