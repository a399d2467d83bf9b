#pragma once

#include <atomic>
#include <type_traits>

#include <vorl/memory/Allocator.h>

namespace Vorl
{

class PoolAllocator;

/// Blocks of one size from pools that are added when all others are used up and stay until the end. For
/// any number of threads at once, without a lock.
class AtomicPagedPersistentBlockAllocator
{
public:
    /// The bytes of the n-th page of blocks of a size, counted from 1.
    using PageSize = std::size_t ( * )( std::size_t blockSize, std::size_t pageNumber );

    constexpr AtomicPagedPersistentBlockAllocator(
        std::size_t blockSize, PageSize pageSize, Allocator* source )
        : m_blockSize( blockSize )
        , m_pageSize( pageSize )
        , m_source( source )
    {
    }

    constexpr ~AtomicPagedPersistentBlockAllocator()
    {
        if ( !std::is_constant_evaluated() )
            ReleasePages();
    }

    AtomicPagedPersistentBlockAllocator( const AtomicPagedPersistentBlockAllocator& ) = delete;
    AtomicPagedPersistentBlockAllocator& operator=( const AtomicPagedPersistentBlockAllocator& ) = delete;

    /// One block, or null when there is no memory for another page.
    void* Allocate();

    /// Up to `count` neighbouring blocks that were never used; sets `count` to their number.
    void* AllocateUnused( std::size_t& count );

    bool Deallocate( void* pointer );

    bool Owns( const void* pointer ) const { return FindPool( pointer ); }

private:
    struct Page;

    void ReleasePages();

    template<class Take>
    void* TakeFromPages( Take take );
    bool AddPage( Page* first );
    PoolAllocator* FindPool( const void* pointer ) const;

    std::size_t m_blockSize;
    PageSize m_pageSize;
    Allocator* m_source;
    std::atomic<Page*> m_pages = nullptr; ///< the newest first
};

} // namespace Vorl
