#include <vorl/scene/ConcurrentPageAllocator.h>

#include <utility>

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// A page, or a thread's piece of one.
struct ConcurrentPageAllocator::Page
{
    Page* next;
    std::size_t capacity;
    std::atomic<std::size_t> taken; ///< more than there is, once something has found no room

    std::byte* GetStart() { return reinterpret_cast<std::byte*>( this + 1 ); }

    /// Null when there is no room.
    std::byte* Take( std::size_t size )
    {
        const std::size_t offset = taken.fetch_add( size, std::memory_order_relaxed );
        return offset + size <= capacity ? GetStart() + offset : nullptr;
    }
};

ConcurrentPageAllocator::~ConcurrentPageAllocator()
{
    Reset();
    while ( m_spare )
        GetDefaultAllocatorCore()->Deallocate( std::exchange( m_spare, m_spare->next ) );
}

void* ConcurrentPageAllocator::Allocate( std::size_t size )
{
    constexpr std::size_t cPieceSize = 16 * 1024, cLargestOfPiece = cPieceSize / 8;
    size = RoundUp( size );
    if ( size > cLargestOfPiece )
        return AllocateFromPage( size );
    std::atomic<Page*>& piece = m_slots[GetThreadSlot()].piece;
    if ( Page* const present = piece.load( std::memory_order_acquire ) )
        if ( void* const memory = present->Take( size ) )
            return memory;
    Page* const fresh =
        ::new ( AllocateFromPage( cPieceSize ) ) Page{ nullptr, cPieceSize - sizeof( Page ), size };
    piece.store( fresh, std::memory_order_release );
    return fresh->GetStart();
}

void* ConcurrentPageAllocator::AllocateFromPage( std::size_t size )
{
    if ( size > cPageSize )
    {
        const std::lock_guard lock( m_mutex );
        return TakePage( size )->GetStart();
    }
    for ( ;; )
    {
        Page* const page = m_current.load( std::memory_order_acquire );
        if ( void* const memory = page ? page->Take( size ) : nullptr )
            return memory;
        const std::lock_guard lock( m_mutex );
        if ( m_current == page )
            m_current = TakePage( cPageSize );
    }
}

ConcurrentPageAllocator::Page* ConcurrentPageAllocator::TakePage( std::size_t size )
{
    void* const memory = size == cPageSize && m_spare
                             ? std::exchange( m_spare, m_spare->next )
                             : GetDefaultAllocatorCore()->Allocate( sizeof( Page ) + size );
    if ( !memory )
        throw std::bad_alloc();
    return m_used = ::new ( memory ) Page{ m_used, size, 0 };
}

void ConcurrentPageAllocator::Reset()
{
    for ( Slot& slot : m_slots )
        slot.piece = nullptr;
    m_current = nullptr;
    while ( m_used )
    {
        Page* const page = std::exchange( m_used, m_used->next );
        if ( page->capacity == cPageSize )
            page->next = std::exchange( m_spare, page );
        else
            GetDefaultAllocatorCore()->Deallocate( page );
    }
}

} // namespace Vorl
