#include <vorl/entity/ComponentIndexer.h>

#include <algorithm>

#include <vorl/report/Report.h>

namespace Vorl
{

int ComponentIndexer::Add( Entity ent )
{
    VORL_ASSERT( !Has( ent ) );
    if ( Has( ent ) )
        return GetIdx( ent );
    const std::uint32_t page = ent.GetIndex() / cPageSize;
    if ( page >= m_pages.size() )
        m_pages.resize( page + 1 );
    if ( !m_pages[page] )
    {
        m_pages[page] = MakeUnique<Page>();
        std::ranges::fill( m_pages[page]->m_slots, -1 );
    }
    m_entities.push_back( ent );
    return GetSlot( ent ) = GetCount() - 1;
}

int ComponentIndexer::Remove( Entity ent )
{
    VORL_ASSERT( Has( ent ) );
    if ( !Has( ent ) )
        return -1;
    const Entity last = m_entities.back();
    const int hole = GetIdx( ent );
    m_entities[hole] = last;
    GetSlot( last ) = hole;
    GetSlot( ent ) = -1;
    m_entities.pop_back();
    return GetCount();
}

} // namespace Vorl
