#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <vorl/io/MemoryStream.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;

namespace
{

constexpr int cFileCount = 10'000;

/// Many small files, in a folder that goes with the program, and a file system that has them.
struct Files
{
    Files()
    {
        for ( int i = 0; i < cFileCount; ++i )
        {
            const std::string name = "folder" + std::to_string( i % 100 ) + "/file" + std::to_string( i );
            std::filesystem::create_directories( ( folder / name ).parent_path() );
            std::ofstream( folder / name ) << std::string( 100 + i % 1000, 'x' );
            names.push_back( name );
        }
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder.c_str() ) } } } );
    }

    ~Files() { std::filesystem::remove_all( folder ); }

    std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ( "vorl_benchmark_vfs" + std::to_string( getpid() ) );
    std::vector<std::string> names;
    Vfs vfs;
};

Files& GetFiles()
{
    static Files s_files;
    return s_files;
}

/// Every thread reads its share of the files. The rates of the two ways are to be compared.
template<class Read>
void ReadAll( benchmark::State& state, Read read )
{
    Files& files = GetFiles();
    for ( auto _ : state )
        for ( int i = state.thread_index(); i < cFileCount; i += state.threads() )
            read( files, files.names[i] );
    state.SetItemsProcessed( state.iterations() * cFileCount / state.threads() );
}

void ReadPlain( benchmark::State& state )
{
    std::string buffer( 4096, 0 );
    ReadAll( state,
        [&]( Files& files, const std::string& name )
        {
            const int file = open( ( files.folder / name ).c_str(), O_RDONLY | O_CLOEXEC );
            benchmark::DoNotOptimize( read( file, buffer.data(), buffer.size() ) );
            close( file );
        } );
}

void ReadBuffer( benchmark::State& state )
{
    std::string buffer( 4096, 0 );
    ReadAll( state,
        [&]( Files& files, const std::string& name )
        {
            if ( files.vfs.ReadAndWait( name, buffer.data(), buffer.size() ).bytesRead < 100 )
                state.SkipWithError( "not read" );
        } );
}

void ReadStream( benchmark::State& state )
{
    MemoryStream stream;
    ReadAll( state,
        [&]( Files& files, const std::string& name )
        {
            stream.Clear();
            if ( files.vfs.RequestAndWait( name, &stream ).bytesRead < 100 )
                state.SkipWithError( "not read" );
        } );
}

/// Requests with a completion function, all served by the file system's thread.
void ReadQueued( benchmark::State& state )
{
    std::string buffer( 4096, 0 );
    std::atomic<int> open = 0;
    ReadAll( state,
        [&]( Files& files, const std::string& name )
        {
            ++open;
            files.vfs.Read( name, buffer.data(), buffer.size(), [&]( const VfsReadResult& ) { --open; } );
        } );
    while ( open > 0 )
        std::this_thread::yield();
}

/// What a file system costs that nobody uses: its share of a core in percent.
void Idle( benchmark::State& state )
{
    GetFiles();
    const auto getSeconds = []
    {
        rusage usage;
        getrusage( RUSAGE_SELF, &usage );
        return usage.ru_utime.tv_sec + usage.ru_stime.tv_sec +
               ( usage.ru_utime.tv_usec + usage.ru_stime.tv_usec ) * 1e-6;
    };
    const double before = getSeconds();
    for ( auto _ : state )
        std::this_thread::sleep_for( std::chrono::seconds( 1 ) );
    state.counters["percent_of_a_core"] = ( getSeconds() - before ) * 100 / double( state.iterations() );
}

} // namespace

BENCHMARK( ReadPlain )->Threads( 1 )->Threads( 8 )->UseRealTime();
BENCHMARK( ReadBuffer )->Threads( 1 )->Threads( 8 )->UseRealTime();
BENCHMARK( ReadStream )->Threads( 1 )->Threads( 8 )->UseRealTime();
BENCHMARK( ReadQueued )->Threads( 1 )->Threads( 8 )->UseRealTime();
BENCHMARK( Idle )->Iterations( 3 )->UseRealTime();
