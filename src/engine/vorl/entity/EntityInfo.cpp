#include <vorl/entity/EntityInfo.h>

#include <new>

namespace Vorl
{

EntityInfoTable::~EntityInfoTable()
{
    for ( EntityInfo* const chunk : m_chunks )
        AllocatorCore().Deallocate( chunk );
}

void EntityInfoTable::AddRecord()
{
    const std::uint32_t index = m_count.load( std::memory_order_relaxed );
    if ( const std::uint32_t position = index + cFirstChunk; ( position & ( position - 1 ) ) == 0 )
    {
        void* const chunk = AllocatorCore().Allocate( position * sizeof( EntityInfo ) );
        if ( !chunk )
            throw std::bad_alloc();
        m_chunks[std::bit_width( position ) - cFirstChunkBits - 1] = static_cast<EntityInfo*>( chunk );
    }
    ::new ( GetPlace( index ) ) EntityInfo();
    m_count.store( index + 1, std::memory_order_release );
}

EntityInfo& EntityInfoTable::Add( Entity ent )
{
    while ( m_count.load( std::memory_order_relaxed ) <= ent.GetIndex() )
        AddRecord();
    EntityInfo& info = *GetPlace( ent.GetIndex() );
    SetLiveCount( GetLiveCount() + !IsInUse( info ) );
    info.m_group = nullptr;
    info.m_idx = -1;
    SetState( info, std::uint8_t( ent.GetGeneration() ) | cInUse );
    return info;
}

} // namespace Vorl
