#pragma once

#include <vorl/memory/AtomicPagedPersistentBlockAllocator.h>
#include <vorl/memory/ProfilingMallocAllocator.h>
#include <vorl/memory/ThreadCache.h>
#include <vorl/memory/Undestroyed.h>

namespace Vorl
{

/// The process's heap, behind every AllocatorCore and global `new`. Blocks of up to 240 bytes come from the
/// calling thread's cache; that exchanges batches with the other threads through a pool for each size,
/// whose pages stay until the process ends. Larger blocks come from the C library's heap.
///
/// Nothing here waits for another thread, so a process can fork at any time. Built with VORL_SYSTEM_HEAP,
/// every block comes from the C library's heap, uncounted.
class GlobalAllocator final : public ProfilingAllocator
{
public:
    constexpr GlobalAllocator()
        : ProfilingAllocator( "global_allocator" )
        , m_spans(
              SpanPool::cSpanSize, []( std::size_t, std::size_t ) { return cPageSize; }, &m_malloc )
    {
    }

    /// Unlike other allocators it also honours an alignment above 16 bytes.
    void* Allocate( std::size_t size, std::size_t alignment = 16, const ErrorLocation* = nullptr ) override;
    void Deallocate( void* pointer ) override;

    /// The C library's heap claims whatever the pools do not.
    bool Owns( Block ) const override { return true; }

    void GetStats( AllocatorStats& stats ) const override;

private:
    static constexpr std::size_t cPageSize = 20 << 20;

    // What the thread's cache alone cannot do, and the same for a thread that has none.
    void* Allocate( ThreadCache& cache, std::size_t size, std::size_t alignment );
    void* AllocateWithoutCache( std::size_t size, std::size_t alignment );
    void Deallocate( ThreadCache& cache, BlockHeader* block );
    void DeallocateWithoutCache( BlockHeader* block );

    bool Refill( ThreadCache& cache, std::size_t size );
    void* AllocateLarge( ThreadCache& cache, std::size_t size, std::size_t alignment );

    ProfilingMallocAllocator m_malloc;
    AtomicPagedPersistentBlockAllocator m_spans;
    SpanPool m_pools[ThreadCache::cClassCount] = { 32, 64, 96, 128, 160, 192, 224, 256 };
};

extern Undestroyed<GlobalAllocator> gGlobalAllocator;

inline GlobalAllocator& GetGlobalAllocator()
{
    return gGlobalAllocator.object;
}

/// Null before the thread's first request and after its last.
extern constinit thread_local ThreadCache* tThreadCache [[gnu::tls_model( "initial-exec" )]];

#ifdef VORL_SYSTEM_HEAP

inline void* GlobalAllocator::Allocate( std::size_t size, std::size_t alignment, const ErrorLocation* )
{
    return size ? AlignedAllocate( size, alignment ) : nullptr;
}

inline void GlobalAllocator::Deallocate( void* pointer )
{
    AlignedDeallocate( pointer );
}

#else

inline void* GlobalAllocator::Allocate( std::size_t size, std::size_t alignment, const ErrorLocation* )
{
    ThreadCache* cache = tThreadCache;
    if ( !cache ) [[unlikely]]
        return AllocateWithoutCache( size, alignment );
    if ( alignment <= 16 ) [[likely]]
        if ( void* block = cache->Allocate( size ) ) [[likely]]
            return block;
    return Allocate( *cache, size, alignment );
}

inline void GlobalAllocator::Deallocate( void* pointer )
{
    if ( !pointer )
        return;
    BlockHeader* block = static_cast<BlockHeader*>( pointer ) - 1;
    ThreadCache* cache = tThreadCache;
    if ( !cache ) [[unlikely]]
        DeallocateWithoutCache( block );
    else if ( !cache->Deallocate( block ) ) [[unlikely]]
        Deallocate( *cache, block );
}

#endif

} // namespace Vorl
