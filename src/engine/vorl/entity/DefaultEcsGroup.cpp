#include <vorl/entity/DefaultEcsGroup.h>

#include <vorl/base/StlHash.h>
#include <vorl/memory/RoundUp.h>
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
            const std::uint32_t size = ecs.GetComponentManager( componentId )->m_componentSize;
            m_columnOfId[componentId] = std::uint8_t( m_columns.size() );
            m_columns.push_back( { componentId, { 0, int( size ) }, 0, {} } );
            entitySize += size;
        } );

    // Alignment can cost some bytes between the columns, and so an entity or two.
    m_entitiesPerPage = int( cPageSize / std::max<std::size_t>( entitySize, 1 ) );
    while ( m_entitiesPerPage > 0 && PlaceColumns() > cPageSize )
        --m_entitiesPerPage;
    if ( m_entitiesPerPage == 0 )
        Assert( Message(
            "ERROR: the components of an entity take ", entitySize, " bytes, but a page has ", cPageSize ) );
    else
        m_pagesPerEntity = ( std::uint64_t( 1 ) << cFractionBits ) / m_entitiesPerPage + 1;
}

std::size_t DefaultEcsGroup::PlaceColumns()
{
    std::size_t end = 0;
    for ( Column& column : m_columns )
    {
        const std::size_t alignment = m_ecs.GetComponentManager( column.m_componentId )->m_componentAlignment;
        end = RoundUp( end, alignment );
        column.m_place.m_offset = int( end );
        end += std::size_t( column.m_place.m_size ) * m_entitiesPerPage;
    }
    return end;
}

DefaultEcsGroup::~DefaultEcsGroup()
{
    for ( const Page& page : m_pageVec )
        Release( page );
    Release( m_sparePage );
}

/// Gives a block back together with its first page.
void DefaultEcsGroup::Release( const Page& page )
{
    const std::size_t pageSize = cPageSize + std::size_t( m_entitiesPerPage ) * sizeof( Entity );
    if ( page.m_firstRow == 0 )
        ReleaseVirtualMemory( { page.m_block, page.m_pagesInBlock * pageSize } );
}

void DefaultEcsGroup::AddPage()
{
    const Page last = m_pageVec.empty() ? Page{} : m_pageVec.back();
    Page page{ last.m_block, last.m_pagesInBlock, last.m_firstRow + m_entitiesPerPage };
    if ( page.m_firstRow >= last.m_pagesInBlock * m_entitiesPerPage )
    {
        page = std::exchange( m_sparePage, {} );
        if ( !page.m_block )
        {
            // Blocks grow with the group: most groups are small.
            page.m_pagesInBlock = std::clamp( last.m_pagesInBlock * 2, 1, cMaxPagesInBlock );
            const std::size_t pageSize = cPageSize + std::size_t( m_entitiesPerPage ) * sizeof( Entity );
            page.m_block =
                static_cast<std::byte*>( AllocateVirtualMemory( page.m_pagesInBlock * pageSize ).pointer );
            if ( !page.m_block )
                throw std::bad_alloc();
        }
    }
    m_pageVec.push_back( page );
    for ( Column& column : m_columns )
        column.m_pageVersions.push_back( 0 );
}

void DefaultEcsGroup::RemoveLastPage()
{
    const Page page = m_pageVec.back();
    m_pageVec.pop_back();
    for ( Column& column : m_columns )
        column.m_pageVersions.pop_back();
    if ( page.m_firstRow == 0 )
        Release( std::exchange( m_sparePage, page ) );
}

int DefaultEcsGroup::Add( Entity ent )
{
    const MutualAccessDetector::ExclusiveScope scope( m_accessDetector );
    const int slot = m_entityCount;
    const int page = GetPageOf( slot );
    if ( page == GetPageCount() )
        AddPage();
    ++m_entityCount;
    ::new ( GetAddress( cEntities, slot ) ) Entity( ent );
    for ( const Column& column : m_columns )
        MarkComponentChanged( page, column.m_componentId, m_ecs.GetVersion() );
    return slot;
}

Entity DefaultEcsGroup::Remove( int slot )
{
    const MutualAccessDetector::ExclusiveScope scope( m_accessDetector );
    const int last = m_entityCount - 1;
    Entity moved;
    if ( slot != last )
    {
        moved = GetEntity( last );
        for ( const Column& column : m_columns )
        {
            const ComponentManagerBase& manager = *m_ecs.GetComponentManager( column.m_componentId );
            manager.MoveComponent(
                moved, GetAddress( column.m_place, last ), GetAddress( column.m_place, slot ) );
            MarkComponentChanged(
                GetPageOf( slot ), column.m_componentId, column.m_pageVersions[GetPageOf( last )] );
        }
        ::new ( GetAddress( cEntities, slot ) ) Entity( moved );
    }
    m_entityCount = last;
    if ( last > 0 && last == GetPageOf( last ) * m_entitiesPerPage )
        RemoveLastPage();
    return moved;
}

void DefaultEcsGroup::DestroyAll()
{
    for ( int slot = 0; slot < m_entityCount; ++slot )
        VisitComponents( slot, []( const ComponentManagerBase& manager, void* component )
            { manager.m_destructor( component ); } );
    m_entityCount = 0;
}

std::uint32_t DefaultEcsGroup::GetPageVersion( int page, int componentId ) const
{
    const Column* const column = FindColumn( componentId );
    return column ? column->m_pageVersions[page] : 0;
}

std::uint32_t DefaultEcsGroup::GetColumnVersion( int componentId ) const
{
    const Column* const column = FindColumn( componentId );
    return column ? column->m_version : 0;
}

} // namespace Vorl
