#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

/// Empty where there is no such file.
inline std::string ReadWholeFile( const std::filesystem::path& path )
{
    std::ostringstream bytes;
    bytes << std::ifstream( path, std::ios::binary ).rdbuf();
    return bytes.str();
}

/// As editors do it: whoever watches the folder sees the whole file appear at once.
inline void WriteWholeFile( const std::filesystem::path& path, const std::string& bytes )
{
    const std::filesystem::path draft = path.parent_path() / ".saved";
    std::ofstream( draft, std::ios::binary ) << bytes;
    std::filesystem::rename( draft, path );
}
