// needs: platform_pads platform_xaudio2 samples_game_code
//
// What it costs to draw: the sample game at 1280 x 720, as its player sees it. "Time" is what a frame takes, "CPU" what
// all threads use for it together. Of that, "translation" is the share of the card's queues, and "driver" that of
// Vulkan's own threads.
#include <fstream>
#include <iostream>

#include <benchmark/benchmark.h>

#include <platform/gpu/Machine.h>
#include <platform/pads/Host.h>
#include <platform/xaudio2/Host.h>
#include <samples/game/code/Game.h>
#include <support/TemporaryFolder.h>

using namespace Vorl;

namespace
{

constexpr int cFramesPerSecond = 50;

/// In nanoseconds, by the names of threads.
std::map<std::string, double> GetProcessorTimes()
{
    std::map<std::string, double> times;
    for ( const auto& thread : std::filesystem::directory_iterator( "/proc/self/task" ) )
    {
        std::string name;
        double time = 0;
        std::ifstream( thread.path() / "comm" ) >> name;
        std::ifstream( thread.path() / "schedstat" ) >> time;
        times[name.substr( 0, name.find( '-' ) )] += time;
    }
    return times;
}

/// The game from its first level on, with frames that come when they are asked for.
class SteppedGame final : public Yard::Game
{
public:
    SteppedGame( const char* renderSystem, std::function<void( SteppedGame& )> script )
        : Game( { .dataFolder = SOURCES "samples/game/data/", .render = { renderSystem } } )
        , m_script( std::move( script ) )
    {
        SetFixedStep( 1.0f / cFramesPerSecond );
    }

    void Step()
    {
        while ( HandleMessage() )
            ;
        RunFrame();
    }

private:
    void Work() override
    {
        Game::Work();
        Play();
        m_script( *this );
        RequestExit();
    }

    const std::function<void( SteppedGame& )> m_script;
};

void Frame( benchmark::State& state, const char* renderSystem )
{
    constexpr int cSettlingFrames = 2 * cFramesPerSecond;
    Gpu::GetMachine().draws = state.range();
    XAudio2::GetHost().Reset( { XAudio2::Drive::Hand } );
    Pads::GetHost().Reset();
    Pads::GetHost().PlugXInput( 0 );
    const auto script = [&]( SteppedGame& game )
    {
        for ( int frame = 0; frame < cSettlingFrames; ++frame )
            game.Step();
        Gpu::GetMachine().Finish();
        auto before = GetProcessorTimes();
        for ( auto _ : state )
            game.Step();
        Gpu::GetMachine().Finish();

        double all = 0;
        auto times = GetProcessorTimes();
        for ( auto& [name, time] : times )
            all += time -= before[name];
        state.counters["translation"] = times["cards"] / all;
        state.counters["driver"] = ( times["vulkan"] + times["llvmpipe"] ) / all;
    };
    RunApplication( MakeUnique<SteppedGame>( renderSystem, script ), {} );
}

void SetUp( benchmark::internal::Benchmark* frames )
{
    frames->ArgName( "draws" )
        ->Arg( true )
        ->Arg( false )
        ->Iterations( 4 * cFramesPerSecond )
        ->MeasureProcessCPUTime()
        ->UseRealTime()
        ->Unit( benchmark::kMillisecond );
}

BENCHMARK_CAPTURE( Frame, dx11, "dx11" )->Apply( SetUp );
BENCHMARK_CAPTURE( Frame, dx12, "dx12" )->Apply( SetUp );

} // namespace

int main( int count, char** arguments )
{
    const TemporaryFolder home; // for the log and the settings
    setenv( "HOME", ( home / "" ).c_str(), true );
    // The engine's log would bury the results.
    std::cout.rdbuf( std::cerr.rdbuf() );
    if ( !std::freopen( "/dev/null", "w", stdout ) )
        return EXIT_FAILURE;
    benchmark::Initialize( &count, arguments );
    benchmark::RunSpecifiedBenchmarks();
}
