// needs: engine_blueprint engine_sound platform_gpu platform_pads platform_xaudio2 zar_config
//
// The sample game as a whole. Of a frame, "Time" is what the player waits and "CPU" what all threads use together; the
// lines above it tell where the latter goes. In no zone are the software card and the waking of threads.
#include <cmath>
#include <random>

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <platform/gpu/Machine.h>
#include <platform/gpu/Work.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/sound/SoundComponents.h>

#include "ModuleShares.h"
#include "PinThreads.h"
#include "SteppedGame.h"

using namespace Vorl;

namespace
{

constexpr int cFramesPerSecond = SteppedGame::cFramesPerSecond;

int Run( const char* renderSystem, SteppedGame::Script script, bool drawsOnOwnThread = false )
{
    Gpu::GetMachine().draws = false; // benchmark_platform_gpu measures that
    return SteppedGame::Run( renderSystem, drawsOnOwnThread, std::move( script ) );
}

/// One update, its picture and its sound.
void Step( SteppedGame& game )
{
    game.Step();
    const ProfilerScope zone( "Mixer" );
    XAudio2::GetHost().Render( 48000 / cFramesPerSecond );
}

/// A step, and how much work the card is given by it.
std::size_t CountDraws( SteppedGame& game )
{
    Gpu::GetMachine().Finish();
    Gpu::Recorder recorder;
    Step( game );
    return recorder.Take().size();
}

/// Yards side by side around the first, whose camera sees a hundred metres far. All their players walk in circles, and
/// each second one yard in five is shot at and has a crate dropped on it.
class Town
{
public:
    Town( World& world, std::int64_t entityCount )
        : m_world( world )
    {
        const int edge = int( std::ceil( std::sqrt( double( entityCount ) / cEntitiesPerYard ) ) );
        for ( int i = 0; i < edge * edge && std::ssize( m_yards ) * cEntitiesPerYard < entityCount; ++i )
            if ( const int x = i % edge - edge / 2, z = i / edge - edge / 2; x != 0 || z != 0 )
                AddYard( { cYardSize * float( x ), 0, cYardSize * float( z ) } );
    }

    void Stir()
    {
        const ProfilerScope zone( "Spawning" );
        const double angle = 2.0 * ++m_frame / cFramesPerSecond;
        Pads::GetHost().slots[0]->state.sticks[0] = {
            std::int16_t( 32767 * std::cos( angle ) ), std::int16_t( 32767 * std::sin( angle ) ) };
        for ( m_due += float( m_yards.size() ) / ( 5 * cFramesPerSecond ); m_due >= 1; --m_due )
        {
            const std::size_t yard = m_random() % m_yards.size();
            Spawn( "impact", m_yards[yard] + Math::Vector3( Draw( -4, 4 ), 0, Draw( -4, 4 ) ), 1 );
            m_world.RemoveEntity( m_dropped[yard] );
            m_dropped[yard] = Drop( m_yards[yard] );
        }
    }

private:
    static constexpr float cYardSize = 10, cModelScale = 0.01f;
    static constexpr int cEntitiesPerYard = 25; ///< with doors, flames and smoke

    void AddYard( Math::Vector3 middle )
    {
        struct Thing
        {
            const char* blueprint;
            Math::Vector3 place;
            float scale = 1;
        };

        for ( const Thing& thing :
            std::initializer_list<Thing>{ { "yard", {} }, { "home_gate", { -1, 0, -2.5f } },
                { "rival_gate", { -1, 0, 2.5f } }, { "torch", { -4, 0, 3 } }, { "torch", { 4, 0, 4 } },
                { "wreck", { -1.5f, 0, 0 }, cModelScale }, { "wreck", { -4, 0, 1 }, cModelScale } } )
            Spawn( thing.blueprint, middle + thing.place, thing.scale );
        // Only the first player listens.
        m_world.RemoveComponents<EarsComponent>(
            Spawn( "player", middle + Math::Vector3( -3, 0.3f, -2.5f ), cModelScale ) );
        for ( const float x : { 1.0f, 3.0f } )
            for ( const float z : { -3.5f, -1.5f } )
                Spawn( "crate", middle + Math::Vector3( x, 0.5f, z ), cModelScale );
        m_yards.push_back( middle );
        m_dropped.push_back( Drop( middle ) );
    }

    Entity Drop( Math::Vector3 yard )
    {
        return Spawn( "crate", yard + Math::Vector3( Draw( 1, 3 ), 2, Draw( 1.5f, 2.5f ) ), cModelScale );
    }

