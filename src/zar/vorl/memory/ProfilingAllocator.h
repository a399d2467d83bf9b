#pragma once

#include <algorithm>
#include <array>
#include <mutex>
#include <vector>

#include <vorl/memory/Allocator.h>
#include <vorl/memory/DebugAllocator.h>

namespace Vorl
{

/// What an allocator has handed out and not got back, at one moment.
struct AllocatorStats
{
    struct Entry
    {
        std::uint32_t lowerBound = 0; ///< the smallest size counted here
        std::uint32_t count = 0;
    };

    /// Live blocks by size, in steps of 32 bytes; the last entry counts every larger one too.
    std::array<Entry, 256> histogram;
    std::uint64_t totalBytes = 0; ///< as requested
    std::uint64_t heapBytes = 0;  ///< taken from the C library's heap, unused pages included
    std::uint32_t totalBlocks = 0;
    std::uint32_t heapBlocks = 0;
    const char* name = ""; ///< the caller's to set

    static constexpr std::size_t GetIndex( std::size_t size )
    {
        return std::min<std::size_t>( size / 32, 255 );
    }
};

/// An allocator that keeps statistics under a name.
class ProfilingAllocator : public Allocator
{
public:
    constexpr explicit ProfilingAllocator( const char* name )
        : m_name( name )
    {
    }

    const char* GetName() const { return m_name; }

    virtual void GetStats( AllocatorStats& stats ) const = 0;

private:
    const char* m_name;
};

/// The live profiling allocators of the process, the global one first. A display of the statistics holds
/// the mutex while it walks them.
struct ProfilingAllocatorList
{
    std::mutex mutex;
    std::vector<ProfilingAllocator*, DebugAllocator<ProfilingAllocator*>> allocators;
};

ProfilingAllocatorList& GetProfilingAllocatorList();

void RegisterProfilingAllocator( ProfilingAllocator* allocator );
void UnregisterProfilingAllocator( ProfilingAllocator* allocator );

} // namespace Vorl
