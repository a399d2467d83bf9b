#include <vorl/io/VirtualStream.h>

#include <algorithm>

#include <vorl/report/Report.h>

namespace Vorl
{

std::int64_t VirtualStream::Read( void* buffer, std::int64_t count )
{
    VORL_ASSERT( count > 0 );
    if ( count <= 0 || m_position < 0 || m_position >= m_size )
        return 0;
    count = std::min( count, m_size - m_position );
    ReadData( buffer, count );
    m_position += count;
    return count;
}

std::int64_t VirtualStream::Seek( std::int64_t offset, SeekOrigin origin )
{
    if ( origin == SeekOrigin::Start )
        m_position = offset;
    else if ( origin == SeekOrigin::Current )
        m_position = std::clamp<std::int64_t>( m_position + offset, 0, m_size );
    else if ( origin == SeekOrigin::End )
        m_position = std::clamp<std::int64_t>( m_size + offset, 0, m_size );
    return m_position == offset ? 0 : 1;
}

} // namespace Vorl
