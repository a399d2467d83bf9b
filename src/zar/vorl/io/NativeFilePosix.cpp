#include <vorl/io/NativeFilePosix.h>

#include <cerrno>

#include <stdio_ext.h>
#include <sys/stat.h>

#include <vorl/io/Path.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{
namespace
{

const char* GetModeText( FileMode mode )
{
    switch ( mode )
    {
    case FileMode::Read:
        return "rb";
    case FileMode::Write:
        return "wb";
    case FileMode::Update:
        return "r+b";
    default:
        return "w+b";
    }
}

/// The C library opens a directory for reading and fails only later.
bool IsDirectory( std::FILE* file )
{
    struct stat status;
    return fstat( fileno( file ), &status ) == 0 && S_ISDIR( status.st_mode );
}

} // namespace

NativeFilePosix::~NativeFilePosix()
{
    Close();
}

int NativeFilePosix::Open( UtfStringView path, FileMode mode )
{
    Close();
    const char* modeText = GetModeText( mode );
    // "e": programs that this one starts do not get the file.
    m_file = std::fopen( ToSystemPath( path ).c_str(), Message( modeText, 'e' ) );
    if ( m_file && IsDirectory( m_file ) )
    {
        Close();
        errno = EISDIR;
    }
    if ( m_file )
        return 1;
    const int reason = errno;
    if ( IsLoggingEnabled() )
        LogWithLocation( Message( "Failed to open file: `", path, "` in mode: `", modeText, "`" ) );
    errno = reason;
    return -1;
}

int NativeFilePosix::Close()
{
    if ( !m_file )
        return -1;
    std::FILE* file = m_file;
    m_file = nullptr;
    m_transfer = Transfer::None;
    const bool hasFailed = __fwritable( file ) && std::ferror( file );
    return std::fclose( file ) == 0 && !hasFailed ? 1 : -1;
}

std::int64_t NativeFilePosix::Read( void* buffer, std::int64_t count )
{
    if ( !m_file || count <= 0 || !__freadable( m_file ) )
        return 0;
    TurnTo( Transfer::Reading );
    return std::int64_t( std::fread( buffer, 1, std::size_t( count ), m_file ) );
}

std::int64_t NativeFilePosix::Write( const void* buffer, std::int64_t count )
{
    if ( !m_file || count <= 0 )
        return 0;
    TurnTo( Transfer::Writing );
    return std::int64_t( std::fwrite( buffer, 1, std::size_t( count ), m_file ) );
}

std::int64_t NativeFilePosix::Seek( std::int64_t offset, SeekOrigin origin )
{
    if ( !m_file )
        return -1;
    const int whence = origin == SeekOrigin::Current ? SEEK_CUR
                       : origin == SeekOrigin::End   ? SEEK_END
                                                     : SEEK_SET;
    if ( fseeko( m_file, offset, whence ) != 0 )
        return Tell();
    m_transfer = Transfer::None;
    return offset;
}

std::int64_t NativeFilePosix::Tell()
{
    return m_file ? ftello( m_file ) : -1;
}

std::int64_t NativeFilePosix::GetSize()
{
    const std::int64_t position = Tell();
    Seek( 0, SeekOrigin::End );
    const std::int64_t size = Tell();
    Seek( position, SeekOrigin::Start );
    return size;
}

int NativeFilePosix::Flush()
{
    if ( !m_file )
        return -1;
    std::fflush( m_file );
    return std::ferror( m_file ) ? -1 : 1;
}

void NativeFilePosix::TurnTo( Transfer transfer )
{
    if ( m_transfer != Transfer::None && m_transfer != transfer )
        fseeko( m_file, 0, SEEK_CUR );
    m_transfer = transfer;
}

} // namespace Vorl
