#include <vorl/io/OutputFiles.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <set>
#include <stdexcept>

#include <unistd.h>
#include <vorl/io/NativeFilePosix.h>

namespace Vorl
{

namespace
{

namespace fs = std::filesystem;

constexpr char cDraft[] = ".part";

/// No other run uses the same name.
std::string GetDraftPath( const std::string& path, pid_t process )
{
    return path + "." + std::to_string( process ) + cDraft;
}

bool IsGone( pid_t process )
{
    return kill( process, 0 ) != 0 && errno == ESRCH;
}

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
    RemoveAbandonedDrafts();
    Drafts drafts;
    for ( auto& [path, content] : m_files )
    {
        drafts.paths.push_back( GetDraftPath( path, getpid() ) );
        NativeFilePosix file;
        Check( file.Open( drafts.paths.back(), FileMode::Create ) == 1 &&
                   file.Write( content.GetData(), content.GetSize() ) == content.GetSize() &&
                   file.Close() == 1,
            path );
        // The one reason why a file that was written does not get its place.
        errno = EISDIR;
        Check( !fs::is_directory( path ), path );
    }
    for ( std::size_t i = 0; i < m_files.size(); ++i )
        Check( std::rename( drafts.paths[i].c_str(), m_files[i].path.c_str() ) == 0, m_files[i].path );
}

void OutputFiles::RemoveAbandonedDrafts() const
{
    std::set<fs::path> folders;
    for ( const File& file : m_files )
        folders.insert( fs::path( file.path ).parent_path() );
    for ( const fs::path& folder : folders )
    {
        std::error_code error; // what cannot be looked at stays
        for ( fs::directory_iterator entry( folder.empty() ? "." : folder, error );
              !error && entry != fs::directory_iterator(); entry.increment( error ) )
        {
            const fs::path draft = entry->path().lexically_normal();
            if ( draft.extension() != cDraft )
                continue;
            const std::string number = draft.stem().extension();
            const pid_t process = std::atoi( number.c_str() + !number.empty() );
            const auto isForFile = [&]( const File& file )
            { return fs::path( GetDraftPath( file.path, process ) ).lexically_normal() == draft; };
            if ( process > 0 && IsGone( process ) && std::ranges::any_of( m_files, isForFile ) )
                ::unlink( draft.c_str() );
        }
    }
}

} // namespace Vorl
