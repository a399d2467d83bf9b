#include <vorl/video/VideoDataStream.h>

#include <vorl/io/MemoryStream.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/vfs/VfsStream.h>

namespace Ogre
{

VideoDataStream::VideoDataStream( Vorl::Vfs* vfs, std::string name, bool preload )
    : m_name( std::move( name ) )
{
    if ( !vfs || !vfs->GetDirectoryStructure()->Find( m_name ) )
        throw std::runtime_error( "there is no such file" );
    if ( preload )
    {
        auto copy = Vorl::MakeUnique<Vorl::MemoryStream>();
        if ( vfs->RequestAndWait( m_name, copy.get() ).error != Vorl::VfsError::None )
            throw std::runtime_error( "its file cannot be read" );
        m_stream = std::move( copy );
    }
    else
        m_stream = Vorl::MakeUnique<Vorl::VfsStream>( vfs, m_name );
    m_size = m_stream->Seek( 0, Vorl::SeekOrigin::End );
    seek( 0 );
}

VideoDataStream::~VideoDataStream() = default;

int VideoDataStream::read( void* buffer, int count )
{
    const std::int64_t wanted = std::min<std::int64_t>( count, m_size - m_stream->Tell() );
    return wanted > 0 ? int( m_stream->Read( buffer, wanted ) ) : 0;
}

void VideoDataStream::seek( std::uint64_t position )
{
    m_stream->Seek( std::int64_t( position ), Vorl::SeekOrigin::Start );
}

std::uint64_t VideoDataStream::getPosition()
{
    return m_stream->Tell();
}

} // namespace Ogre
