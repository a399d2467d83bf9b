// needs: platform_pads platform_xaudio2 samples_game_code
//
// What it costs to draw: the sample game at 1280 x 720, as its player sees it. "Time" is what a frame takes, "CPU" what
// all threads use for it together. Of that, "translation" is the share of the card's queues, and "driver" that of
// Vulkan's own threads.
#include <fstream>

#include <platform/gpu/Machine.h>

#include "SteppedGame.h"

namespace
{

constexpr int cFramesPerSecond = SteppedGame::cFramesPerSecond;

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

void Frame( benchmark::State& state, const char* renderSystem )
{
    constexpr int cSettlingFrames = 2 * cFramesPerSecond;
    Gpu::GetMachine().draws = state.range();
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
    SteppedGame::Run( renderSystem, true, script );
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
    return RunGameBenchmarks( count, arguments );
}
