#pragma once

#include <bit>
#include <cstdint>

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Blocks of one size from one region, with one bit a block that tells whether it is in use. Only whole
/// groups of 64 blocks are handed out. For one thread at a time.
class BitmappedBlockAllocator
{
public:
    struct Layout
    {
        std::size_t blockSize;
        std::size_t numBlocks;

        /// Whether blocks have room for a request; reports when not.
        bool Fits( std::size_t size ) const;
    };

    /// The region comes from the source and starts as zeros.
    explicit BitmappedBlockAllocator( const Layout& layout, Allocator* source = GetDefaultAllocatorCore() );
    ~BitmappedBlockAllocator();

    BitmappedBlockAllocator( const BitmappedBlockAllocator& ) = delete;
    BitmappedBlockAllocator& operator=( const BitmappedBlockAllocator& ) = delete;

    /// The first free block, or null.
    void* Allocate( std::size_t size, std::size_t alignment = 16 );

    /// Takes a block back; reports and refuses what is no block in use.
    bool Deallocate( void* pointer );

    bool Owns( const void* pointer ) const
    {
        return pointer >= m_heap && pointer < m_heap + m_layout.blockSize * m_layout.numBlocks;
    }

    /// Calls the function with the address of every block in use.
    template<class Function>
    void ForEachBlock( Function function )
    {
        for ( std::size_t word = 0; word < m_layout.numBlocks / 64; ++word )
            for ( std::uint64_t used = m_bitmap[word]; used; used &= used - 1 )
                function( m_heap + ( word * 64 + std::countr_zero( used ) ) * m_layout.blockSize );
    }

private:
    Layout m_layout;
    Allocator* m_source;
    std::uint64_t* m_bitmap; ///< at the start of the region
    std::byte* m_heap;       ///< the first block
};

} // namespace Vorl
