#pragma once

#include <string>
#include <vector>

#include <vorl/io/MemoryStream.h>

namespace MeshKiln
{

/// Files that appear together or not at all. They are written beside the ones they replace, which stay whole
/// until Commit.
///
///     OutputFiles files;
///     files.Write( "rock.mesh", bytes );
///     files.Commit();
class OutputFiles
{
public:
    OutputFiles() = default;
    OutputFiles( const OutputFiles& ) = delete;
    OutputFiles& operator=( const OutputFiles& ) = delete;

    /// Removes what was not committed.
    ~OutputFiles();

    /// Throws std::runtime_error with the reason when the file cannot be written.
    void Write( const std::string& path, Vorl::MemoryStream content );

    /// Puts the files in their places. Throws like Write.
    void Commit();

private:
    std::vector<std::string> m_paths;
};

} // namespace MeshKiln
