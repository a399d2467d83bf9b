#include <vorl/ogre/ZizirSeekableStream.h>

#include <vorl/io/SeekableStream.h>

namespace Vorl
{

ZizirSeekableStream::ZizirSeekableStream( const Ogre::String& name, SharedPtr<SeekableStream> stream )
    : DataStream( name )
    , m_stream( std::move( stream ) )
{
    // Some streams learn their size only this way.
    m_stream->Seek( 0, SeekOrigin::End );
    mSize = std::size_t( m_stream->Tell() );
    m_stream->Seek( 0, SeekOrigin::Start );
}

ZizirSeekableStream::~ZizirSeekableStream() = default;

std::size_t ZizirSeekableStream::read( void* buffer, std::size_t count )
{
    return m_stream
               ? std::size_t( std::max<std::int64_t>( m_stream->Read( buffer, std::int64_t( count ) ), 0 ) )
               : 0;
}

void ZizirSeekableStream::skip( long count )
{
    if ( m_stream )
        m_stream->Seek( count, SeekOrigin::Current );
}

void ZizirSeekableStream::seek( std::size_t position )
{
    if ( m_stream )
        m_stream->Seek( std::int64_t( position ), SeekOrigin::Start );
}

std::size_t ZizirSeekableStream::tell() const
{
    return m_stream ? std::size_t( m_stream->Tell() ) : 0;
}

bool ZizirSeekableStream::eof() const
{
    return !m_stream || tell() >= mSize;
}

void ZizirSeekableStream::close()
{
    m_stream = nullptr;
}

} // namespace Vorl
