#pragma once

#include <mutex>

#include <vorl/base/Vector.h>
#include <vorl/io/MemoryStream.h>

namespace Vorl
{

/// Keeps the memory that files were read into for the next ones, on any thread.
class FileBuffers
{
public:
    explicit FileBuffers( std::size_t mostKept )
        : m_mostKept( mostKept )
    {
    }

    /// An empty one.
    MemoryStream Take()
    {
        const std::lock_guard lock( m_mutex );
        if ( m_buffers.empty() )
            return {};
        MemoryStream buffer = std::move( m_buffers.back() );
        m_buffers.pop_back();
        return buffer;
    }

    void Return( MemoryStream&& buffer )
    {
        buffer.Clear();
        const std::lock_guard lock( m_mutex );
        if ( m_buffers.size() < m_mostKept && buffer.GetCapacity() <= cLargestKept )
            m_buffers.push_back( std::move( buffer ) );
    }

private:
    static constexpr std::int64_t cLargestKept = 1024 * 1024;

    const std::size_t m_mostKept;
    std::mutex m_mutex;
    Vector<MemoryStream> m_buffers;
};

} // namespace Vorl
