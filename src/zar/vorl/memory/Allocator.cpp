#include <vorl/memory/Allocator.h>

#include <cstdlib>

#include <vorl/memory/GlobalAllocator.h>

namespace Vorl
{

namespace
{

constinit Undestroyed<AllocatorCore> gDefaultAllocatorCore;

} // namespace

AllocatorCore* GetDefaultAllocatorCore()
{
    return &gDefaultAllocatorCore.object;
}

void* AllocatorCore::Allocate( std::size_t size, std::size_t alignment, const ErrorLocation* )
{
    return GetGlobalAllocator().Allocate( size, alignment );
}

void AllocatorCore::Deallocate( void* pointer )
{
    GetGlobalAllocator().Deallocate( pointer );
}

bool AllocatorCore::Owns( Block block ) const
{
    return GetGlobalAllocator().Owns( block );
}

void* AlignedAllocate( std::size_t size, std::size_t alignment )
{
    if ( alignment <= alignof( std::max_align_t ) )
        return std::malloc( size );
    void* memory = nullptr;
    return posix_memalign( &memory, alignment, size ) == 0 ? memory : nullptr;
}

void AlignedDeallocate( void* pointer )
{
    std::free( pointer );
}

} // namespace Vorl
