#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <span>

#include <vorl/concurrent/ThreadSlot.h>
#include <vorl/memory/RoundUp.h>

namespace Vorl
{

/// Memory for the data of one frame. Any number of threads take from it, with a lock only when a page is used
/// up, and all of it comes back at once. No destructor runs. For what is small, each thread takes a larger piece at a
/// time, so that they seldom meet.
///
///     const std::span<Math::Matrix4> matrices = memory.AllocateArray<Math::Matrix4>( count );
class ConcurrentPageAllocator
{
public:
    static constexpr std::size_t cPageSize = 512 * 1024;
    static constexpr std::size_t cAlignment = 16;

    ConcurrentPageAllocator() = default;
    ~ConcurrentPageAllocator();

    ConcurrentPageAllocator( const ConcurrentPageAllocator& ) = delete;
    ConcurrentPageAllocator& operator=( const ConcurrentPageAllocator& ) = delete;

    /// What a request takes, so that the next one is aligned.
    static constexpr std::size_t RoundUp( std::size_t size ) { return Vorl::RoundUp( size, cAlignment ); }

    /// Never null: what is larger than a page gets one of its own.
    void* Allocate( std::size_t size );

    /// Room for values that the caller writes.
    template<class T>
    std::span<T> AllocateArray( std::size_t count )
    {
        static_assert( alignof( T ) <= cAlignment && std::is_trivially_destructible_v<T> );
        return { static_cast<T*>( Allocate( count * sizeof( T ) ) ), count };
    }

    /// Takes everything back, while nobody allocates. The pages of the usual size are kept for the next frame.
    void Reset();

private:
    struct alignas( cAlignment ) Page;

    struct alignas( 64 ) Slot
    {
        std::atomic<Page*> piece = nullptr;
    };

    void* AllocateFromPage( std::size_t size );

    /// Puts a page with at least so much room on the list of those in use.
    Page* TakePage( std::size_t size );

    std::array<Slot, cThreadSlots> m_slots;
    std::atomic<Page*> m_current = nullptr;
    std::mutex m_mutex; ///< guards the two lists
    Page* m_used = nullptr;
    Page* m_spare = nullptr;
};

/// Hands out a block that has been measured before, piece by piece: one request to the allocator serves many
/// records.
class FrameBlock
{
public:
    /// What Take takes.
    template<class T>
    static constexpr std::size_t Measure( std::size_t count = 1 )
    {
        return ConcurrentPageAllocator::RoundUp( count * sizeof( T ) );
    }

    FrameBlock( ConcurrentPageAllocator& memory, std::size_t size )
        : m_next( static_cast<std::byte*>( memory.Allocate( size ) ) )
    {
    }

    template<class T>
    T* Take( std::size_t count = 1 )
    {
        T* const taken = reinterpret_cast<T*>( m_next );
        m_next += Measure<T>( count );
        return taken;
    }

private:
    std::byte* m_next;
};

} // namespace Vorl
