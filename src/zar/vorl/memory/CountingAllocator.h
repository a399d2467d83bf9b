#pragma once

#include <atomic>

#include <vorl/memory/BlockHeader.h>

namespace Vorl
{

/// Reports counters that went negative: more was given back than handed out.
void CheckCounters( std::int64_t bytesAllocated, std::int32_t allocCount );

/// Counts what another allocator hands out. The size of a block stands in a header before it.
template<class Counted>
class CountingAllocator
{
public:
    template<class... Arguments>
    constexpr explicit CountingAllocator( Arguments... arguments )
        : m_allocator( arguments... )
    {
    }

    void* Allocate( std::size_t size )
    {
        if ( size > std::size_t( -1 ) - sizeof( BlockHeader ) )
            return nullptr;
        auto* header = static_cast<BlockHeader*>( m_allocator.Allocate( size + sizeof( BlockHeader ) ) );
        if ( !header )
            return nullptr;
        header->size = size;
        m_bytesAllocated.fetch_add( size, std::memory_order_relaxed );
        m_allocCount.fetch_add( 1, std::memory_order_relaxed );
        return header + 1;
    }

    /// False when the allocator below refused the block, which is not counted then.
    bool Deallocate( void* pointer )
    {
        BlockHeader* header = static_cast<BlockHeader*>( pointer ) - 1;
        const std::int64_t size = header->size;
        if ( !m_allocator.Deallocate( header ) )
            return false;
        const std::int64_t bytes = m_bytesAllocated.fetch_sub( size, std::memory_order_relaxed ) - size;
        CheckCounters( bytes, m_allocCount.fetch_sub( 1, std::memory_order_relaxed ) - 1 );
        return true;
    }

    bool Owns( const void* pointer ) const
    {
        return m_allocator.Owns( static_cast<const BlockHeader*>( pointer ) - 1 );
    }

    static std::size_t GetSize( const void* pointer )
    {
        return ( static_cast<const BlockHeader*>( pointer ) - 1 )->size;
    }

    std::int64_t GetBytesAllocated() const { return m_bytesAllocated.load( std::memory_order_relaxed ); }

    std::int32_t GetAllocCount() const { return m_allocCount.load( std::memory_order_relaxed ); }

private:
    Counted m_allocator;
    std::atomic<std::int64_t> m_bytesAllocated = 0;
    std::atomic<std::int32_t> m_allocCount = 0;
};

} // namespace Vorl
