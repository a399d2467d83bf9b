#pragma once

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Blocks straight from the C library's heap, uncounted.
class MallocAllocator
{
public:
    void* Allocate( std::size_t size, std::size_t alignment = 16 )
    {
        return AlignedAllocate( size, alignment < 16 ? 16 : alignment );
    }

    bool Deallocate( void* pointer )
    {
        AlignedDeallocate( pointer );
        return true;
    }

    bool Owns( const void* ) const { return true; }
};

} // namespace Vorl
