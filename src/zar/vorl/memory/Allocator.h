#pragma once

#include <cstddef>
#include <cstdint>

namespace Vorl
{

/// A piece of memory; callers that only have an address give the size 0.
struct Block
{
    void* pointer = nullptr;
    std::size_t size = 0;
};

/// What a request is for. Allocators accept it and do not read it; a debugger or a profiler does.
struct ErrorLocation
{
    const char* tag = "ZAR general alloc";
    const char* file = nullptr;
    std::int32_t line = 0;
};

/// The interface of every allocator. Blocks are aligned to 16 bytes whatever the hint says; only a
/// LinearAllocator packs them as closely as the hint allows.
class Allocator
{
public:
    virtual ~Allocator() = default;

    /// A block of at least `size` bytes, or null when there is none or the size is 0.
    virtual void* Allocate(
        std::size_t size, std::size_t alignment = 16, const ErrorLocation* info = nullptr ) = 0;

    /// Returns a block to the allocator that gave it; null is ignored.
    virtual void Deallocate( void* pointer ) = 0;

    /// Whether the block lies in memory of this allocator.
    virtual bool Owns( Block block ) const = 0;
};

/// The handle to the process's one heap. All objects of this class are the same: what one allocated,
/// any other frees, so it can be kept by value and copied freely. Global `new` is the same heap. An alignment
/// above 16 bytes is honoured here.
class AllocatorCore final : public Allocator
{
public:
    void* Allocate(
        std::size_t size, std::size_t alignment = 16, const ErrorLocation* info = nullptr ) override;
    void Deallocate( void* pointer ) override;
    bool Owns( Block block ) const override;
};

/// The process-wide core, alive from before the first static object to after the last.
AllocatorCore* GetDefaultAllocatorCore();

/// Memory from the C library's heap; the alignment is a power of two.
void* AlignedAllocate( std::size_t size, std::size_t alignment );
void AlignedDeallocate( void* pointer );

} // namespace Vorl
