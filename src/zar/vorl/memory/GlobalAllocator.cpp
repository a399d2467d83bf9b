#include <vorl/memory/GlobalAllocator.h>

#include <bit>

#include <vorl/report/Report.h>

namespace Vorl
{

constinit Undestroyed<GlobalAllocator> gGlobalAllocator;
constinit thread_local ThreadCache* tThreadCache = nullptr;

namespace
{

/// In the upper half of a large block's mark. The lower half tells how far its heap block begins before it.
constexpr std::uint64_t cLargeMark = 0x4C415247;

constinit thread_local bool tThreadEnded = false;

/// Gives the thread's cache to the next thread.
struct AtThreadEnd
{
    ~AtThreadEnd()
    {
        tThreadEnded = true;
        std::exchange( tThreadCache, nullptr )->Release();
    }
};

/// The thread's cache, which it gets with its first request. What runs at the thread's end, after the cache
/// has been given back, borrows one for each request.
class CacheUse
{
public:
    CacheUse()
        : m_cache( tThreadCache ? tThreadCache : ThreadCache::Acquire() )
    {
        if ( tThreadCache || tThreadEnded || !m_cache )
            return;
        tThreadCache = m_cache;
        static thread_local AtThreadEnd atThreadEnd;
        static_cast<void>( atThreadEnd );
    }

    ~CacheUse()
    {
        if ( m_cache && !tThreadCache )
            m_cache->Release();
    }

    ThreadCache* Get() const { return m_cache; }

private:
    ThreadCache* m_cache;
};

} // namespace

void* GlobalAllocator::AllocateSlowly( std::size_t size, std::size_t alignment )
{
    const CacheUse use;
    ThreadCache* cache = use.Get();
    if ( !cache || size == 0 )
        return nullptr;
    if ( alignment <= 16 && size <= ThreadCache::cLargestSize )
    {
        void* block = cache->Allocate( size );
        if ( block || ( Refill( *cache, size ) && ( block = cache->Allocate( size ) ) ) )
            return block;
    }
    return AllocateLarge( *cache, size, alignment );
}

bool GlobalAllocator::Refill( ThreadCache& cache, std::size_t size )
{
    const std::size_t sizeClass = ThreadCache::GetClass( size );
    ThreadCache::FreeBlocks& free = cache.GetFreeBlocks( size );
    if ( m_batches[sizeClass].Pop( free.blocks ) )
    {
        free.count = FreeBatches::cSize;
        return true;
    }
    std::size_t count = FreeBatches::cSize;
    auto* block = static_cast<std::byte*>( m_smallBlocks.GetPool( sizeClass ).AllocateUnused( count ) );
    if ( !block )
        return false;
    for ( free.count = count; count--; block += ( sizeClass + 1 ) * 32 )
        free.blocks[count] = reinterpret_cast<BlockHeader*>( block );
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

void GlobalAllocator::DeallocateSlowly( BlockHeader* block )
{
    const CacheUse use;
    ThreadCache* cache = use.Get();
    if ( !cache )
        return; // no memory even for a new thread's cache: the block is lost
    if ( cache->Deallocate( block ) )
        return;

    if ( block->mark == ThreadCache::cSmallMark && block->size - 1 < ThreadCache::cLargestSize )
    {
        ThreadCache::FreeBlocks& free = cache->GetFreeBlocks( block->size );
        free.count -= FreeBatches::cSize;
        m_batches[ThreadCache::GetClass( block->size )].Push( free.blocks + free.count );
        cache->Deallocate( block );
    }
    else if ( block->mark >> 32 == cLargeMark )
    {
        const std::size_t room = std::uint32_t( block->mark );
        cache->CountLargeDeallocation( block->size );
        block->mark = ThreadCache::cFreeMark;
        AlignedDeallocate( reinterpret_cast<std::byte*>( block + 1 ) - room );
    }
    else if ( block->mark == ThreadCache::cFreeMark )
        Assert( "!CheckMagicBlock( newHeadBlock )" );
    else
        Assert( "The freed block is not the allocator's" );
}

void GlobalAllocator::GetStats( AllocatorStats& stats ) const
{
    m_malloc.GetStats( stats );
    ThreadCache::GetStats( stats );
}

} // namespace Vorl
