// needs: radu_application samples_scenes
#include <filesystem>
#include <fstream>

#include <benchmark/benchmark.h>

#include <assimp/Importer.hpp>
#include <assimp/postprocess.h>
#include <mesh_kiln/conversion/Conversion.h>
#include <samples/scenes/Shapes.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <vorl/application/ZizirApplication.h>

/// A scene of a million triangles: what the whole conversion costs beside the parser's work alone, in time and
/// in memory. Each run has a process of its own.
static const std::string& GetScene()
{
    static const std::string path = []
    {
        using namespace Samples;
        FbxScene scene;
        const auto node = scene.AddNode( "ground", 0, {}, "Mesh" );
        scene.AddGeometry( node, MakeGround( "ground", 100, 708 ) );
        scene.AddMaterial( node, "grass" );
        const std::filesystem::path folder = std::filesystem::temp_directory_path() / "vorl_benchmark";
        std::filesystem::create_directories( folder );
        std::ofstream( folder / "ground.fbx", std::ios::binary ) << scene.Write( FbxForm::Binary );
        return ( folder / "ground.fbx" ).string();
    }();
    return path;
}

static void Measure( benchmark::State& state, void ( *work )() )
{
    GetScene();
    double peak = 0;
    for ( auto _ : state )
    {
        const pid_t child = fork();
        if ( child == 0 )
        {
            work();
            std::_Exit( 0 );
        }
        int status;
        rusage usage;
        wait4( child, &status, 0, &usage );
        if ( status != 0 )
            state.SkipWithError( "the run failed" );
        peak = std::max( peak, double( usage.ru_maxrss ) / 1024 );
    }
    state.counters["peak MB"] = peak;
}

static void ParserAlone( benchmark::State& state )
{
    Measure( state,
        []
        {
            Assimp::Importer importer;
            std::string bytes( std::filesystem::file_size( GetScene() ), '\0' );
            std::ifstream( GetScene(), std::ios::binary )
                .read( bytes.data(), std::streamsize( bytes.size() ) );
            importer.ReadFileFromMemory( bytes.data(), bytes.size(), aiProcess_Triangulate, "fbx" );
        } );
}

BENCHMARK( ParserAlone )->UseRealTime()->Unit( benchmark::kMillisecond )->Iterations( 5 );

struct Converter final : Vorl::ZizirApplication
{
    using ZizirApplication::ZizirApplication;

    void Work() override
    {
        MeshKiln::Convert( { GetScene() } );
        RequestExit();
    }
};

static void Conversion( benchmark::State& state )
{
    Measure( state,
        [] {
            Vorl::RunApplication( Vorl::MakeUnique<Converter>( Vorl::ApplicationDesc{ "benchmark" } ), {} );
        } );
}

BENCHMARK( Conversion )->UseRealTime()->Unit( benchmark::kMillisecond )->Iterations( 5 );
