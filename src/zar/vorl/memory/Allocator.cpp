#include <vorl/memory/Allocator.h>

#include <cstdlib>

#include <malloc.h>

#include <vorl/memory/GlobalAllocator.h>

namespace Vorl
{

namespace
{

constinit Undestroyed<AllocatorCore> gDefaultAllocatorCore;

/// The C library would soon give large blocks back to the system, which hands their memory out again page by page:
/// that takes longer than most of what is done with them. So it keeps some for the next that asks.
[[maybe_unused]] const bool gKeepsMemory =
    mallopt( M_MMAP_THRESHOLD, 16 << 20 ) && mallopt( M_TRIM_THRESHOLD, 64 << 20 );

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
