#pragma once

#include <array>

#include <vorl/report/Report.h>

namespace Vorl
{

/// A streamed source takes turns with so many buffers.
inline constexpr std::size_t BUFFERS_COUNT = 2;

/// The indices of a stream's buffers that are at one stage, the oldest first.
class BufferIndexFifo
{
public:
    std::size_t GetCount() const { return m_count; }

    bool IsEmpty() const { return m_count == 0; }

    void Clear() { m_count = 0; }

    void Push( std::size_t index )
    {
        if ( m_count == BUFFERS_COUNT )
            VORL_ASSERT( !"FIFO overload!" );
        else
            m_slots[( m_head + m_count++ ) % BUFFERS_COUNT] = index;
    }

    /// It is not empty.
    std::size_t Pop()
    {
        --m_count;
        return m_slots[m_head++ % BUFFERS_COUNT];
    }

private:
    std::array<std::size_t, BUFFERS_COUNT> m_slots{};
    std::size_t m_head = 0;
    std::size_t m_count = 0;
};

} // namespace Vorl
