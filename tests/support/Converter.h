#pragma once

#include <cstdio>

#include <sys/wait.h>

#include <gtest/gtest.h>

#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>

/// The converter as a program of its own, for the folders that say `vorl_tests( CONVERTER ... )`.
///
///     const std::string bytes = ConvertedSample( "reed.fbx" ).Read( "reed.mesh" );

struct ConverterOutcome
{
    int status;
    std::string output; ///< standard output and error output
};

/// The arguments are a text for the shell. The user's folder is one that goes afterwards.
inline ConverterOutcome RunConverter( const std::string& arguments, const std::string& program = MESH_KILN )
{
    const TemporaryFolder home;
    std::FILE* pipe =
        popen( ( "HOME='" + home / "" + "' '" + program + "' " + arguments + " 2>&1" ).c_str(), "r" );
    ConverterOutcome out;
    for ( int c; ( c = std::fgetc( pipe ) ) != EOF; )
        out.output += char( c );
    const int status = pclose( pipe );
    out.status = WIFEXITED( status ) ? WEXITSTATUS( status ) : -1;
    return out;
}

/// The files that the converter makes of a scene.
class ConvertedScene
{
public:
    ConvertedScene( const std::string& name, const std::string& bytes )
    {
        WriteWholeFile( m_folder / name, bytes );
        const ConverterOutcome outcome = RunConverter( "'" + m_folder / name + "'" );
        EXPECT_EQ( outcome.status, 0 ) << outcome.output;
    }

    std::string Read( const std::string& file ) const
    {
        const std::string bytes = ReadWholeFile( m_folder / file );
        EXPECT_FALSE( bytes.empty() ) << "the converter wrote no " << file;
        return bytes;
    }

private:
    TemporaryFolder m_folder;
};

inline ConvertedScene ConvertedSample( const std::string& name )
{
    return { name, ReadWholeFile( SAMPLES + name ) };
}
