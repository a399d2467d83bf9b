#include <vorl/io/Path.h>

#include <algorithm>

#include <sys/stat.h>

namespace Vorl
{
namespace
{

constexpr char cNativeSeparator = '\\';
constexpr char cForeignSeparator = '/';
constexpr char cSystemSeparator = '/';

constexpr auto cNone = UtfStringView::npos;

} // namespace

void ConvertToNativePathSeparators( UtfString& path )
{
    std::replace( path.data(), path.data() + path.size(), cForeignSeparator, cNativeSeparator );
}

UtfString ToNativePath( UtfStringView path )
{
    UtfString converted( path );
    ConvertToNativePathSeparators( converted );
    return converted;
}

UtfString ToSystemPath( UtfStringView path )
{
    UtfString converted( path );
    std::replace( converted.data(), converted.data() + converted.size(), cNativeSeparator, cSystemSeparator );
    return converted;
}

void AppendPath( UtfString& path, UtfStringView component )
{
    if ( path.empty() )
    {
        path = component;
        return;
    }
    const std::size_t start = component.find_first_not_of( cNativeSeparator );
    const std::size_t last = path.View().find_last_not_of( cNativeSeparator );
    if ( start == cNone )
    {
        if ( last != cNone && !component.empty() )
            path.resize( last + 1 );
        return;
    }
    if ( last != cNone )
    {
        path.resize( last + 1 );
        path += cNativeSeparator;
    }
    path += component.substr( start );
}

UtfString GetFileName( UtfStringView path )
{
    return ToNativePath( path.substr( path.rfind( cNativeSeparator ) + 1 ) );
}

UtfString GetFileNameWithoutExtension( UtfStringView path )
{
    const UtfStringView name = path.substr( path.rfind( cNativeSeparator ) + 1 );
    return ToNativePath( name.substr( 0, name.rfind( '.' ) ) );
}

UtfString GetDirectory( UtfStringView path )
{
    return ToNativePath( path.substr( 0, path.rfind( cNativeSeparator ) ) );
}

UtfStringView GetExtension( UtfStringView path )
{
    const UtfStringView name = path.substr( path.rfind( cNativeSeparator ) + 1 );
    const std::size_t point = name.rfind( '.' );
    return point == cNone ? UtfStringView() : name.substr( point + 1 );
}

bool IsDirectory( UtfStringView path )
{
    struct stat status;
    return stat( ToSystemPath( path ).c_str(), &status ) == 0 && S_ISDIR( status.st_mode );
}

int MakeDirectory( UtfStringView path )
{
    return mkdir( ToSystemPath( path ).c_str(), 0777 );
}

int CreateDirectories( UtfStringView path )
{
    std::size_t end = 0;
    do
    {
        // A separator in the first place is the root, which needs no making.
        end = std::min( path.find( cNativeSeparator, end + 1 ), path.size() );
        const UtfStringView level = path.substr( 0, end );
        // Somebody else may make it between the question and the attempt.
        if ( !IsDirectory( level ) && MakeDirectory( level ) != 0 && !IsDirectory( level ) )
            return -1;
    } while ( end < path.size() );
    return 0;
}

} // namespace Vorl
