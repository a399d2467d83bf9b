#pragma once

#include <cstdio>
#include <functional>
#include <iostream>

#include <benchmark/benchmark.h>

#include <platform/pads/Host.h>
#include <platform/xaudio2/Host.h>
#include <samples/game/code/Game.h>
#include <support/TemporaryFolder.h>

/// The sample game from its first level on, with a pad, and with frames that come when they are asked for:
///
///     SteppedGame::Run( "dx12", false, []( SteppedGame& game ) { game.Step(); } );
class SteppedGame final : public Yard::Game
{
public:
    static constexpr char cData[] = SOURCES "samples/game/data/";
    static constexpr int cFramesPerSecond = 50;

    using Script = std::function<void( SteppedGame& )>;

    /// The game ends with the script.
    static int Run( const char* renderSystem, bool drawsOnOwnThread, Script script )
    {
        XAudio2::GetHost().Reset( { XAudio2::Drive::Hand } );
        Pads::GetHost().Reset();
        Pads::GetHost().PlugXInput( 0 );
        return Vorl::RunApplication(
            Vorl::MakeUnique<SteppedGame>( renderSystem, drawsOnOwnThread, std::move( script ) ), {} );
    }

    SteppedGame( const char* renderSystem, bool drawsOnOwnThread, Script script )
        : Game( { .dataFolder = cData, .render = { renderSystem }, .drawsOnOwnThread = drawsOnOwnThread } )
        , m_script( std::move( script ) )
    {
        SetFixedStep( 1.0f / cFramesPerSecond );
    }

    /// One update and its picture.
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

    const Script m_script;
};

/// The `main` of a program that measures the game.
inline int RunGameBenchmarks( int count, char** arguments )
{
    const TemporaryFolder home; // for the log and the settings
    setenv( "HOME", ( home / "" ).c_str(), true );
    // The engine's log would bury the results.
    std::cout.rdbuf( std::cerr.rdbuf() );
    if ( !std::freopen( "/dev/null", "w", stdout ) )
        return EXIT_FAILURE;
    benchmark::Initialize( &count, arguments );
    benchmark::RunSpecifiedBenchmarks();
    return EXIT_SUCCESS;
}
