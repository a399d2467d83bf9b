#include <vorl/log/LogFile.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <mutex>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <vorl/io/NativeFilePosix.h>
#include <vorl/io/Path.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/platform/UserFolder.h>
#include <vorl/report/Log.h>
#include <vorl/report/Message.h>

namespace Vorl
{

namespace
{

/// Tells other processes that a file is in use, until this one lets go of it or ends in whatever way.
class Claim
{
public:
    Claim() = default;
    Claim( const Claim& ) = delete;
    Claim& operator=( const Claim& ) = delete;

    ~Claim() { Release(); }

    /// False only when somebody else has the file: what else is wrong with it shows when it is opened.
    bool Take( const UtfString& path )
    {
        Release();
        m_descriptor = open( ToSystemPath( path ).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666 );
        if ( m_descriptor < 0 )
            return true;
        if ( flock( m_descriptor, LOCK_EX | LOCK_NB ) != 0 )
            return errno != EWOULDBLOCK;
        // Its last owner may just have removed it.
        struct stat status;
        return fstat( m_descriptor, &status ) != 0 || status.st_nlink != 0;
    }

private:
    void Release()
    {
        if ( m_descriptor >= 0 )
            close( m_descriptor );
    }

    int m_descriptor = -1;
};

struct LogFile
{
    UtfString folder;
    UtfString path;
    Claim claim;
    NativeFilePosix file;
};

constinit std::timed_mutex g_mutex;
/// Never destroyed: static destructors log too, and the C library writes its files out at the very end.
constinit std::atomic<LogFile*> g_log = nullptr;

constinit thread_local bool t_isWriting = false;

/// Keeps the lines that the file layer writes meanwhile out of the file.
struct WritingScope
{
    WritingScope() { t_isWriting = true; }

    ~WritingScope() { t_isWriting = false; }
};

/// Null when the file cannot be created.
LogFile* CreateLogFile( const UtfString& folder )
{
    UniquePtr<LogFile> log = MakeUnique<LogFile>();
    log->folder = log->path = folder;
    AppendPath( log->path, "vorl_logs.txt" );
    for ( int run = 2; !log->claim.Take( log->path ); ++run )
    {
        log->path = folder;
        AppendPath( log->path, Message( "vorl_logs_", run, ".txt" ).View() );
    }
    return log->file.Open( log->path, FileMode::Create ) == 1 ? log.release() : nullptr;
}

/// Copies a file from its start, which leaves both at their end.
void CopyContent( NativeFilePosix& from, NativeFilePosix& to )
{
    char buffer[16384];
    from.Seek( 0, SeekOrigin::Start );
    while ( const std::int64_t count = from.Read( buffer, sizeof( buffer ) ) )
        to.Write( buffer, count );
}

} // namespace

void WriteToLogFile( std::string_view text )
{
    if ( t_isWriting )
        return;
    const WritingScope writing;
    try
    {
        // Asking for the folder takes other locks, so it is done before ours is held.
        const UtfString folder = g_log ? UtfString() : GetReportFolderPath();
        const std::lock_guard lock( g_mutex );
        if ( !g_log )
            g_log = CreateLogFile( folder );
        if ( LogFile* log = g_log )
        {
            log->file.Write( text.data(), std::int64_t( text.size() ) );
            log->file.Flush();
            return;
        }
    }
    catch ( const std::bad_alloc& )
    {
    }
    WriteToConsoleAndDebugger( "Cannot create log file" );
}

void MoveLogToUserFolder()
{
    const UtfString folder = GetReportFolderPath();
    const WritingScope writing;
    const std::lock_guard lock( g_mutex );
    LogFile* const old = g_log;
    if ( !old || old->folder == folder )
        return;
    LogFile* const log = CreateLogFile( folder );
    if ( !log )
        return;
    CopyContent( old->file, log->file );
    std::remove( ToSystemPath( old->path ).c_str() );
    g_log = log;
    DestroyAndFree( GetDefaultAllocatorCore(), old );
}

void CreateMemDumpLog( const char* path )
{
    NativeFilePosix dump;
    if ( dump.Open( path, FileMode::Create ) != 1 )
    {
        LogWithLocation( "Cannot create memdump log file" );
        return;
    }
    // A thread that has crashed while it wrote a line never gives the lock back.
    const std::unique_lock lock( g_mutex, std::chrono::system_clock::now() + std::chrono::seconds( 1 ) );
    if ( LogFile* log = lock ? g_log.load() : nullptr )
        CopyContent( log->file, dump );
}

} // namespace Vorl
