#include <vorl/entity/DefaultEcsGroup.h>

#include <vorl/base/StlHash.h>
#include <vorl/memory/RoundUp.h>
#include <vorl/report/Message.h>

namespace Vorl
{

std::uint64_t StorageGroupId::GetHash() const
{
    std::uint64_t hash = 0;
    for ( std::uint64_t factor = 0x9E3779B97F4A7C15; const std::uint64_t word : m_signature.GetWords() )
    {
        hash += word * factor;
        factor += 0x2545F4914F6CDD1E; // odd numbers, and no multiples of each other
    }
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
            const SharedPtr<ComponentManagerBase>& manager = ecs.GetSharedComponentManager( componentId );
            m_columnOfId[componentId] = std::uint8_t( m_columns.size() );
            m_columns.push_back(
                { manager, componentId, 0, ++m_columnCount, manager->m_componentSize, 0, {} } );
            entitySize += manager->m_componentSize;
        } );
    ++m_columnCount;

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
        end = RoundUp( end, column.m_manager->m_componentAlignment );
        column.m_offset = int( end );
        end += std::size_t( column.m_size ) * m_entitiesPerPage;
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
    if ( page.m_firstRow == 0 )
        AllocatorCore().Deallocate( page.m_block );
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
            std::size_t alignment = 64;
            for ( const Column& column : m_columns )
                alignment = std::max<std::size_t>( alignment, column.m_manager->m_componentAlignment );
            page.m_block = static_cast<std::byte*>(
                AllocatorCore().Allocate( page.m_pagesInBlock * pageSize, alignment ) );
            if ( !page.m_block )
                throw std::bad_alloc();
        }
    }
    m_pageVec.push_back( page );
    const auto addColumn = [&]( int offset, std::int64_t size )
    { m_pageColumns.push_back( page.m_block + offset * page.m_pagesInBlock + page.m_firstRow * size ); };
    addColumn( cPageSize, sizeof( Entity ) );
    for ( Column& column : m_columns )
    {
        addColumn( column.m_offset, column.m_size );
        column.m_pageVersions.push_back( 0 );
    }
    m_addedVersion = 0;
}

void DefaultEcsGroup::RemoveLastPage()
{
    const Page page = m_pageVec.back();
    m_pageVec.pop_back();
    m_pageColumns.resize( m_pageVec.size() * m_columnCount );
    for ( Column& column : m_columns )
        column.m_pageVersions.pop_back();
    m_addedVersion = 0;
    if ( page.m_firstRow == 0 )
        Release( std::exchange( m_sparePage, page ) );
}

void DefaultEcsGroup::LogVisited() const
{
    Message message( "An entity comes or goes while others with the same components are visited:" );
    for ( const Column& column : m_columns )
        message.Append( " `", column.m_manager->GetComponentType().GetName(), "`" );
    LogWithLocation( message.Append( ". Use the command buffer for that" ) );
}

int DefaultEcsGroup::Add( Entity ent )
{
    const MutualAccessDetector::ExclusiveScope scope = BeginChange();
    const int slot = m_entityCount;
    const int page = GetPageOf( slot );
    if ( page == GetPageCount() )
        AddPage();
    ++m_entityCount;
    GetRow( slot ).GetEntity() = ent;
    if ( const std::uint32_t version = m_ecs.GetVersion(); version > m_addedVersion )
    {
        m_addedVersion = version;
        for ( Column& column : m_columns )
            column.MarkChanged( page, version );
    }
    return slot;
}

Entity DefaultEcsGroup::Remove( int slot, DefaultEcsGroup* target, int targetSlot )
{
    const MutualAccessDetector::ExclusiveScope scope = BeginChange();
    const int last = m_entityCount - 1;
    const Row row = GetRow( slot );
    const Row lastRow = GetRow( last );
    const Row targetRow = target ? target->GetRow( targetSlot ) : Row();
    const Entity moved = slot != last ? lastRow.GetEntity() : Entity();
    const Column* place = target ? target->m_columns.data() : nullptr;
    const Column* const end = target ? place + target->m_columns.size() : nullptr;
    for ( const Column& column : m_columns )
    {
        const ComponentManagerBase& manager = *column.m_manager;
        void* const component = row.Get( column );
        while ( place != end && place->m_componentId < column.m_componentId )
            ++place;
        if ( place != end && place->m_componentId == column.m_componentId )
            manager.MoveComponent( row.GetEntity(), component, targetRow.Get( *place ) );
        else
            manager.m_destructor( component );
        if ( slot != last )
            manager.MoveComponent( moved, lastRow.Get( column ), component );
    }
    if ( slot != last )
        row.GetEntity() = moved;
    if ( const int from = GetPageOf( last ), to = GetPageOf( slot ); from != to )
        for ( Column& column : m_columns )
            column.MarkChanged( to, column.m_pageVersions[from] );
    m_entityCount = last;
    if ( lastRow.m_index == 0 && last > 0 )
        RemoveLastPage();
    return moved;
}

void DefaultEcsGroup::DestroyAll()
{
    const auto isPlain = []( const Column& column ) { return column.m_manager->m_isPlain; };
    const int count = std::ranges::all_of( m_columns, isPlain ) ? 0 : m_entityCount;
    for ( int slot = 0; slot < std::min( count, m_entityCount ); ++slot )
        for ( const Column& column : m_columns ) // an entity's components go together, as when it is removed
            if ( !isPlain( column ) )
                column.m_manager->m_destructor( GetRow( slot ).Get( column ) );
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
