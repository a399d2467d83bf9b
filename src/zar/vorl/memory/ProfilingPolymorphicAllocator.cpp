#include <vorl/memory/ProfilingPolymorphicAllocator.h>

namespace Vorl
{

ProfilingPolymorphicAllocator::ProfilingPolymorphicAllocator( const char* name )
    : ProfilingAllocator( name )
    , m_blocks( &m_malloc )
{
    RegisterProfilingAllocator( this );
}

ProfilingPolymorphicAllocator::~ProfilingPolymorphicAllocator()
{
    UnregisterProfilingAllocator( this );
}

void* ProfilingPolymorphicAllocator::Allocate( std::size_t size, std::size_t, const ErrorLocation* )
{
    void* block = size ? m_blocks.Allocate( size ) : nullptr;
    if ( block )
        m_histogram[AllocatorStats::GetIndex( size )].fetch_add( 1, std::memory_order_relaxed );
    return block;
}

void ProfilingPolymorphicAllocator::Deallocate( void* pointer )
{
    if ( !pointer )
        return;
    const std::size_t size = m_blocks.GetSize( pointer );
    if ( m_blocks.Deallocate( pointer ) )
        m_histogram[AllocatorStats::GetIndex( size )].fetch_sub( 1, std::memory_order_relaxed );
}

void ProfilingPolymorphicAllocator::GetStats( AllocatorStats& stats ) const
{
    AllocatorStats heap;
    m_malloc.GetStats( heap );
    stats.heapBytes = heap.heapBytes;
    stats.heapBlocks = heap.heapBlocks;
    stats.totalBytes = m_blocks.GetBytesAllocated();
    stats.totalBlocks = m_blocks.GetAllocCount();
    for ( std::size_t i = 0; i < m_histogram.size(); ++i )
        stats.histogram[i] = { std::uint32_t( i * 32 ), std::uint32_t( m_histogram[i] ) };
}

} // namespace Vorl
