#pragma once

#include <vorl/memory/BucketizerAllocator.h>
#include <vorl/memory/FallbackAllocator.h>
#include <vorl/memory/ProfilingMallocAllocator.h>
#include <vorl/memory/WrappedAllocator.h>

namespace Vorl
{

/// The heap of one subsystem, listed with the memory statistics under its name. Small blocks come from
/// pools of its own, larger ones from the C library's heap. Any thread may use it; no block of it may be in
/// use when it is destroyed.
class ProfilingPolymorphicAllocator final : public ProfilingAllocator
{
public:
    /// The name is kept by its address.
    explicit ProfilingPolymorphicAllocator( const char* name );
    ~ProfilingPolymorphicAllocator() override;

    ProfilingPolymorphicAllocator( const ProfilingPolymorphicAllocator& ) = delete;
    ProfilingPolymorphicAllocator& operator=( const ProfilingPolymorphicAllocator& ) = delete;

    void* Allocate(
        std::size_t size, std::size_t alignment = 16, const ErrorLocation* info = nullptr ) override;
    void Deallocate( void* pointer ) override;

    /// The C library's heap claims whatever the pools do not.
    bool Owns( Block ) const override { return true; }

    void GetStats( AllocatorStats& stats ) const override;

private:
    using SmallBlocks =
        BucketizerAllocator<1, 256, 32, MultipoolExponentialBucketizerPagedPoolAllocatorCreator>;

    /// Their mark tells the pools that they are none of theirs.
    struct LargeBlocks : WrappedAllocator
    {
        using WrappedAllocator::WrappedAllocator;

        void* Allocate( std::size_t size, std::size_t alignment )
        {
            auto* block = static_cast<BlockHeader*>( WrappedAllocator::Allocate( size, alignment ) );
            if ( block )
                block->mark = 0;
            return block;
        }
    };

    ProfilingMallocAllocator m_malloc;
    CountingAllocator<FallbackAllocator<SmallBlocks, LargeBlocks>> m_blocks;
    std::array<std::atomic<std::int32_t>, 256> m_histogram{};
};

} // namespace Vorl
