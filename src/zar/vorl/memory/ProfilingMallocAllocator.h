#pragma once

#include <vorl/memory/CountingAllocator.h>
#include <vorl/memory/MallocAllocator.h>
#include <vorl/memory/ProfilingAllocator.h>

namespace Vorl
{

/// The C library's heap, counted: where a profiling allocator takes its pages and large blocks from.
class ProfilingMallocAllocator final : public ProfilingAllocator
{
public:
    constexpr ProfilingMallocAllocator()
        : ProfilingAllocator( "profiling_malloc" )
    {
    }

    void* Allocate( std::size_t size, std::size_t = 16, const ErrorLocation* = nullptr ) override
    {
        return m_heap.Allocate( size );
    }

    void Deallocate( void* pointer ) override
    {
        if ( pointer )
            m_heap.Deallocate( pointer );
    }

    bool Owns( Block ) const override { return true; }

    void GetStats( AllocatorStats& stats ) const override
    {
        stats.totalBytes = stats.heapBytes = m_heap.GetBytesAllocated();
        stats.totalBlocks = stats.heapBlocks = m_heap.GetAllocCount();
    }

private:
    CountingAllocator<MallocAllocator> m_heap;
};

} // namespace Vorl
