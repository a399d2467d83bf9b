#pragma once

#include <vorl/memory/BitmappedBlockAllocator.h>
#include <vorl/memory/PagedAllocator.h>

namespace Vorl
{

/// Any number of blocks of one size, the first free one first: for the many small records of one kind that
/// a store keeps. For one thread at a time.
class PagedBlockAllocator : public PagedAllocator<BitmappedBlockAllocator>
{
public:
    /// A page holds the next multiple of 64 blocks.
    explicit PagedBlockAllocator( std::size_t blockSize = 32, std::size_t blocksPerPage = 128,
        Allocator* source = GetDefaultAllocatorCore() )
        : PagedAllocator( { blockSize, ( blocksPerPage + 63 ) / 64 * 64 }, source )
    {
    }

    /// Calls the function with the address of every block in use, for example to destroy what is there.
    template<class Function>
    void ForEachBlock( Function function )
    {
        ForEachPage( [&]( BitmappedBlockAllocator& page ) { page.ForEachBlock( function ); } );
    }
};

} // namespace Vorl
