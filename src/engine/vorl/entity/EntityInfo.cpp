#include <vorl/entity/EntityInfo.h>

#include <new>

#include <vorl/memory/VirtualMemory.h>

namespace Vorl
{

EntityInfoTable::~EntityInfoTable()
{
    for ( std::size_t i = 0; i < m_chunks.size(); ++i )
        ReleaseVirtualMemory( { m_chunks[i], ( cFirstChunk << i ) * sizeof( EntityInfo ) } );
}

EntityInfo& EntityInfoTable::Add( Entity ent )
{
    const std::uint32_t position = ent.GetIndex() + cFirstChunk;
    const int chunk = std::bit_width( position ) - cFirstChunkBits - 1;
    if ( !m_chunks[chunk] )
    {
        const Block block = AllocateVirtualMemory( ( cFirstChunk << chunk ) * sizeof( EntityInfo ) );
        if ( !block.pointer )
            throw std::bad_alloc();
        m_chunks[chunk].store( static_cast<EntityInfo*>( block.pointer ), std::memory_order_release );
    }
    EntityInfo& info = m_chunks[chunk].load( std::memory_order_relaxed )[position - ( cFirstChunk << chunk )];
    SetLiveCount( GetLiveCount() + !IsInUse( info ) );
    info.m_group = nullptr;
    info.m_idx = -1;
    SetState( info, std::uint8_t( ent.GetGeneration() ) | cInUse );
    return info;
}

} // namespace Vorl
