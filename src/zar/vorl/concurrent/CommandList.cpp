#include <vorl/concurrent/CommandList.h>

#include <algorithm>

#include <vorl/concurrent/Executor.h>
#include <vorl/memory/Allocator.h>

namespace Vorl
{

struct CommandListBase::Block
{
    static constexpr std::size_t cSize = 128 * 1024;

    Block* next; ///< the one before, and while the commands are played the one after
    std::size_t capacity;
    std::atomic<std::size_t> reserved; ///< more than there is, once something has found no room
    std::size_t filled = 0;            ///< what holds commands then

    std::byte* GetStart() { return reinterpret_cast<std::byte*>( this + 1 ); }

    std::byte* GetEnd() { return GetStart() + ( reserved <= capacity ? reserved.load() : filled ); }
};

/// Blocks that nobody records in any more, from the oldest to the newest.
class CommandListBase::BlockChain
{
public:
    explicit BlockChain( Block* newest )
    {
        while ( newest )
        {
            Block* const before = std::exchange( newest->next, m_oldest );
            m_oldest = std::exchange( newest, before );
        }
        m_position = m_oldest ? m_oldest->GetStart() : nullptr;
    }

    ~BlockChain() { PlayRest( nullptr ); }

    bool IsEmpty() const { return !m_oldest; }

    /// Plays the commands from the present one on. After one that has thrown it can be called again.
    void PlayRest( void* target )
    {
        while ( m_oldest )
        {
            while ( m_position != m_oldest->GetEnd() )
            {
                Header* const header = reinterpret_cast<Header*>( m_position );
                m_position += header->size;
                if ( header->play )
                    header->play( header + 1, target );
            }
            Block* const done = std::exchange( m_oldest, m_oldest->next );
            m_position = m_oldest ? m_oldest->GetStart() : nullptr;
            GetDefaultAllocatorCore()->Deallocate( done );
        }
    }

private:
    Block* m_oldest = nullptr;
    std::byte* m_position; ///< of the next command
};

CommandListBase::~CommandListBase()
{
    const BlockChain unplayed( m_newest );
}

CommandListBase::Header* CommandListBase::Allocate( std::size_t size )
{
    size = ( sizeof( Header ) + size + alignof( Header ) - 1 ) / alignof( Header ) * alignof( Header );
    const auto makeHeader = [size]( std::byte* place ) { return ::new ( place ) Header{ size, nullptr }; };

    Block* newest = m_newest.load( std::memory_order_acquire );
    for ( ;; )
    {
        if ( newest )
        {
            const std::size_t offset = newest->reserved.fetch_add( size, std::memory_order_relaxed );
            if ( offset + size <= newest->capacity )
                return makeHeader( newest->GetStart() + offset );
            if ( offset <= newest->capacity )
                newest->filled = offset; // only one thread comes here
        }
        // Older blocks are left alone even if they have room, so that the commands stay in order.
        const std::size_t capacity = std::max( Block::cSize - sizeof( Block ), size );
        void* const memory = GetDefaultAllocatorCore()->Allocate( sizeof( Block ) + capacity );
        if ( !memory )
            throw std::bad_alloc();
        Block* const block = ::new ( memory ) Block{ newest, capacity, size };
        if ( m_newest.compare_exchange_strong( newest, block, std::memory_order_acq_rel ) )
            return makeHeader( block->GetStart() );
        GetDefaultAllocatorCore()->Deallocate( memory );
    }
}

void CommandListBase::PlayAll( void* target )
{
    // Commands may record further ones, which have a chain of their own.
    while ( Block* const newest = m_newest.exchange( nullptr, std::memory_order_acquire ) )
        for ( BlockChain chain( newest ); !chain.IsEmpty(); )
            GetInlineExecutor().Submit( [&] { chain.PlayRest( target ); } ); // which reports what they throw
}

} // namespace Vorl
