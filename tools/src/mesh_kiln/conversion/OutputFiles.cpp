#include "OutputFiles.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include <unistd.h>
#include <vorl/io/NativeFilePosix.h>

namespace MeshKiln
{

namespace
{

/// Where a file is written before it takes its place. No other run uses the same name.
std::string GetDraftPath( const std::string& path )
{
    return path + "." + std::to_string( getpid() ) + ".part";
}

[[noreturn]] void ThrowUnwritable( const std::string& path, const std::string& reason )
{
    throw std::runtime_error( "\"" + path + "\" cannot be written (" + reason + ")" );
}

} // namespace

OutputFiles::~OutputFiles()
{
    for ( const std::string& path : m_paths )
        ::unlink( GetDraftPath( path ).c_str() );
}

void OutputFiles::Write( const std::string& path, Vorl::MemoryStream content )
{
    Vorl::NativeFilePosix file;
    if ( file.Open( GetDraftPath( path ), Vorl::FileMode::Create ) != 1 )
        ThrowUnwritable( path, std::strerror( errno ) );
    m_paths.push_back( path );
    if ( file.Write( content.GetData(), content.GetSize() ) != content.GetSize() || file.Close() != 1 )
        ThrowUnwritable( path, std::strerror( errno ) );
}

void OutputFiles::Commit()
{
    for ( const std::string& path : m_paths )
    {
        std::error_code error;
        std::filesystem::rename( GetDraftPath( path ), path, error );
        if ( error )
            ThrowUnwritable( path, error.message() );
    }
    m_paths.clear();
}

} // namespace MeshKiln
