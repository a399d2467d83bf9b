#include <vorl/platform/UserFolder.h>

#include <cstdlib>
#include <mutex>

#include <pwd.h>
#include <unistd.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/io/Path.h>

namespace Vorl
{
namespace
{

struct UserFolder
{
    std::mutex mutex;
    UtfString applicationName;
    UtfString path; ///< remembered once it stands below the documents
};

UtfString GetVariable( const char* name )
{
    const char* value = std::getenv( name );
    return value ? ToNativePath( value ) : UtfString();
}

UtfString GetDocumentsFolder()
{
    UtfString folder = GetVariable( "HOME" );
    if ( folder.empty() )
        if ( const passwd* user = getpwuid( getuid() ) )
            folder = ToNativePath( user->pw_dir );
    if ( !folder.empty() )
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

} // namespace

UtfString GetUserFolderPath()
{
    auto* folder = GetSingleton<UserFolder>();
    const std::lock_guard lock( folder->mutex );
    if ( !folder->path.empty() )
        return folder->path;

    if ( !folder->applicationName.empty() )
    {
        UtfString path = GetDocumentsFolder();
        if ( !path.empty() )
        {
            AppendPath( path, folder->applicationName );
            if ( CreateDirectories( path ) == 0 )
                return folder->path = path;
        }
    }
    UtfString path = GetTemporaryFolder();
    AppendPath( path, GetExecutableName() );
    CreateDirectories( path );
    return path;
}

void SetUserFolderName( UtfStringView applicationName )
{
    auto* folder = GetSingleton<UserFolder>();
    const std::lock_guard lock( folder->mutex );
    folder->applicationName = applicationName;
    folder->path.clear();
}

} // namespace Vorl
