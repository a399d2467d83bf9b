#pragma once

#include <string>
#include <vector>

#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>

namespace Vorl
{

/// Files that appear together or not at all.
///
///     OutputFiles files;
///     files.Add( "rock.mesh", bytes );
///     files.Write();
class OutputFiles
{
public:
    void Add( UtfStringView path, MemoryStream content )
    {
        m_files.push_back( { ToSystemPath( path ).c_str(), std::move( content ) } );
    }

    /// Writes the files beside those that they replace, which stay whole until all are on the disk. Throws
    /// std::runtime_error with the reason when that fails, and leaves nothing behind. What a run that was killed
    /// has left of the same files goes, too.
    void Write();

private:
    void RemoveAbandonedDrafts() const;

    struct File
    {
        std::string path;
        MemoryStream content;
    };

    std::vector<File> m_files;
};

} // namespace Vorl
