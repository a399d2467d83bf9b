// MeshKiln turns FBX scenes into the engine's mesh, skeleton and collision files.

#include <cstdio>
#include <exception>

#include <mesh_kiln/conversion/BlueprintTool.h>
#include <mesh_kiln/conversion/Conversion.h>
#include <mesh_kiln/conversion/Progress.h>
#include <mesh_kiln/conversion/SpareProcess.h>
#include <unistd.h>

#include <vorl/application/ZizirApplication.h>

using namespace MeshKiln;

namespace
{

class Converter final : public Vorl::ZizirApplication
{
public:
    /// `output` is where the user reads what was written.
    Converter( const Options& options, std::FILE* output )
        : ZizirApplication( { "MeshKiln" } )
        , m_options( options )
        , m_output( output )
    {
    }

    void Work() override
    {
        try
        {
            std::vector<std::string> meshes;
            const std::vector<WrittenFile> files = Convert( m_options );
            EndProgress();
            for ( const WrittenFile& file : files )
            {
                std::fprintf( m_output, "%s: %s\n", file.path.c_str(), file.content.c_str() );
                if ( file.path.ends_with( ".mesh" ) )
                    meshes.push_back( file.path );
            }
            if ( m_options.createBlueprint )
                StartBlueprintTool( meshes );
            RequestExit( EXIT_SUCCESS );
        }
        catch ( const std::exception& error )
        {
            EndProgress();
            std::fprintf( stderr, "%s\n", error.what() );
            RequestExit( EXIT_FAILURE );
        }
    }

private:
    const Options& m_options;
    std::FILE* m_output;
};

int Run( const Options& options )
{
    // The engine writes its log to the standard output too. Whoever wants it has it in the log file.
    std::FILE* output = fdopen( dup( STDOUT_FILENO ), "w" );
    if ( !output || !std::freopen( "/dev/null", "w", stdout ) )
        return EXIT_FAILURE;
    return Vorl::RunApplication( Vorl::MakeUnique<Converter>( options, output ), {} );
}

} // namespace

int main( int argc, char** argv )
{
    const std::vector<std::string> arguments( argv + 1, argv + argc );
    if ( arguments.empty() )
    {
        std::puts( Usage );
        return EXIT_SUCCESS;
    }
    try
    {
        const Options options = ParseCommandLine( arguments );
        if ( const std::optional<int> status = RunInSpareProcess( [&] { return Run( options ); } ) )
            return *status;
        std::fprintf( stderr, "\"%s\" cannot be converted: it is damaged.\n", options.input.c_str() );
    }
    catch ( const std::exception& error )
    {
        std::fprintf( stderr, "%s\n", error.what() );
    }
    return EXIT_FAILURE;
}
