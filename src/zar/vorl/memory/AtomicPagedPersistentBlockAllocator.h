#pragma once

#include <atomic>
#include <type_traits>

#include <vorl/memory/Allocator.h>
#include <vorl/memory/OpenList.h>

namespace Vorl
{

class PoolAllocator;

/// Blocks of one size from pools that are added when all others are used up and stay until the end. For
/// any number of threads at once, without a lock, and in constant time: a block begins with a BlockHeader,
/// whose mark leads to its page and is not the user's. Blocks whose size is a power of two are aligned to it.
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

    bool Deallocate( void* pointer );

    /// For blocks of any allocator of this kind, and for others whose mark is 0.
    bool Owns( const void* pointer ) const { return FindPage( pointer ); }

private:
    struct Page;

    void ReleasePages();

    void* AllocateFrom( Page& page );
    bool AddPage( Page* first );
    Page* FindPage( const void* pointer ) const;

    std::size_t m_blockSize;
    PageSize m_pageSize;
    Allocator* m_source;
    std::atomic<Page*> m_pages = nullptr; ///< the newest first
    OpenList m_open;
};

} // namespace Vorl
