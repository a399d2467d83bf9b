#pragma once

#include <vorl/memory/ProfilingAllocator.h>
#include <vorl/memory/SpanPool.h>

namespace Vorl
{

/// The free small blocks that a thread keeps for itself, and its share of the heap's statistics, so that the
/// usual request touches nothing that other threads use. A cache outlives its thread and serves the next one.
class alignas( 64 ) ThreadCache
{
public:
    static constexpr std::size_t cClassCount = 8;
    static constexpr std::size_t cLargestSize = 240; ///< of the blocks kept here

    static constexpr std::uint64_t cSmallMark = 0x4C414D53;
    static constexpr std::uint64_t cFreeMark = 0xC0FFEEC0FFEE;

    /// The class of blocks that has room for a size and its header.
    static constexpr std::size_t GetClass( std::size_t size )
    {
        return ( size + sizeof( BlockHeader ) - 1 ) / 32;
    }

    /// Free blocks of one class, the next to be used last.
    struct FreeBlocks
    {
        std::size_t count = 0;
        BlockHeader* blocks[2 * SpanPool::cBatchSize] = {};
    };

    /// Counted from 0.
    unsigned GetNumber() const { return m_number; }

    FreeBlocks& GetFreeBlocks( std::size_t size ) { return m_free[GetClass( size )]; }

    /// A small block; null for other sizes and when none is left.
    void* Allocate( std::size_t size )
    {
        if ( size - 1 >= cLargestSize )
            return nullptr;
        FreeBlocks& free = GetFreeBlocks( size );
        if ( free.count == 0 )
            return nullptr;
        BlockHeader* block = free.blocks[--free.count];
        *block = { size, cSmallMark };
        Add( m_allocated.small[size], 1u );
        return block + 1;
    }

    /// Takes a small block back; false for everything else and when Sort is due. Nothing is stored at a place
    /// that depends on the header, which is seldom in the processor's cache: so several calls wait at once.
    bool Deallocate( BlockHeader* block )
    {
        const std::size_t size = block->size;
        const std::size_t count = m_unsortedCount.load( std::memory_order_relaxed );
        if ( block->mark != cSmallMark || size - 1 >= cLargestSize || count == std::size( m_unsorted ) )
            return false;
        block->mark = cFreeMark;
        m_unsorted[count] = block;
        m_unsortedSizes[count].store( size, std::memory_order_release );
        m_unsortedCount.store( count + 1, std::memory_order_release );
        return true;
    }

    /// Puts the blocks that came back with those of their class; what has no room there goes to its pool.
    void Sort( std::span<SpanPool, cClassCount> pools );

    void CountLargeAllocation( std::size_t size ) { m_allocated.AddLarge( size ); }

    void CountLargeDeallocation( std::size_t size ) { m_freed.AddLarge( size ); }

    /// Sets the totals to the live blocks of all threads, and adds the large ones to what the heap gave.
    static void GetStats( AllocatorStats& stats );

    /// A cache that no other thread uses; null when there is no memory for a new one.
    static ThreadCache* Acquire();

    void Release() { m_inUse.store( false, std::memory_order_release ); }

private:
    /// Running totals of one thread. They wrap around; only the difference of two means something.
    struct Totals
    {
        std::atomic<std::uint32_t> small[cLargestSize + 1] = {}; ///< by size
        std::atomic<std::uint32_t> large[256] = {};              ///< by entry of the histogram
        std::atomic<std::uint64_t> largeBytes = 0;

        void AddLarge( std::size_t size )
        {
            Add( large[AllocatorStats::GetIndex( size )], 1u );
            Add( largeBytes, std::uint64_t( size ) );
        }
    };

    /// For counters that one thread writes and others read.
    template<class T>
    static void Add( std::atomic<T>& counter, T amount )
    {
        counter.store( counter.load( std::memory_order_relaxed ) + amount, std::memory_order_release );
    }

    FreeBlocks m_free[cClassCount];
    std::atomic<std::size_t> m_unsortedCount = 0;
    BlockHeader* m_unsorted[64] = {};
    std::atomic<std::uint8_t> m_unsortedSizes[64] = {};
    Totals m_allocated;
    Totals m_freed;
    ThreadCache* m_next = nullptr;
    unsigned m_number = 0;
    std::atomic<bool> m_inUse = true;
};

} // namespace Vorl
