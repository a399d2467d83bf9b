#include <vorl/vfs/FolderWatcher.h>

#include <cerrno>

#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Vorl
{

FolderWatcher::FolderWatcher()
    : m_handle( inotify_init1( IN_NONBLOCK | IN_CLOEXEC ) )
    , m_error( errno )
{
}

FolderWatcher::~FolderWatcher()
{
    if ( m_handle != -1 )
        close( m_handle );
}

FolderWatcher::FolderWatcher( FolderWatcher&& other ) noexcept
    : m_handle( std::exchange( other.m_handle, -1 ) )
    , m_error( other.m_error )
    , m_folders( std::move( other.m_folders ) )
    , m_created( std::move( other.m_created ) )
{
}

bool FolderWatcher::Add( UtfStringView folder )
{
    if ( !IsAlive() )
    {
        errno = m_error;
        return false;
    }
    // A new file counts once it has been written and closed.
    constexpr std::uint32_t cEvents = IN_CLOSE_WRITE | IN_MOVED_TO | IN_MOVED_FROM | IN_DELETE | IN_CREATE |
                                      IN_DELETE_SELF | IN_MOVE_SELF | IN_ONLYDIR;
    const int watch = inotify_add_watch( m_handle, UtfString( folder ).c_str(), cEvents );
    if ( watch == -1 )
        return false;
    m_folders[watch] = folder;
    return true;
}

FolderWatcher::Changes FolderWatcher::Take()
{
    Changes changes;
    alignas( inotify_event ) char buffer[16 * 1024];
    for ( ssize_t size; ( size = read( m_handle, buffer, sizeof( buffer ) ) ) > 0; )
        for ( const char* at = buffer; at < buffer + size; )
        {
            const auto& event = *reinterpret_cast<const inotify_event*>( at );
            at += sizeof( event ) + event.len;
            const bool isFolder = event.mask & IN_ISDIR;
            if ( isFolder && event.mask & ( IN_CREATE | IN_MOVED_TO ) )
                changes.newFolders.push_back( m_folders[event.wd] + "/" + event.name );
            else if ( isFolder || event.mask & ( IN_DELETE_SELF | IN_MOVE_SELF | IN_Q_OVERFLOW ) )
                changes.isLost = true;
            else if ( event.len != 0 )
            {
                UtfString file = m_folders[event.wd] + "/" + event.name;
                if ( event.mask & IN_CREATE )
                    m_created[std::move( file )] = {};
                else
                {
                    m_created.erase( file );
                    changes.files.push_back( std::move( file ) );
                }
            }
        }
    TakeFinished( changes.files );
    return changes;
}

/// A hard link gives a name to a file that is whole already, so that none of its changes follows.
void FolderWatcher::TakeFinished( Vector<UtfString>& files )
{
    if ( m_created.empty() )
        return;
    const auto now = std::chrono::steady_clock::now();
    for ( auto it = m_created.begin(); it != m_created.end(); )
    {
        struct stat status = {};
        stat( it->first.c_str(), &status );
        const std::int64_t changed = status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec;
        Created& created = it->second;
        if ( std::exchange( created.changed, changed ) != changed )
            created.since = now;
        if ( now - created.since < std::chrono::seconds( 1 ) )
        {
            ++it;
            continue;
        }
        files.push_back( it->first );
        it = m_created.erase( it );
    }
}

} // namespace Vorl
