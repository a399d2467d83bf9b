#include <vorl/io/OutputFiles.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include <unistd.h>
#include <vorl/io/NativeFilePosix.h>

namespace Vorl
{

namespace
{

/// Files that are written before they take their places. Removes those that remain.
struct Drafts
{
    ~Drafts()
    {
        for ( const std::string& path : paths )
            ::unlink( path.c_str() );
    }

    std::vector<std::string> paths;
};

void Check( bool isDone, const std::string& path )
{
    if ( !isDone )
        throw std::runtime_error( "\"" + path + "\" cannot be written (" + std::strerror( errno ) + ")" );
}

} // namespace

void OutputFiles::Write()
{
    Drafts drafts;
    for ( auto& [path, content] : m_files )
    {
        // No other run uses the same name.
        drafts.paths.push_back( path + "." + std::to_string( getpid() ) + ".part" );
        NativeFilePosix file;
        Check( file.Open( drafts.paths.back(), FileMode::Create ) == 1 &&
                   file.Write( content.GetData(), content.GetSize() ) == content.GetSize() &&
                   file.Close() == 1,
            path );
        // The one reason why a file that was written does not get its place.
        errno = EISDIR;
        Check( !std::filesystem::is_directory( path ), path );
    }
    for ( std::size_t i = 0; i < m_files.size(); ++i )
        Check( std::rename( drafts.paths[i].c_str(), m_files[i].path.c_str() ) == 0, m_files[i].path );
}

} // namespace Vorl
