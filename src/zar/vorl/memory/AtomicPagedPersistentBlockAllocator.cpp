#include <vorl/memory/AtomicPagedPersistentBlockAllocator.h>

#include <new>

#include <vorl/memory/PoolAllocator.h>

namespace Vorl
{

namespace
{

/// Blocks start at the start of a cache line, so that no small one lies in two.
constexpr std::size_t cCacheLine = 64;

} // namespace

struct AtomicPagedPersistentBlockAllocator::Page
{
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
    return TakeFromPages( [this]( PoolAllocator& pool ) { return pool.Allocate( m_blockSize ); } );
}

void* AtomicPagedPersistentBlockAllocator::AllocateUnused( std::size_t& count )
{
    const std::size_t wanted = count;
    return TakeFromPages(
        [wanted, &count]( PoolAllocator& pool )
        {
            count = wanted;
            return pool.AllocateUnused( count );
        } );
}

bool AtomicPagedPersistentBlockAllocator::Deallocate( void* pointer )
{
    PoolAllocator* pool = FindPool( pointer );
    return pool && pool->Deallocate( pointer );
}

template<class Take>
void* AtomicPagedPersistentBlockAllocator::TakeFromPages( Take take )
{
    for ( ;; )
    {
        Page* first = m_pages.load( std::memory_order_acquire );
        for ( Page* page = first; page; page = page->next )
            if ( void* block = take( page->pool ) )
                return block;
        if ( !AddPage( first ) )
            return nullptr;
    }
}

bool AtomicPagedPersistentBlockAllocator::AddPage( Page* first )
{
    const std::size_t number = first ? first->number + 1 : 1;
    const std::size_t numBlocks = m_pageSize( m_blockSize, number ) / m_blockSize;
    void* memory = m_source->Allocate( sizeof( Page ) + cCacheLine + numBlocks * m_blockSize );
    if ( !memory )
        return false;
    auto* page = ::new ( memory ) Page{ first, number, {} };
    const auto blocks = ( reinterpret_cast<std::uintptr_t>( page + 1 ) + cCacheLine - 1 ) & -cCacheLine;
    page->pool.Init( reinterpret_cast<void*>( blocks ), m_blockSize, numBlocks );
    // When another thread was faster, its page serves this one too.
    if ( !m_pages.compare_exchange_strong( first, page, std::memory_order_acq_rel ) )
        m_source->Deallocate( memory );
    return true;
}

PoolAllocator* AtomicPagedPersistentBlockAllocator::FindPool( const void* pointer ) const
{
    for ( Page* page = m_pages.load( std::memory_order_acquire ); page; page = page->next )
        if ( page->pool.ContainsPointer( pointer ) )
            return &page->pool;
    return nullptr;
}

} // namespace Vorl
