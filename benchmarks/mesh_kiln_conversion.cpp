// needs: radu_application samples_scenes
#include <filesystem>
#include <fstream>

#include <benchmark/benchmark.h>

#include <assimp/Importer.hpp>
#include <assimp/postprocess.h>
#include <mesh_kiln/conversion/Conversion.h>
#include <mesh_kiln/conversion/SpareProcess.h>
#include <samples/scenes/Reed.h>
#include <samples/scenes/Shapes.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <vorl/application/ZizirApplication.h>

using namespace Samples;

/// Scenes of a million triangles: what the whole conversion costs beside the parser's work alone, in time and
/// in memory. Each run has a process of its own, with the heap that the program gives itself or, for the parser,
/// with an ordinary one.
static void Measure( benchmark::State& state, FbxScene ( *makeScene )(), int ( *work )( const std::string& ) )
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "vorl_benchmark";
    const std::string path = folder / "scene.fbx";
    std::filesystem::create_directories( folder );
    // What this process holds would count for the others too.
    MeshKiln::RunInSpareProcess(
        [&]
        {
            std::ofstream( path, std::ios::binary ) << makeScene().Write( FbxForm::Binary );
            return EXIT_SUCCESS;
        } );

    double processor = 0, peak = 0;
    for ( auto _ : state )
    {
        const pid_t child = fork();
        if ( child == 0 )
            std::_Exit( work( path ) );
        int status;
        rusage usage;
        wait4( child, &status, 0, &usage );
        if ( status != 0 )
            state.SkipWithError( "the run failed" );
        for ( const timeval& time : { usage.ru_utime, usage.ru_stime } )
            processor += double( time.tv_sec ) * 1e3 + double( time.tv_usec ) / 1e3;
        peak = std::max( peak, double( usage.ru_maxrss ) / 1024 );
    }
    state.counters["processor ms"] = { processor, benchmark::Counter::kAvgIterations };
    state.counters["peak MB"] = peak;
    std::filesystem::remove_all( folder );
}

static void ParserAlone( benchmark::State& state, FbxScene ( *makeScene )() )
{
    Measure( state, makeScene,
        []( const std::string& path )
        {
            std::string bytes( std::filesystem::file_size( path ), '\0' );
            std::ifstream( path, std::ios::binary ).read( bytes.data(), std::streamsize( bytes.size() ) );
            Assimp::Importer importer;
            const auto* scene =
                importer.ReadFileFromMemory( bytes.data(), bytes.size(), aiProcess_Triangulate, "fbx" );
            return scene ? EXIT_SUCCESS : EXIT_FAILURE;
        } );
}

struct Converter final : Vorl::ZizirApplication
{
    explicit Converter( const std::string& path )
        : ZizirApplication( { "benchmark" } )
        , m_path( path )
    {
    }

    void Work() override
    {
        MeshKiln::Convert( { m_path } );
        RequestExit();
    }

    const std::string& m_path;
};

static void Conversion( benchmark::State& state, FbxScene ( *makeScene )() )
{
    Measure( state, makeScene,
        []( const std::string& path )
        {
            const auto convert = [&]
            { return Vorl::RunApplication( Vorl::MakeUnique<Converter>( path ), {} ); };
            return MeshKiln::RunInSpareProcess( convert );
        } );
}

static FbxScene MakeLandscape()
{
    FbxScene scene;
    scene.AddGeometry( scene.AddNode( "ground", 0, {}, "Mesh" ), MakeGround( "ground", 100, 708 ) );
    return scene;
}

static FbxScene MakeSkinned()
{
    return MakeReed( 40, 708, 709 );
}

static void Settings( benchmark::internal::Benchmark* benchmark )
{
    benchmark->UseRealTime()->Unit( benchmark::kMillisecond )->Iterations( 5 );
}

BENCHMARK_CAPTURE( ParserAlone, landscape, MakeLandscape )->Apply( Settings );
BENCHMARK_CAPTURE( Conversion, landscape, MakeLandscape )->Apply( Settings );
BENCHMARK_CAPTURE( ParserAlone, skinned, MakeSkinned )->Apply( Settings );
BENCHMARK_CAPTURE( Conversion, skinned, MakeSkinned )->Apply( Settings );
