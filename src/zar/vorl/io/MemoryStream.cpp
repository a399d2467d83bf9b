#include <vorl/io/MemoryStream.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include <vorl/memory/StlAllocatorProxy.h>

namespace Vorl
{

MemoryStream::MemoryStream()
{
    Reserve( 16 );
}

MemoryStream::MemoryStream( SeekableStream& source )
{
    Resize( source.GetSize() );
    if ( m_size > 0 )
        source.Read( m_data, m_size );
}

MemoryStream::MemoryStream( MemoryStream&& other ) noexcept
    : m_data( std::exchange( other.m_data, nullptr ) )
    , m_position( std::exchange( other.m_position, 0 ) )
    , m_size( std::exchange( other.m_size, 0 ) )
    , m_capacity( std::exchange( other.m_capacity, 0 ) )
{
}

MemoryStream& MemoryStream::operator=( MemoryStream&& other ) noexcept
{
    MemoryStream taken( std::move( other ) );
    std::swap( m_data, taken.m_data );
    std::swap( m_position, taken.m_position );
    std::swap( m_size, taken.m_size );
    std::swap( m_capacity, taken.m_capacity );
    return *this;
}

MemoryStream::~MemoryStream()
{
    GetDefaultAllocatorCore()->Deallocate( m_data );
}

std::int64_t MemoryStream::Read( void* buffer, std::int64_t count )
{
    count = std::min( count, m_size - m_position );
    if ( count <= 0 )
        return 0;
    std::memcpy( buffer, m_data + m_position, std::size_t( count ) );
    m_position += count;
    return count;
}

std::int64_t MemoryStream::Write( const void* buffer, std::int64_t count )
{
    if ( count <= 0 )
        return 0;
    const std::int64_t end = m_position + count;
    if ( end > m_capacity )
    {
        // Half as much again each time; from less than 2 bytes that would lead nowhere.
        std::int64_t capacity = m_capacity < 2 ? end : m_capacity;
        while ( capacity < end )
            capacity = std::int64_t( float( capacity ) * 1.5f );
        Reserve( capacity );
    }
    std::memcpy( m_data + m_position, buffer, std::size_t( count ) );
    m_size = std::max( m_size, end );
    m_position = end;
    return count;
}

std::int64_t MemoryStream::Seek( std::int64_t offset, SeekOrigin origin )
{
    if ( origin == SeekOrigin::Current )
        offset = m_position + offset;
    else if ( origin == SeekOrigin::End )
        offset = m_size - offset;
    m_position = std::clamp<std::int64_t>( offset, 0, m_size );
    return m_position;
}

void MemoryStream::Reserve( std::int64_t capacity )
{
    if ( capacity <= m_capacity )
        return;
    StlAllocatorProxy<char> allocator;
    char* data = allocator.allocate( std::size_t( capacity ) );
    if ( m_size > 0 )
        std::memcpy( data, m_data, std::size_t( m_size ) );
    std::memset( data + m_size, 0, std::size_t( capacity - m_size ) );
    if ( m_data )
        allocator.deallocate( m_data, std::size_t( m_capacity ) );
    m_data = data;
    m_capacity = capacity;
}

void MemoryStream::Resize( std::int64_t size )
{
    Reserve( size );
    m_size = std::max<std::int64_t>( size, 0 );
    m_position = std::min( m_position, m_size );
}

void MemoryStream::Clear()
{
    m_size = 0;
    m_position = 0;
}

} // namespace Vorl
