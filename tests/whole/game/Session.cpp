#include "Session.h"

#include <thread>

#include <platform/com/Object.h>
#include <platform/gpu/Machine.h>
#include <platform/win32/Host.h>
#include <platform/xaudio2/Host.h>
#include <vorl/blueprint/BlueprintComponent.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/component/IdComponent.h>
#include <vorl/gui/text/Dictionary.h>

using namespace Vorl;

Session::Session( Yard::GameOptions options, Script script )
    : Game( std::move( options ) )
    , m_script( std::move( script ) )
{
    SetFixedStep( 1.0f / cFramesPerSecond );
}

void Session::Work()
{
    Game::Work();
    Wait( 2 );
    m_script( *this );
    RequestExit();
}

void Session::Wait( int frames )
{
    while ( frames-- > 0 )
    {
        while ( HandleMessage() )
            ;
        RunFrame();
        const std::vector<float> samples = XAudio2::GetHost().Render( 48000 / cFramesPerSecond );
        for ( std::size_t i = 0; i < samples.size(); ++i )
            m_peaks[i % 2] = std::max( m_peaks[i % 2], std::abs( samples[i] ) );
    }
}

bool Session::WaitUntil( const std::function<bool()>& condition, int frames )
{
    // Not as fast as frames can go: what is waited for may be the work of another thread.
    for ( ; frames > 0 && !condition(); --frames )
    {
        Wait( 1 );
        std::this_thread::sleep_for( std::chrono::milliseconds( 2 ) );
    }
    return frames > 0;
}

void Session::Press( std::uint16_t buttons )
{
    GetPad().state.buttons = buttons;
    Wait( 2 );
    GetPad().state.buttons = 0;
    Wait( 2 );
}

bool Session::WalkTo( float x, float z )
{
    const Entity player = FindNamed( "player" );
    auto& stick = GetPad().state.sticks[0];
    bool isThere = false;
    for ( int frame = 0; frame < 5 * cFramesPerSecond && !isThere; ++frame )
    {
        const Math::Vector3 place = GetPosition( player ), way( x - place.x, 0, z - place.z );
        isThere = way.Length() < 0.1f;
        stick.x = std::int16_t( 32767 * way.z / way.Length() );
        stick.y = std::int16_t( 32767 * way.x / way.Length() );
        Wait( 1 );
    }
    stick = {};
    Wait( 2 );
    return isThere;
}

std::vector<Entity> Session::FindAll( const char* blueprint )
{
    std::vector<Entity> found;
    GetWorld().Visit<const BlueprintComponent>(
        [&]( Entity ent, const BlueprintComponent& origin )
        {
            if ( origin.blueprint.Get() && origin.blueprint.Get()->GetName() == blueprint )
                found.push_back( ent );
        } );
    return found;
}

Entity Session::FindNamed( const char* name )
{
    Entity found;
    GetWorld().Visit<const IdComponent>(
        [&]( Entity ent, const IdComponent& id ) { found = id.GetName() == name ? ent : found; } );
    return found;
}

std::array<float, 2> Session::Listen( int frames )
{
    m_peaks = {};
    Wait( frames );
    return m_peaks;
}

std::vector<Gpu::Work> Session::Watch()
{
    Gpu::Recorder recorder;
    recorder.Take();
    std::vector<Gpu::Work> work;
    // A thread that draws is at most some states behind.
    for ( int frame = 0; frame < 5; ++frame )
    {
        Wait( 1 );
        std::ranges::move( recorder.Take(), std::back_inserter( work ) );
    }
    return work;
}

bool Session::IsDrawn( const char* program )
{
    const auto uses = [&]( const Gpu::Work& draw ) { return Uses( draw, program ); };
    return WaitUntil( [&] { return std::ranges::any_of( Watch(), uses ); } );
}

bool Uses( const Gpu::Work& draw, std::string_view entryPoint )
{
    return std::ranges::any_of(
        draw.pipeline->programs, [&]( const Gpu::Program& program ) { return program.name == entryPoint; } );
}

WholeGame::WholeGame()
    : options{ data.c_str(), { GetParam() } }
{
    std::filesystem::copy( GAME_DATA, data, std::filesystem::copy_options::recursive );
    setenv( "HOME", ( home / "" ).c_str(), true );
}

void WholeGame::Play( Session::Script script )
{
    Launch( MakeUnique<Session>( options, std::move( script ) ) );
}

void WholeGame::Launch( UniquePtr<Yard::Game> game )
{
    Gpu::GetMachine().Reset();
    Gpu::GetMachine().draws = draws;
    Win32::GetHost().Reset();
    XAudio2::GetHost().Reset( { XAudio2::Drive::Hand } );
    Pads::GetHost().Reset();
    Pads::GetHost().PlugXInput( 0 );
    game->GetDesc().m_displaySize = { 320, 180 }; // the software GPU really clears and copies each pixel

    EXPECT_EQ( RunApplication( std::move( game ), {} ), exitCode );

    EXPECT_THAT( Gpu::GetMachine().TakeComplaints(), testing::IsEmpty() );
    EXPECT_EQ( Com::g_liveObjects, 0 );
    EXPECT_EQ( XAudio2::GetHost().GetVoiceCount(), 0u );
    g_languages.ResetToDefault();
}

INSTANTIATE_TEST_SUITE_P( On, WholeGame, testing::Values( "dx11", "dx12" ),
    []( const auto& info ) { return std::string( info.param ); } );
