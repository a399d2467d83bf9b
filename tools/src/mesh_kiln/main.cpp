// MeshKiln turns FBX scenes into the engine's mesh, skeleton and collision files.

#include <csignal>
#include <cstdio>
#include <exception>

#include <fcntl.h>
#include <mesh_kiln/conversion/BlueprintTool.h>
#include <mesh_kiln/conversion/Conversion.h>
#include <mesh_kiln/conversion/Progress.h>
#include <mesh_kiln/conversion/SpareProcess.h>
#include <unistd.h>

#include <vorl/application/ZizirApplication.h>

using namespace MeshKiln;

namespace
{

class Program final : public Vorl::ZizirApplication
{
public:
    /// `output` is where the user reads what was written; null where there is no such place.
    explicit Program( std::FILE* output )
        : ZizirApplication( { "MeshKiln" } )
        , m_output( output )
    {
    }

    void Work() override
    {
        try
        {
            const Options options = ParseCommandLine( GetArguments() );
            std::vector<std::string> meshes;
            const std::vector<WrittenFile> files = Convert( options );
            EndProgress();
            for ( const WrittenFile& file : files )
            {
                if ( m_output )
                    std::fprintf( m_output, "%s: %s\n", file.path.c_str(), file.content.c_str() );
                if ( file.path.ends_with( ".mesh" ) )
                    meshes.push_back( file.path );
            }
            if ( options.createBlueprint )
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
    bool UsesImages() const override { return false; }

    std::FILE* m_output;
};

int Run( Vorl::Vector<Vorl::UtfString> arguments )
{
    // The engine writes its log to the standard output too. Whoever wants it has it in the log file.
    std::FILE* output = fdopen( fcntl( STDOUT_FILENO, F_DUPFD_CLOEXEC, 0 ), "w" );
    if ( !std::freopen( "/dev/null", "w", stdout ) )
        return EXIT_FAILURE;
    return Vorl::RunApplication( Vorl::MakeUnique<Program>( output ), std::move( arguments ) );
}

} // namespace

int main( int count, char** arguments )
{
    const std::string_view first = count < 2 ? "" : arguments[1];
    if ( count < 2 || first == "--help" || first == "-h" )
    {
        std::puts( count < 2 ? Usage : GetHelp().c_str() );
        return EXIT_SUCCESS;
    }
    const int status = RunInSpareProcess( [&] { return Run( { arguments + 1, arguments + count } ); } );
    if ( status < KilledStatus )
        return status;
    EndProgress();
    std::fprintf( stderr, "\"%s\" cannot be converted: %s.\n", arguments[1],
        status == KilledStatus + SIGKILL ? "its process was killed, perhaps for lack of memory"
                                         : "it is damaged" );
    return EXIT_FAILURE;
}