    Entity Spawn( const char* blueprint, Math::Vector3 place, float scale )
    {
        return SpawnFromBlueprint(
            m_world, blueprint, { .position = place, .scale = Math::Vector3( scale ) } );
    }

    float Draw( float least, float most )
    {
        return std::uniform_real_distribution( least, most )( m_random );
    }

    World& m_world;
    std::vector<Math::Vector3> m_yards;
    std::vector<Entity> m_dropped; ///< one in each yard
    std::mt19937 m_random;
    int m_frame = 0;
    float m_due = 0;
};

// With so many entities, on 8 threads. As the game ships, pictures are made beside the updates, at their own pace.
void Frame( benchmark::State& state, const char* renderSystem, bool drawsOnOwnThread = false )
{
    constexpr int cSettlingFrames = 5 * cFramesPerSecond, cProfiledFrames = 2 * cFramesPerSecond;
    GetConfigVarRegistry()->Find( "task_scheduler_thread_count" )->SetFromString( "8" );
    Run(
        renderSystem,
        [&]( SteppedGame& game )
        {
            Town town( game.GetWorld(), state.range() );
            const auto play = [&]( int frames )
            {
                while ( frames-- > 0 )
                {
                    town.Stir();
                    Step( game );
                }
            };
            play( cSettlingFrames );
            PinThreads();
            for ( auto _ : state )
                play( 1 );
            state.counters["entities"] = game.GetWorld().GetEntityCount();
            state.counters["draws"] = double( CountDraws( game ) );

            ModuleShares shares;
            play( cProfiledFrames );
            shares.Print( cProfiledFrames );
        },
        drawsOnOwnThread );
}

constexpr char cFirstFrameOption[] = "--first-frame";

/// Ends the process as soon as the card has drawn something of the level.
int ShowFirstFrame( const char* renderSystem )
{
    Run( renderSystem, []( SteppedGame& game ) { std::_Exit( CountDraws( game ) == 0 ); } );
    return EXIT_FAILURE;
}

/// The next to read the game's data gets it from the disk.
void ForgetData()
{
    for ( const auto& entry : std::filesystem::recursive_directory_iterator( SteppedGame::cData ) )
    {
        const int file = open( entry.path().c_str(), O_RDONLY );
        posix_fadvise( file, 0, 0, POSIX_FADV_DONTNEED );
        close( file );
    }
}

// From the start of a process to the first picture of the level: less than a second.
void FirstFrame( benchmark::State& state, const char* renderSystem )
{
    const char* const arguments[] = { "/proc/self/exe", cFirstFrameOption, renderSystem, nullptr };
    for ( auto _ : state )
    {
        state.PauseTiming();
        ForgetData();
        state.ResumeTiming();
        pid_t child;
        int status = EXIT_FAILURE;
        if ( posix_spawn(
                 &child, arguments[0], nullptr, nullptr, const_cast<char**>( arguments ), environ ) == 0 )
            waitpid( child, &status, 0 );
        if ( status != EXIT_SUCCESS )
            return state.SkipWithError( "nothing was drawn" );
    }
}

void SetUpFrames( benchmark::internal::Benchmark* frames )
{
    frames->Iterations( 4 * cFramesPerSecond )->MeasureProcessCPUTime()->Unit( benchmark::kMillisecond );
}

BENCHMARK_CAPTURE( FirstFrame, dx11, "dx11" )->Iterations( 5 )->Unit( benchmark::kMillisecond );
BENCHMARK_CAPTURE( FirstFrame, dx12, "dx12" )->Iterations( 5 )->Unit( benchmark::kMillisecond );
BENCHMARK_CAPTURE( Frame, dx11, "dx11" )->Arg( 20'000 )->Apply( SetUpFrames );
BENCHMARK_CAPTURE( Frame, dx12_as_shipped, "dx12", true )->Arg( 20'000 )->Apply( SetUpFrames );
BENCHMARK_CAPTURE( Frame, dx12, "dx12" )->Arg( 10'000 )->Arg( 20'000 )->Arg( 40'000 )->Apply( SetUpFrames );

} // namespace

int main( int count, char** arguments )
{
    if ( count == 3 && std::string_view( arguments[1] ) == cFirstFrameOption )
        return ShowFirstFrame( arguments[2] );
    return RunGameBenchmarks( count, arguments );
}
