#include <vorl/io/ReadFwdCachedStream.h>

#include <algorithm>
#include <cstring>

namespace Vorl
{

ReadFwdCachedStream::ReadFwdCachedStream( SeekableStream* source, std::size_t capacity )
    : m_source( source )
    , m_cache( capacity )
{
}

std::int64_t ReadFwdCachedStream::Read( void* buffer, std::int64_t count )
{
    if ( count <= 0 )
        return 0;
    const std::int64_t capacity = std::int64_t( m_cache.size() );
    if ( count > capacity )
    {
        m_valid = 0;
        return m_source->Read( buffer, count );
    }
    const std::int64_t position = m_source->Tell();
    if ( position >= m_start && position + count <= m_start + m_valid )
    {
        std::memcpy( buffer, m_cache.data() + ( position - m_start ), std::size_t( count ) );
        m_source->Seek( count, SeekOrigin::Current );
        return count;
    }
    m_start = position;
    m_valid = std::max<std::int64_t>( m_source->Read( m_cache.data(), capacity ), 0 );
    count = std::min( count, m_valid );
    std::memcpy( buffer, m_cache.data(), std::size_t( count ) );
    m_source->Seek( m_start + count, SeekOrigin::Start );
    return count;
}

std::int64_t ReadFwdCachedStream::Write( const void* buffer, std::int64_t count )
{
    m_valid = 0;
    return m_source->Write( buffer, count );
}

} // namespace Vorl
