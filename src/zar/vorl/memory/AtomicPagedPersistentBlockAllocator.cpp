#include <vorl/memory/AtomicPagedPersistentBlockAllocator.h>

#include <algorithm>
#include <bit>
#include <new>

#include <vorl/memory/BlockHeader.h>
#include <vorl/memory/PoolAllocator.h>
#include <vorl/memory/VirtualMemory.h>

namespace Vorl
{

namespace
{

/// Blocks start at the start of a cache line, so that no small one lies in two.
constexpr std::size_t cCacheLine = 64;

} // namespace

struct AtomicPagedPersistentBlockAllocator::Page : OpenList::Piece
{
    const AtomicPagedPersistentBlockAllocator* owner;
    Page* next;
    std::size_t number;
    PoolAllocator pool;
};

void AtomicPagedPersistentBlockAllocator::ReleasePages()
{
    for ( Page* page = m_pages; page; )
    {
        Page* next = page->next;
        m_source->Deallocate( page );
        page = next;
    }
}

void* AtomicPagedPersistentBlockAllocator::Allocate()
{
    for ( ;; )
    {
        Page* first = m_pages.load( std::memory_order_acquire );
        auto* page = static_cast<Page*>( m_open.Peek() );
        if ( void* block = page ? AllocateFrom( *page ) : nullptr )
            return block;
        if ( ( page = static_cast<Page*>( m_open.Pop() ) ) )
        {
            if ( void* block = AllocateFrom( *page ) )
            {
                m_open.Add( *page );
                return block;
            }
        }
        // Another thread may have the newest page off the list for a moment.
        else if ( void* block = first ? AllocateFrom( *first ) : nullptr )
            return block;
        else if ( !AddPage( first ) )
            return nullptr;
    }
}

void* AtomicPagedPersistentBlockAllocator::AllocateFrom( Page& page )
{
    auto* block = static_cast<BlockHeader*>( page.pool.Allocate( m_blockSize ) );
    if ( block )
        block->mark = reinterpret_cast<std::uintptr_t>( &page );
    return block;
}

bool AtomicPagedPersistentBlockAllocator::Deallocate( void* pointer )
{
    Page* page = FindPage( pointer );
    if ( !page || !page->pool.Deallocate( pointer ) )
        return false;
    m_open.Add( *page );
    return true;
}

bool AtomicPagedPersistentBlockAllocator::AddPage( Page* first )
{
    const std::size_t number = first ? first->number + 1 : 1;
    const std::size_t numBlocks = m_pageSize( m_blockSize, number ) / m_blockSize;
    const std::size_t alignment =
        std::max( cCacheLine, std::has_single_bit( m_blockSize ) ? m_blockSize : 0 );
    const std::size_t size = sizeof( Page ) + alignment + numBlocks * m_blockSize;
    void* memory = m_source->Allocate( size );
    if ( !memory )
        return false;
    AskForLargePages( { memory, size } );
    auto* page = ::new ( memory ) Page{ {}, this, first, number, {} };
    const auto blocks = ( reinterpret_cast<std::uintptr_t>( page + 1 ) + alignment - 1 ) & -alignment;
    page->pool.Init( reinterpret_cast<void*>( blocks ), m_blockSize, numBlocks );
    // When another thread was faster, its page serves this one too.
    if ( m_pages.compare_exchange_strong( first, page, std::memory_order_acq_rel ) )
        m_open.Add( *page );
    else
        m_source->Deallocate( memory );
    return true;
}

auto AtomicPagedPersistentBlockAllocator::FindPage( const void* pointer ) const -> Page*
{
    const std::uint64_t mark = static_cast<const BlockHeader*>( pointer )->mark;
    if ( mark != POOL_ALLOCATOR_MAGIC_NUMBER )
    {
        auto* page = reinterpret_cast<Page*>( mark );
        return page && page->owner == this ? page : nullptr;
    }
    // It is free already, which its pool will report.
    Page* page = m_pages.load( std::memory_order_acquire );
    while ( page && !page->pool.ContainsPointer( pointer ) )
        page = page->next;
    return page;
}

} // namespace Vorl
