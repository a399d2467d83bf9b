#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <utility>

#include <vorl/base/Vector.h>

namespace Vorl
{

/// A first-in first-out queue of a fixed size for any number of threads, which sleep while they wait for an element
/// or for room. It allocates only when it is constructed.
///
///     ConcurrentRingBuffer<RenderContext*> free( 6 );
///     RenderContext* context = free.Pop();
///     free.Push( context );
template<class T>
class ConcurrentRingBuffer
{
public:
    explicit ConcurrentRingBuffer( std::size_t count )
        : m_slots( count + 1 )
    {
    }

    /// Waits while the buffer is full.
    void Push( T element )
    {
        std::unique_lock lock( m_mutex );
        m_hasRoom.wait( lock, [this] { return Next( m_tail ) != m_head; } );
        m_slots[m_tail] = std::move( element );
        m_tail = Next( m_tail );
        m_hasElement.notify_one();
    }

    /// Takes the oldest element; waits while there is none.
    T Pop()
    {
        std::unique_lock lock( m_mutex );
        m_hasElement.wait( lock, [this] { return m_head != m_tail; } );
        T element = std::exchange( m_slots[m_head], T() );
        m_head = Next( m_head );
        m_hasRoom.notify_one();
        return element;
    }

    std::uint64_t GetSize() const
    {
        const std::lock_guard lock( m_mutex );
        return ( m_tail + m_slots.size() - m_head ) % m_slots.size();
    }

private:
    std::size_t Next( std::size_t index ) const { return ( index + 1 ) % m_slots.size(); }

    mutable std::mutex m_mutex;
    std::condition_variable m_hasRoom;
    std::condition_variable m_hasElement;
    Vector<T> m_slots; ///< one always stays empty, which tells a full buffer from an empty one
    std::size_t m_head = 0;
    std::size_t m_tail = 0;
};

} // namespace Vorl
