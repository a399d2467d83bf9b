#include <vorl/memory/GlobalAllocator.h>

#include <bit>

#include <vorl/report/Report.h>

namespace Vorl
{

constinit Undestroyed<GlobalAllocator> gGlobalAllocator;
constinit thread_local ThreadCache* tThreadCache [[gnu::tls_model( "initial-exec" )]] = nullptr;

namespace
{

/// In the upper half of a large block's mark. The lower half tells how far its heap block begins before it.
constexpr std::uint64_t cLargeMark = 0x4C415247;

constinit thread_local bool tThreadEnded = false;

/// For each size the threads that have begun, by the number of their cache. They begin with spans of their own:
/// otherwise all would go on taking those of the first from each other, for as long as these have free blocks.
constinit std::atomic<std::uint64_t> gBegun[ThreadCache::cClassCount] = {};
constexpr int cFirstSpans = 2;

/// True once for each size and cache.
bool Begins( std::size_t size, unsigned thread )
{
    std::atomic<std::uint64_t>& begun = gBegun[ThreadCache::GetClass( size )];
    const std::uint64_t bit = thread < 64 ? std::uint64_t( 1 ) << thread : 0;
    return ( ~begun.load( std::memory_order_relaxed ) & bit ) && !( begun.fetch_or( bit ) & bit );
}

/// Gives the thread's cache to the next thread.
struct AtThreadEnd
{
    ~AtThreadEnd()
    {
        tThreadEnded = true;
        std::exchange( tThreadCache, nullptr )->Release();
    }
};

/// A cache for a thread that has none. A thread keeps it from its first request on; what runs at its end,
/// when it has given the cache back, borrows one for each request.
class NewCache
{
public:
    NewCache()
        : m_cache( ThreadCache::Acquire() )
    {
        if ( tThreadEnded || !m_cache )
            return;
        tThreadCache = m_cache;
        static thread_local AtThreadEnd atThreadEnd;
        static_cast<void>( atThreadEnd );
    }

    ~NewCache()
    {
        if ( m_cache && !tThreadCache )
            m_cache->Release();
    }

    ThreadCache* Get() const { return m_cache; }

private:
    ThreadCache* m_cache;
};

} // namespace

void* GlobalAllocator::AllocateWithoutCache( std::size_t size, std::size_t alignment )
{
    const NewCache cache;
    return cache.Get() ? Allocate( *cache.Get(), size, alignment ) : nullptr;
}

void GlobalAllocator::DeallocateWithoutCache( BlockHeader* block )
{
    // When there is no memory for a cache, the block is lost.
    if ( const NewCache cache; cache.Get() && !cache.Get()->Deallocate( block ) )
        Deallocate( *cache.Get(), block );
}

void* GlobalAllocator::Allocate( ThreadCache& cache, std::size_t size, std::size_t alignment )
{
    if ( size == 0 )
        return nullptr;
    if ( size <= ThreadCache::cLargestSize && alignment <= 16 )
    {
        void* block = cache.Allocate( size );
        if ( block || ( Refill( cache, size ) && ( block = cache.Allocate( size ) ) ) )
            return block;
    }
    return AllocateLarge( cache, size, alignment );
}

void GlobalAllocator::Deallocate( ThreadCache& cache, BlockHeader* block )
{
    if ( block->mark >> 32 == cLargeMark )
    {
        const std::size_t room = std::uint32_t( block->mark );
        cache.CountLargeDeallocation( block->size );
        block->mark = ThreadCache::cFreeMark;
        AlignedDeallocate( reinterpret_cast<std::byte*>( block + 1 ) - room );
    }
    else if ( block->mark == ThreadCache::cSmallMark && block->size - 1 < ThreadCache::cLargestSize )
    {
        cache.Sort( m_pools );
        cache.Deallocate( block );
    }
    else if ( block->mark == ThreadCache::cFreeMark )
        Assert( "!CheckMagicBlock( newHeadBlock )" );
    else
        Assert( "The freed block is not the allocator's" );
}

bool GlobalAllocator::Refill( ThreadCache& cache, std::size_t size )
{
    SpanPool& pool = m_pools[ThreadCache::GetClass( size )];
    ThreadCache::FreeBlocks& free = cache.GetFreeBlocks( size );
    cache.Sort( m_pools );
    const auto addSpan = [&]
    {
        void* span = m_spans.Allocate();
        if ( span )
            pool.AddSpan( span, cache.GetNumber() );
        return span != nullptr;
    };
    if ( free.count == 0 && Begins( size, cache.GetNumber() ) )
        for ( int i = 0; i < cFirstSpans; ++i )
            addSpan();
    while ( free.count == 0 && ( free.count = pool.Take( free.blocks, cache.GetNumber() ) ) == 0 )
        if ( !addSpan() )
            return false;
    return true;
}

void* GlobalAllocator::AllocateLarge( ThreadCache& cache, std::size_t size, std::size_t alignment )
{
    if ( alignment > 1 << 30 || size > std::size_t( -1 ) / 2 )
        return nullptr;
    const std::size_t room = std::bit_ceil( std::max( alignment, sizeof( BlockHeader ) ) );
    auto* memory = static_cast<std::byte*>( AlignedAllocate( room + size, room ) );
    if ( !memory )
        return nullptr;
    auto* block = reinterpret_cast<BlockHeader*>( memory + room );
    block[-1] = { size, cLargeMark << 32 | room };
    cache.CountLargeAllocation( size );
    return block;
}

void GlobalAllocator::GetStats( AllocatorStats& stats ) const
{
    m_malloc.GetStats( stats );
    ThreadCache::GetStats( stats );
}

} // namespace Vorl
