#include "Session.h"
#include "Telling.h"

#include <vorl/blueprint/Spawning.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>

using namespace Vorl;

struct GameOnThreads : WholeGame
{
};

INSTANTIATE_TEST_SUITE_P(, GameOnThreads, testing::Values( "dx12" ) );

// To the last digit, with crates that fall on each other, a crowd on foot, and shots with their holes.
TEST_P( GameOnThreads, GoesTheSameWayOnAnyNumberOfThreads )
{
    constexpr int cFrames = 100;
    ConfigVariableBase& threadCount = *GetConfigVarRegistry()->Find( "task_scheduler_thread_count" );
    Telling expected;
    for ( const char* count : { "1", "4", "8" } )
    {
        threadCount.SetFromString( count );
        Play(
            [&]( Session& game )
            {
                game.Play();
                const auto spawn = [&]( const char* blueprint, const Math::Vector3& position )
                {
                    SpawnFromBlueprint( game.GetWorld(), blueprint,
                        { .position = position, .scale = Math::Vector3( 0.01f ) } );
                };
                for ( int i = 0; i < 40; ++i )
                    spawn( "crate",
                        { 1 + 0.7f * float( i % 3 ), 2 + 0.6f * float( i ), 0.8f * float( i % 4 ) } );
                for ( int i = 0; i < 24; ++i )
                    spawn( "player", { 0.6f * float( i % 8 ) - 4, 0.3f, 0.6f * float( i / 8 ) - 3 } );
                for ( int frame = 0; frame < cFrames; ++frame )
                {
                    auto& pad = Session::GetPad().state;
                    pad.sticks[0] = { std::int16_t( 32767 * std::sin( 0.05f * float( frame ) ) ),
                        std::int16_t( 32767 * std::cos( 0.05f * float( frame ) ) ) };
                    pad.buttons = frame % 40 == 20 ? Pads::XINPUT_GAMEPAD_A : 0;
                    game.Wait( 1 );
                }
                const Telling told = Tell( game.GetWorld() );
                if ( expected.empty() )
                    expected = told;
                for ( const auto& [path, first, second] : Compare( expected, told ) )
                    ADD_FAILURE() << path << ": " << first << ", on " << count << " threads " << second;
            } );
    }
    threadCount.ResetToDefault();
}
