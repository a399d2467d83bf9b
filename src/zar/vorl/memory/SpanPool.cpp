#include <vorl/memory/SpanPool.h>

#include <algorithm>
#include <bit>
#include <new>

namespace Vorl
{

/// The record of a span. It lies among the blocks, in each span at another place: at the same one all records
/// would compete for the same few lines of the processor's caches.
struct alignas( 64 ) SpanPool::Span : OpenList::Piece
{
    static std::size_t GetOffset( const void* address )
    {
        return reinterpret_cast<std::uintptr_t>( address ) % cSpanSize;
    }

    static Span* Of( void* address )
    {
        const std::size_t number = reinterpret_cast<std::uintptr_t>( address ) / cSpanSize;
        return reinterpret_cast<Span*>( GetStart( address ) + number % 199 * sizeof( Span ) );
    }

    static std::byte* GetStart( void* address )
    {
        return static_cast<std::byte*>( address ) - GetOffset( address );
    }

    void Open() { home.load( std::memory_order_relaxed )->Add( *this ); }

    std::atomic<Home*> home; ///< of the thread that took blocks last
    std::atomic<std::uint64_t> free[cSpanSize / 32 / 64] = {};
};

void SpanPool::AddSpan( void* memory, unsigned thread )
{
    auto* span = ::new ( Span::Of( memory ) ) Span{ {}, &m_homes[thread % cHomeCount] };
    const std::size_t record = Span::GetOffset( span );
    std::uint64_t free[std::extent_v<decltype( Span::free )>] = {};
    for ( std::size_t index = 0, begin = 0; begin + m_blockSize <= cSpanSize; ++index, begin += m_blockSize )
        if ( begin + m_blockSize <= record || begin >= record + sizeof( Span ) )
            free[index / 64] |= std::uint64_t( 1 ) << index % 64;
    std::copy( std::begin( free ), std::end( free ), span->free );
    span->Open();
}

void SpanPool::Give( std::span<BlockHeader* const> blocks )
{
    for ( BlockHeader* block : blocks )
    {
        Span& span = *Span::Of( block );
        const std::size_t index = Span::GetOffset( block ) * m_reciprocal >> 32;
        span.free[index / 64].fetch_or( std::uint64_t( 1 ) << index % 64 );
        span.Open();
    }
}

SpanPool::Span* SpanPool::TakeSpan( unsigned thread )
{
    for ( unsigned other = 0; other < cHomeCount; ++other )
        if ( auto* span = static_cast<Span*>( m_homes[( thread + other ) % cHomeCount].Pop() ) )
        {
            span->home.store( &m_homes[thread % cHomeCount], std::memory_order_relaxed );
            return span;
        }
    return nullptr;
}

std::size_t SpanPool::Take( BlockHeader** blocks, unsigned thread )
{
    std::size_t count = 0;
    while ( Span* span = TakeSpan( thread ) )
        for ( std::size_t word = 0; word < std::size( span->free ); ++word )
        {
            if ( span->free[word].load() == 0 )
                continue;
            for ( std::uint64_t bits = span->free[word].exchange( 0 ); bits; bits &= bits - 1 )
            {
                std::byte* block =
                    Span::GetStart( span ) + ( word * 64 + std::countr_zero( bits ) ) * m_blockSize;
                __builtin_prefetch( block, 1 );
                blocks[count++] = reinterpret_cast<BlockHeader*>( block );
            }
            if ( count >= cBatchSize )
            {
                span->Open();
                return count;
            }
        }
    return count;
}

} // namespace Vorl
