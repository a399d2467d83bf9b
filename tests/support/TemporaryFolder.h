#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

/// An empty folder that is gone with everything in it when the object ends.
class TemporaryFolder
{
public:
    TemporaryFolder()
    {
        std::string name = std::filesystem::temp_directory_path() / "vorl_test_XXXXXX";
        if ( !mkdtemp( name.data() ) )
            throw std::runtime_error( "no temporary folder" );
        m_path = name;
    }

    ~TemporaryFolder() { std::filesystem::remove_all( m_path ); }

    TemporaryFolder( const TemporaryFolder& ) = delete;
    TemporaryFolder& operator=( const TemporaryFolder& ) = delete;

    /// The full path of something in the folder.
    std::string operator/( const std::string& name ) const { return m_path / name; }

private:
    std::filesystem::path m_path;
};
