#include <vorl/vfs/VfsStream.h>

#include <algorithm>

#include <vorl/io/Path.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

VfsStream::VfsStream( Vfs* vfs, UtfStringView path, std::int64_t fileSize )
    : m_path( ToNativePath( path ) )
    , m_vfs( vfs )
    , m_fileSize( fileSize )
{
}

std::int64_t VfsStream::Read( void* buffer, std::int64_t count )
{
    if ( count <= 0 || m_position < 0 )
        return 0;
    const auto bytes = std::int64_t( m_vfs->ReadAndWait( m_path, buffer, count, m_position ).bytesRead );
    m_position += bytes;
    return bytes;
}

std::int64_t VfsStream::Write( const void*, std::int64_t )
{
    VORL_ASSERT( false );
    return 0;
}

std::int64_t VfsStream::Seek( std::int64_t offset, SeekOrigin origin )
{
    if ( origin == SeekOrigin::Start )
        m_position = offset;
    else if ( origin == SeekOrigin::Current )
        m_position = std::max<std::int64_t>( 0, m_position + offset );
    else if ( origin == SeekOrigin::End )
    {
        if ( m_fileSize == 0 )
        {
            const ProfilerScope zone( "GetFileMetadata" );
            const SharedPtr<const VfsDirView> files = m_vfs->GetDirectoryStructure();
            if ( const VfsFileMetaData* record = files->Find( m_path ) )
                m_fileSize = std::int64_t( record->size );
            else
                Assert( Message( "Unable to read ", m_path.View() ) );
        }
        m_position = m_fileSize;
    }
    return m_position;
}

std::int64_t VfsStream::GetSize()
{
    VORL_ASSERT( false );
    return m_fileSize;
}

} // namespace Vorl
