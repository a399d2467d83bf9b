#include <vorl/platform/UserFolder.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <mutex>
#include <string>

#include <pwd.h>
#include <unistd.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/io/Path.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{
namespace
{

struct UserFolder
{
    std::mutex mutex;
    UtfString applicationName;
    UtfString path;        ///< remembered once it stands below the documents
    bool isMissed = false; ///< which has been told
};

UtfString GetVariable( const char* name )
{
    const char* value = std::getenv( name );
    return value ? ToNativePath( value ) : UtfString();
}

UtfString GetHomeFolder()
{
    const UtfString folder = GetVariable( "HOME" );
    const passwd* user = folder.empty() ? getpwuid( getuid() ) : nullptr;
    return user ? ToNativePath( user->pw_dir ) : folder;
}

UtfString GetDocumentsFolder()
{
    UtfString folder = GetHomeFolder();
    if ( folder.empty() )
        return folder;
    // Desktops name the folder in the user's language and note the name here.
    UtfString settings = GetVariable( "XDG_CONFIG_HOME" );
    if ( settings.empty() )
    {
        settings = folder;
        AppendPath( settings, ".config" );
    }
    AppendPath( settings, "user-dirs.dirs" );
    std::ifstream lines( ToSystemPath( settings ).c_str() );
    for ( std::string line; std::getline( lines, line ); )
    {
        char path[1024];
        if ( std::sscanf( line.c_str(), " XDG_DOCUMENTS_DIR=\"$HOME%1023[^\"]", path ) == 1 )
        {
            AppendPath( folder, ToNativePath( path ) );
            return folder;
        }
        if ( std::sscanf( line.c_str(), " XDG_DOCUMENTS_DIR=\"%1023[^\"]", path ) == 1 && path[0] == '/' )
            return ToNativePath( path );
    }
    AppendPath( folder, "Documents" );
    return folder;
}

UtfString GetTemporaryFolder()
{
    UtfString folder = GetVariable( "TMPDIR" );
    return folder.empty() ? UtfString( "\\tmp" ) : folder;
}

UtfString GetExecutableName()
{
    char path[4096];
    const ssize_t size = readlink( "/proc/self/exe", path, sizeof( path ) );
    return size > 0 ? GetFileNameWithoutExtension( ToNativePath( { path, std::size_t( size ) } ) ) : "vorl";
}

/// Below the temporary folder.
UtfString GetSpareFolder()
{
    UtfString path = GetTemporaryFolder();
    AppendPath( path, GetExecutableName() );
    CreateDirectories( path );
    return path;
}

bool CanHoldFiles( const UtfString& folder )
{
    UtfString name = ToSystemPath( folder ) + "/.probe-XXXXXX";
    const int file = mkstemp( name.data() );
    if ( file == -1 )
        return false;
    close( file );
    unlink( name.c_str() );
    return true;
}

} // namespace

UtfString GetUserFolderPath()
{
    auto* folder = GetSingleton<UserFolder>();
    std::unique_lock lock( folder->mutex );
    if ( !folder->path.empty() )
        return folder->path;
    if ( folder->applicationName.empty() )
        return GetSpareFolder();

    UtfString path = GetDocumentsFolder();
    const bool hasHome = !path.empty();
    AppendPath( path, folder->applicationName );
    if ( hasHome && CreateDirectories( path ) == 0 )
        return folder->path = path;
    const int reason = hasHome ? errno : ENOENT;
    const bool isTold = std::exchange( folder->isMissed, true );
    lock.unlock(); // the log asks for the folder, too
    const UtfString spare = GetSpareFolder();
    if ( !isTold )
        LogWithLocation( Message( "Warning: the user's files, saved games too, go to ",
            ToSystemPath( spare ).View(), ", which the system may empty: ", ToSystemPath( path ).View(),
            " cannot be made: ", std::strerror( reason ) ) );
    return spare;
}

UtfString GetReportFolderPath()
{
    const UtfString folder = GetUserFolderPath();
    return CanHoldFiles( folder ) ? folder : GetSpareFolder();
}

void SetUserFolderName( UtfStringView applicationName )
{
    auto* folder = GetSingleton<UserFolder>();
    const std::lock_guard lock( folder->mutex );
    folder->applicationName = applicationName;
    UtfString& name = folder->applicationName;
    std::replace_if(
        name.data(), name.data() + name.size(), []( char c ) { return c == '/' || c == '\\'; }, '_' );
    folder->path.clear();
    folder->isMissed = false;
}

} // namespace Vorl
