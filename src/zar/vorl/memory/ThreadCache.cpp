#include <vorl/memory/ThreadCache.h>

#include <new>

#include <vorl/memory/CountingAllocator.h>

namespace Vorl
{

namespace
{

constinit std::atomic<ThreadCache*> gCaches = nullptr;

} // namespace

ThreadCache* ThreadCache::Acquire()
{
    ThreadCache* first = gCaches.load( std::memory_order_acquire );
    for ( ThreadCache* cache = first; cache; cache = cache->m_next )
        if ( !cache->m_inUse.load( std::memory_order_relaxed ) &&
             !cache->m_inUse.exchange( true, std::memory_order_acquire ) )
            return cache;

    void* memory = AlignedAllocate( sizeof( ThreadCache ), alignof( ThreadCache ) );
    if ( !memory )
        return nullptr;
    auto* cache = ::new ( memory ) ThreadCache();
    cache->m_next = first;
    do
        cache->m_number = cache->m_next ? cache->m_next->m_number + 1 : 0;
    while ( !gCaches.compare_exchange_weak( cache->m_next, cache, std::memory_order_acq_rel ) );
    return cache;
}

void ThreadCache::Sort( std::span<SpanPool, cClassCount> pools )
{
    const std::size_t count = m_unsortedCount.load( std::memory_order_relaxed );
    m_unsortedCount.store( 0, std::memory_order_release );
    for ( std::size_t i = 0; i < count; ++i )
    {
        const std::size_t size = m_unsortedSizes[i].load( std::memory_order_relaxed );
        FreeBlocks& free = GetFreeBlocks( size );
        if ( free.count == std::size( free.blocks ) )
        {
            free.count -= SpanPool::cBatchSize;
            pools[GetClass( size )].Give( { free.blocks + free.count, SpanPool::cBatchSize } );
        }
        free.blocks[free.count++] = m_unsorted[i];
        Add( m_freed.small[size], 1u );
    }
}

void ThreadCache::GetStats( AllocatorStats& stats )
{
    std::uint32_t small[cLargestSize + 1] = {};
    std::uint32_t large[256] = {};
    std::uint64_t largeBytes = 0;
    // What was freed is read first: it had been allocated before, so no sum is negative only because other
    // threads go on meanwhile.
    for ( Totals ThreadCache::*totals : { &ThreadCache::m_freed, &ThreadCache::m_allocated } )
    {
        const std::uint32_t sign = totals == &ThreadCache::m_freed ? -1 : 1;
        for ( ThreadCache* cache = gCaches.load( std::memory_order_acquire ); cache; cache = cache->m_next )
        {
            const Totals& add = cache->*totals;
            for ( std::size_t i = 0; i < std::size( small ); ++i )
                small[i] += sign * add.small[i].load( std::memory_order_acquire );
            for ( std::size_t i = 0; i < std::size( large ); ++i )
                large[i] += sign * add.large[i].load( std::memory_order_acquire );
            largeBytes += std::int32_t( sign ) * add.largeBytes.load( std::memory_order_acquire );
            if ( totals == &ThreadCache::m_freed )
                for ( std::size_t i = cache->m_unsortedCount.load( std::memory_order_acquire ); i--; )
                    --small[cache->m_unsortedSizes[i].load( std::memory_order_acquire )];
        }
    }

    std::int64_t bytes = largeBytes;
    std::int32_t count = 0;
    for ( std::size_t i = 0; i < std::size( large ); ++i )
    {
        stats.histogram[i] = { std::uint32_t( i * 32 ), large[i] };
        count += large[i];
    }
    stats.heapBytes += largeBytes + count * sizeof( BlockHeader );
    stats.heapBlocks += count;
    for ( std::size_t size = 0; size < std::size( small ); ++size )
    {
        stats.histogram[AllocatorStats::GetIndex( size )].count += small[size];
        bytes += std::int64_t( std::int32_t( small[size] ) ) * size;
        count += small[size];
    }
    CheckCounters( bytes, count );
    stats.totalBytes = bytes;
    stats.totalBlocks = count;
}

} // namespace Vorl
