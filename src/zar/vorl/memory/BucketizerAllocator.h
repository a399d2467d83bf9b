#pragma once

#include <algorithm>
#include <array>
#include <utility>

#include <vorl/memory/AtomicPagedPersistentBlockAllocator.h>

namespace Vorl
{

/// Sorts requests of MinSize to MaxSize bytes into classes of Step bytes, each with blocks of its own; a
/// request of another size gets null. The creator tells how large the pages of a class are.
template<std::size_t MinSize, std::size_t MaxSize, std::size_t Step, class Creator>
class BucketizerAllocator
{
public:
    static constexpr std::size_t cClassCount = ( MaxSize + 1 - MinSize ) / Step;

    /// The class that serves a size; cClassCount or more when none does.
    static constexpr std::size_t GetClass( std::size_t size ) { return ( size - MinSize ) / Step; }

    constexpr explicit BucketizerAllocator( Allocator* source )
        : BucketizerAllocator( source, std::make_index_sequence<cClassCount>() )
    {
    }

    void* Allocate( std::size_t size, std::size_t = 16 )
    {
        const std::size_t index = GetClass( size );
        return index < cClassCount ? m_pools[index].Allocate() : nullptr;
    }

    bool Deallocate( void* pointer )
    {
        for ( AtomicPagedPersistentBlockAllocator& pool : m_pools )
            if ( pool.Owns( pointer ) )
                return pool.Deallocate( pointer );
        return false;
    }

    bool Owns( const void* pointer ) const
    {
        return std::any_of(
            m_pools.begin(), m_pools.end(), [pointer]( const auto& pool ) { return pool.Owns( pointer ); } );
    }

private:
    template<std::size_t... Index>
    constexpr BucketizerAllocator( Allocator* source, std::index_sequence<Index...> )
        : m_pools{ AtomicPagedPersistentBlockAllocator(
              MinSize - 1 + ( Index + 1 ) * Step, &Creator::GetPageSize, source )... }
    {
    }

    std::array<AtomicPagedPersistentBlockAllocator, cClassCount> m_pools;
};

/// Page sizes for the heap of one subsystem: 16 KiB first, and 16 KiB more with each further page.
struct MultipoolExponentialBucketizerPagedPoolAllocatorCreator
{
    static constexpr std::size_t GetPageSize( std::size_t, std::size_t pageNumber )
    {
        return std::min<std::size_t>( pageNumber * 16384, 4194304 );
    }
};

} // namespace Vorl
