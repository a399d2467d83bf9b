// needs: zar_config
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include <fcntl.h>
#include <unistd.h>

#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;

namespace
{

constexpr int cCount = 10'000;

/// As much work as a small data file makes.
std::uint64_t Parse( const char* data, std::size_t size )
{
    std::uint64_t sum = 0;
    for ( int round = 0; round < 20; ++round )
        for ( std::size_t i = 0; i < size; ++i )
            sum = ( sum ^ std::uint64_t( data[i] ) ) * 1099511628211u;
    return sum;
}

/// Every resource needs two others with smaller numbers, which its file names.
struct Item : SelfAware<Item, Resource>
{
    using SelfAware::SelfAware;
    std::uint64_t sum = 0;
};

struct ItemPlugin final : ResourcePluginOf<Item>
{
    ItemPlugin()
        : ResourcePluginOf( { "item" } )
    {
    }

    bool Prepare( Item& item, MemoryStream& file ) override
    {
        const std::string_view text( file.GetData(), std::size_t( file.GetSize() ) );
        for ( std::size_t at = 0, end; ( end = text.find( '\n', at ) ) < 40; at = end + 1 )
            item.AddDependency<Item>( text.substr( at, end - at ) );
        item.sum = Parse( text.data(), text.size() );
        return true;
    }
};

struct Folder
{
    Folder()
    {
        std::filesystem::create_directories( path );
        for ( int i = 0; i < cCount; ++i )
        {
            std::ofstream file( path / GetName( i ) );
            if ( i > 0 )
                file << GetName( i / 2 ) << '\n' << GetName( i - 1 - i % 7 % i ) << '\n';
            file << std::string( 1000, 'x' );
        }
    }

    ~Folder() { std::filesystem::remove_all( path ); }

    static std::string GetName( int i ) { return std::to_string( i ) + ".item"; }

    std::filesystem::path path =
        std::filesystem::temp_directory_path() / ( "vorl_benchmark_resource" + std::to_string( getpid() ) );
};

const Folder& GetFolder()
{
    static const Folder s_folder;
    return s_folder;
}

double GetCpuSeconds()
{
    timespec time;
    clock_gettime( CLOCK_PROCESS_CPUTIME_ID, &time );
    return double( time.tv_sec ) + double( time.tv_nsec ) * 1e-9;
}

double GetSeconds()
{
    return std::chrono::duration<double>( std::chrono::steady_clock::now().time_since_epoch() ).count();
}

/// Tells which part of the time so many threads were at work, on average.
class Utilisation
{
public:
    void Begin()
    {
        m_seconds -= GetSeconds();
        m_cpuSeconds -= GetCpuSeconds();
    }

    void End()
    {
        m_seconds += GetSeconds();
        m_cpuSeconds += GetCpuSeconds();
    }

    double Get( std::int64_t threads ) const { return m_cpuSeconds / m_seconds / double( threads ); }

private:
    double m_seconds = 0;
    double m_cpuSeconds = 0;
};

/// Reads and parses the files on so many threads without any manager: what there is to gain.
void ReadAndParse( benchmark::State& state )
{
    const Folder& folder = GetFolder();
    Utilisation utilisation;
    for ( auto _ : state )
    {
        utilisation.Begin();
        std::vector<std::thread> threads;
        for ( int first = 0; first < state.range( 0 ); ++first )
            threads.emplace_back(
                [&, first]
                {
                    char buffer[4096];
                    for ( int i = first; i < cCount; i += int( state.range( 0 ) ) )
                    {
                        const int file = open( ( folder.path / Folder::GetName( i ) ).c_str(), O_RDONLY );
                        benchmark::DoNotOptimize(
                            Parse( buffer, std::size_t( read( file, buffer, sizeof( buffer ) ) ) ) );
                        close( file );
                    }
                } );
        for ( std::thread& thread : threads )
            thread.join();
        utilisation.End();
    }
    state.counters["busy"] = utilisation.Get( state.range( 0 ) );
    state.SetItemsProcessed( state.iterations() * cCount );
}

/// Asks for all resources at once, the ones that need most first. The counters tell how long a request holds
/// up its caller, and how busy the workers were: to be compared with the plain threads.
void LoadAll( benchmark::State& state )
{
    const Folder& folder = GetFolder();
    GetConfigVarRegistry()
        ->Find( "resource_manager_thread_count" )
        ->SetFromString( std::to_string( state.range( 0 ) ) );
    GetConfigVarRegistry()->Find( "verbose_resource_loading" )->SetFromString( "0" );
    double requestSeconds = 0;
    Utilisation utilisation;
    for ( auto _ : state )
    {
        state.PauseTiming();
        Vfs vfs;
        vfs.AddAndWait(
            VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder.path.c_str() ) } } } );
        ResourceManager manager;
        manager.AddPlugin( MakeUnique<ItemPlugin>() );
        manager.Initialize( &vfs );
        std::vector<StringHash> names;
        for ( int i = cCount; i-- > 0; )
            names.emplace_back( Folder::GetName( i ) );
        state.ResumeTiming();

        const double start = GetSeconds();
        utilisation.Begin();
        for ( const StringHash name : names )
            manager.LoadResource( name, GetTypeHash<Item>(), false );
        requestSeconds += GetSeconds() - start;
        for ( const StringHash name : names )
            if ( !manager.LoadResource( name, GetTypeHash<Item>(), true )->IsLoaded() )
                state.SkipWithError( "not loaded" );
        utilisation.End();

        state.PauseTiming();
        manager.Shutdown();
        state.ResumeTiming();
    }
    state.SetItemsProcessed( state.iterations() * cCount );
    state.counters["request_us"] = requestSeconds / double( state.iterations() * cCount ) * 1e6;
    state.counters["busy"] = utilisation.Get( state.range( 0 ) );
}

} // namespace

BENCHMARK( ReadAndParse )->Arg( 2 )->Arg( 4 )->UseRealTime();
BENCHMARK( LoadAll )->Arg( 2 )->Arg( 4 )->UseRealTime();
