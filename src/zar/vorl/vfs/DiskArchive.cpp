#include <vorl/vfs/DiskArchive.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <memory>
#include <mutex>

#include <fcntl.h>
#include <fts.h>
#include <linux/openat2.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <vorl/base/StlHash.h>
#include <vorl/io/Path.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/vfs/VfsFileList.h>

namespace Vorl
{

namespace
{
VfsFileMetaData MakeRecord( const struct stat& status )
{
    // The time of the last change, which unlike that of the last write no unpacker or copier can set back.
    const std::uint64_t time = status.st_ctim.tv_sec * 1'000'000'000ull + status.st_ctim.tv_nsec;
    return { std::uint64_t( status.st_size ),
        MixHash( time ) ^ MixHash( status.st_size ) ^ MixHash( ~status.st_ino ) };
}

class FileHandle
{
public:
    explicit FileHandle( int handle )
        : m_handle( handle )
    {
    }

    ~FileHandle()
    {
        if ( m_handle != -1 )
            close( m_handle );
    }

    FileHandle( const FileHandle& ) = delete;
    FileHandle& operator=( const FileHandle& ) = delete;

    operator int() const { return m_handle; }

private:
    const int m_handle;
};

// A pipe in a file's place must not keep the caller.
constexpr int cOpenFlags = O_RDONLY | O_NONBLOCK | O_CLOEXEC;

/// OpenBelow for systems without a call for it.
int OpenPartByPart( int folder, UtfStringView path )
{
    const std::size_t end = path.find( '/' );
    const UtfString part( path.substr( 0, end ) );
    if ( end == UtfStringView::npos )
        return openat( folder, part.c_str(), cOpenFlags | O_NOFOLLOW );
    const FileHandle next( openat( folder, part.c_str(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC ) );
    return next == -1 ? -1 : OpenPartByPart( next, path.substr( end + 1 ) );
}

/// Opens a listed file below a folder; no link on the way is followed.
int OpenBelow( int folder, const UtfString& path )
{
    open_how how{};
    how.flags = cOpenFlags;
    how.resolve = RESOLVE_BENEATH | RESOLVE_NO_SYMLINKS;
    const int file = int( syscall( SYS_openat2, folder, path.c_str(), &how, sizeof( how ) ) );
    const bool isUnknown = file == -1 && ( errno == ENOSYS || errno == EPERM ); // old systems, and sandboxes
    return isUnknown ? OpenPartByPart( folder, path ) : file;
}

/// The same folder whatever the working directory becomes.
UtfString MakeAbsolute( const UtfString& folder )
{
    std::error_code error;
    const std::filesystem::path path = std::filesystem::absolute( folder.c_str(), error );
    return error ? folder : UtfString( path.c_str() );
}

/// Whether the system lacked what it takes to open something that may be there.
bool IsShort( int error )
{
    return error == EMFILE || error == ENFILE || error == ENOMEM;
}

constexpr VfsReadResult cReadFailed{ { VfsState::Done, VfsError::ReadFailed } };

VfsReadResult ReadFile( int file, std::uint64_t offset, const VfsArchive::Destination& destination )
{
    struct stat status;
    if ( fstat( file, &status ) != 0 || !S_ISREG( status.st_mode ) )
        return cReadFailed;
    const std::uint64_t size = status.st_size;
    const ArrayView<char> buffer = destination( size > offset ? size - offset : 0 );
    std::uint64_t done = 0;
    while ( done < buffer.size() )
    {
        const ssize_t count = pread( file, buffer.data() + done, buffer.size() - done, offset + done );
        if ( count < 0 && errno == EINTR )
            continue;
        if ( count < 0 )
            return cReadFailed;
        if ( count == 0 )
            break;
        done += count;
    }
    return { { VfsState::Done }, done };
}
} // namespace

/// What a look at the disk has found, in the form in which it is reported.
struct DiskArchive::Changes
{
    Vector<UtfString> removed;
    VfsFileList added; ///< or with another stamp
    VfsFileList touched;
};

DiskArchive::DiskArchive( UtfStringView folder )
    : m_folder( MakeAbsolute( folder.empty() ? UtfString( "." ) : ToSystemPath( folder ) ) + "/." )
{
}

DiskArchive::~DiskArchive()
{
    if ( m_handle != -1 )
        close( m_handle );
}

void DiskArchive::Mounted( const VfsMount& mount )
{
    VORL_ASSERT( !m_isMounted );
    if ( std::exchange( m_isMounted, true ) )
        return; // its files stay where they are
    m_prefix = mount.path;
    AppendPath( m_prefix, "x" );
    m_prefix.resize( m_prefix.size() - 1 );
    OpenFolder();
    if ( m_handle == -1 )
    {
        Assert( Message( "ERROR: unable to mount: ", m_folder.View(), ": ", std::strerror( errno ) ) );
        return;
    }
    VfsDirView files;
    if ( !Scan( files ) )
        return;
    const std::lock_guard lock( m_mutex );
    m_files = std::move( files );
}

bool DiskArchive::IsFolderReplaced() const
{
    struct stat named, opened;
    if ( stat( m_folder.c_str(), &named ) != 0 )
        return m_handle != -1;
    return fstat( m_handle, &opened ) != 0 || named.st_dev != opened.st_dev || named.st_ino != opened.st_ino;
}

void DiskArchive::OpenFolder()
{
    const std::lock_guard lock( m_mutex );
    if ( m_handle != -1 )
        close( m_handle );
    m_handle = open( m_folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC );
}

bool DiskArchive::CanBeListed( UtfStringView path ) const
{
    if ( path.substr( path.rfind( '/' ) + 1 ).starts_with( "._" ) )
        return false;
    if ( path.find( '\\', m_folder.size() ) == UtfStringView::npos )
        return true;
    LogWithLocation( Message( "Warning: a file with a backslash in its path is left out: ", path ) );
    return false;
}

bool DiskArchive::Walk( UtfString folder, FolderWatcher& watcher, VfsDirView& files ) const
{
    // Of two files with one name the last counts, so that the order must be the same everywhere.
    const auto compare = []( const FTSENT** left, const FTSENT** right )
    { return std::strcmp( ( *left )->fts_name, ( *right )->fts_name ); };
    char* folders[] = { folder.data(), nullptr };
    const int follow = folder == m_folder ? FTS_COMFOLLOW : 0;
    const std::unique_ptr<FTS, int ( * )( FTS* )> walk(
        fts_open( folders, FTS_PHYSICAL | FTS_NOCHDIR | follow, compare ), &fts_close );
    if ( !walk )
        return false;
    bool isWatched = true;
    Vector<UtfString> warnings; // for a look that succeeds; one that fails is soon taken again
    while ( const FTSENT* entry = fts_read( walk.get() ) )
    {
        const UtfStringView path( entry->fts_path, entry->fts_pathlen );
        const int kind = entry->fts_info;
        if ( ( kind == FTS_DNR || kind == FTS_ERR || kind == FTS_NS ) && IsShort( entry->fts_errno ) )
            return false;
        // A folder comes before its files, so that none of their changes is missed.
        if ( kind == FTS_D && isWatched && !watcher.Add( path ) && errno != ENOENT )
        {
            // The system may have no watches left, for this folder or any other.
            isWatched = watcher.IsAlive() && errno != ENOSPC;
            warnings.push_back(
                Message( "Warning: changes below ", path, isWatched ? "" : " and in all folders after it",
                    " will not be noticed: ", std::strerror( errno ) )
                    .View() );
        }
        if ( kind == FTS_SL || kind == FTS_SLNONE )
            warnings.push_back( Message( "Warning: a symbolic link is left out: ", path ).View() );
        if ( kind == FTS_F && CanBeListed( path ) )
            files.Insert( m_prefix + path.substr( m_folder.size() + 1 ), MakeRecord( *entry->fts_statp ) );
        errno = 0;
    }
    if ( IsShort( errno ) )
        return false;
    for ( const UtfString& warning : warnings )
        LogWithLocation( warning.c_str() );
    return true;
}

bool DiskArchive::Scan( VfsDirView& files )
{
    FolderWatcher watcher;
    const bool losesWatcher = m_watcher.HasFolders() && !watcher.IsAlive();
    if ( !losesWatcher && Walk( m_folder, watcher, files ) )
    {
        m_watcher = std::move( watcher );
        m_needsScan = false;
        return true;
    }
    if ( !std::exchange( m_needsScan, true ) )
        LogWithLocation( Message( "Warning: ", m_folder.View(),
            " cannot be looked through now, for lack of descriptors or memory" ) );
    return false;
}

bool DiskArchive::Contains( UtfStringView path )
{
    return m_files.Find( path );
}

bool DiskArchive::Read(
    UtfStringView path, ArrayView<char> buffer, std::uint64_t offset, const VfsReadCallback& callback )
{
    callback( ReadNow( path, offset, [&]( std::uint64_t ) { return buffer; } ) );
    return true;
}

VfsReadResult DiskArchive::ReadNow( UtfStringView path, std::uint64_t offset, const Destination& destination )
{
    std::shared_lock lock( m_mutex );
    const UtfString* listed = m_files.FindName( path );
    if ( !listed )
        return cVfsNotFound;
    const FileHandle file( OpenBelow( m_handle, ToSystemPath( listed->View().substr( m_prefix.size() ) ) ) );
    const int error = errno;
    lock.unlock();
    if ( file != -1 )
        return ReadFile( file, offset, destination );
    // No other archive's file may take the place of one that is there.
    return IsShort( error ) || error == EACCES ? cReadFailed : cVfsNotFound;
}

void DiskArchive::FindChanges( const Vector<UtfString>& files, Changes& changes ) const
{
    for ( const UtfString& path : files )
    {
        if ( !CanBeListed( path ) )
            continue;
        const UtfString name = ToNativePath( m_prefix + path.View().substr( m_folder.size() + 1 ) );
        const VfsFileMetaData* listed = m_files.Find( name );
        struct stat status;
        if ( lstat( path.c_str(), &status ) != 0 || !S_ISREG( status.st_mode ) )
        {
            if ( listed )
                changes.removed.push_back( name );
            continue;
        }
        const VfsFileMetaData record = MakeRecord( status );
        ( listed && *listed == record ? changes.touched : changes.added ).Add( name, record );
    }
}

void DiskArchive::FindChanges( const VfsDirView& files, Changes& changes ) const
{
    for ( const UtfString& name : m_files.GetNames() )
        if ( !files.Find( name ) )
            changes.removed.push_back( name );
    FindNewFiles( files, changes );
}

void DiskArchive::FindNewFiles( const VfsDirView& files, Changes& changes ) const
{
    for ( std::size_t i = 0; i < files.GetSize(); ++i )
        if ( const VfsFileMetaData* listed = m_files.Find( files.GetNames()[i] );
             !listed || *listed != files.GetRecords()[i] )
            changes.added.Add( files.GetNames()[i], files.GetRecords()[i] );
}

void DiskArchive::Update()
{
    FolderWatcher::Changes found = m_watcher.Take();
    // No watch tells of a folder that comes, or of a link or parent that is exchanged.
    if ( m_isMounted && IsFolderReplaced() )
    {
        OpenFolder();
        found.isLost = true;
    }
    found.isLost |= m_needsScan;
    if ( found.files.empty() && found.newFolders.empty() && !found.isLost )
        return;

    Changes changes;
    FindChanges( found.files, changes );
    VfsDirView come;
    for ( const UtfString& folder : found.newFolders )
        found.isLost = found.isLost || !Walk( folder, m_watcher, come );
    if ( VfsDirView files; !found.isLost )
        FindNewFiles( come, changes );
    else if ( Scan( files ) )
    {
        // It finds all that again, except the writes that have left a stamp as it was.
        changes = { .touched = std::move( changes.touched ) };
        FindChanges( files, changes );
    }
    {
        const std::lock_guard lock( m_mutex );
        for ( const UtfString& name : changes.removed )
            m_files.Erase( name );
        for ( std::size_t i = 0; i < changes.added.names.size(); ++i )
            if ( !m_files.Insert( changes.added.names[i], changes.added.records[i] ) )
                m_files.UpdateRecord( changes.added.names[i], changes.added.records[i] );
    }
    m_listeners.Call(
        [&]( VfsArchiveListener& listener )
        {
            listener.BeginChanges();
            if ( !changes.removed.empty() )
                listener.FilesRemoved( changes.removed );
            if ( !changes.added.names.empty() )
                listener.FilesAdded( changes.added.names, changes.added.records );
            if ( !changes.touched.names.empty() )
                listener.FilesTouched( changes.touched.names, changes.touched.records );
            listener.EndChanges();
        } );
}

} // namespace Vorl
