#include <vorl/memory/Allocator.h>

#include <cstdlib>

namespace Vorl
{

namespace
{

constinit AllocatorCore gDefaultCore;

} // namespace

void* AlignedAllocate( std::size_t size, std::size_t alignment )
{
    void* memory = nullptr;
    if ( alignment < sizeof( void* ) )
        alignment = sizeof( void* );
    return posix_memalign( &memory, alignment, size ) == 0 ? memory : nullptr;
}

void AlignedDeallocate( void* pointer )
{
    std::free( pointer );
}

void* AllocatorCore::Allocate( std::size_t size, std::size_t, const ErrorLocation* )
{
    return size ? std::malloc( size ) : nullptr;
}

void AllocatorCore::Deallocate( void* pointer )
{
    std::free( pointer );
}

bool AllocatorCore::Owns( Block block ) const
{
    return block.pointer;
}

AllocatorCore* GetDefaultAllocatorCore()
{
    return &gDefaultCore;
}

} // namespace Vorl
