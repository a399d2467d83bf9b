// The game in its own loop of frames: it ends at any moment, and it runs for long.

#include "Session.h"

#include <climits>
#include <iostream>
#include <random>
#include <thread>

#include <platform/com/Object.h>
#include <platform/gpu/Machine.h>
#include <platform/win32/Message.h>
#include <platform/xaudio2/Host.h>
#include <support/Eventually.h>
#include <support/WholeFiles.h>
#include <vorl/memory/GlobalAllocator.h>

using namespace Vorl;
using namespace std::chrono_literals;

namespace
{

/// What the process holds.
struct Holdings
{
    std::ptrdiff_t threads = CountFiles( "/proc/self/task" );
    std::ptrdiff_t descriptors = CountFiles( "/proc/self/fd" );
    std::uint64_t bytes = CountBytes();

    static std::ptrdiff_t CountFiles( const char* folder )
    {
        return std::distance( std::filesystem::directory_iterator( folder ), {} );
    }

    /// What the engine has handed out, also to the card's driver; what the C library keeps varies by chance. Always 0
    /// on the system's heap, where a sanitizer looks for leaks.
    static std::uint64_t CountBytes()
    {
        AllocatorStats stats;
        GetGlobalAllocator().GetStats( stats );
        return stats.totalBytes;
    }
};

/// Somebody who never rests: walks in circles, shoots, saves, and has an editor open.
class Restless : public Yard::Game
{
public:
    static constexpr int cMenuFrames = 4;

    /// `afterFrame` is told how many there have been, first of none.
    Restless( const Yard::GameOptions& options, std::function<void( Restless&, int )> afterFrame )
        : Game( options )
        , m_data( options.dataFolder.c_str() )
        , m_afterFrame( std::move( afterFrame ) )
    {
        SetFixedStep( 1.0f / Session::cFramesPerSecond );
    }

    void CloseWindow() { Win32::PostMessageW( GetWindow().handle, Win32::WM_CLOSE, 0, 0 ); }

    bool resumes = false; ///< a saved game, in place of a new one
    Gpu::Pace pace = Gpu::Pace::Free;

private:
    void Work() override
    {
        XAudio2::GetHost().Reset( { XAudio2::Drive::Clock } );
        Gpu::GetMachine().SetPace( pace );
        Game::Work();
        m_afterFrame( *this, 0 );
    }

    void OnFrame( float seconds ) override
    {
        Game::OnFrame( seconds );
        if ( ++m_frame == 1 )
            SignIn();
        else if ( m_frame == 2 )
            ChangeLanguage();
        else if ( m_frame == cMenuFrames )
            resumes ? Resume() : Play();
        else if ( m_frame > cMenuFrames )
            Act();
        m_afterFrame( *this, m_frame );
    }

    void Act()
    {
        constexpr const char* cEdited[] = { "models/crate.mesh", "materials/yard.material",
            "effects/impact.blueprint", "player/player.animation_graph", "player/player.lua",
            "screens/name_tag.gui", "materials/paint.hlsl", "effects/smoke.particle", "sounds/shot.wav",
            "player/walking.action_map", "models/reed.skeleton" };
        auto& pad = Session::GetPad().state;
        pad.sticks[0].x = std::int16_t( 32767 * std::sin( float( m_frame ) / 8 ) );
        pad.sticks[0].y = std::int16_t( 32767 * std::cos( float( m_frame ) / 8 ) );
        pad.buttons = m_frame % 4 == 0 ? Pads::XINPUT_GAMEPAD_A : 0;
        if ( m_frame % 25 == 0 )
            pad.buttons |= Pads::XINPUT_GAMEPAD_Y;
        if ( m_frame % 5 == 0 )
        {
            const std::string file = m_data + cEdited[m_frame / 5 % std::size( cEdited )];
            WriteWholeFile( file, ReadWholeFile( file ) );
        }
    }

    const std::string m_data;
    const std::function<void( Restless&, int )> m_afterFrame;
    int m_frame = 0;
};

constexpr int cLastFrame = 60;

/// One run that ends at about that frame. All else about it is chosen by chance.
void EndAt( WholeGame& test, int lastFrame, std::mt19937& chance )
{
    enum Way
    {
        Quit,
        CloseWindow,
        OtherThread,
        WayCount
    };

    const auto way = Way( chance() % WayCount );
    const auto delay = chance() % 5000 * 1us;
    test.options.drawsOnOwnThread = chance() % 2;
    std::jthread other;
    auto game = MakeUnique<Restless>( test.options,
        [&]( Restless& game, int frame )
        {
            if ( frame != lastFrame )
                return;
            if ( way == Quit )
                game.RequestExit();
            else if ( way == CloseWindow )
                game.CloseWindow();
            else
                other = std::jthread(
                    [&]
                    {
                        std::this_thread::sleep_for( delay );
                        game.RequestExit();
                    } );
        } );
    game->resumes = lastFrame < cLastFrame && chance() % 3 == 0;
    game->pace = chance() % 2 ? Gpu::Pace::Free : Gpu::Pace::OnDemand;
    test.Launch( std::move( game ) );
    EXPECT_THAT( test.reports.TakeAssertions(), testing::IsEmpty() );
    test.reports.TakeLines();
}

/// Answers how many bytes more are held afterwards.
std::int64_t PlayMoments( WholeGame& test, int count, std::mt19937 chance )
{
    const Holdings before;
    for ( int moment = 0; moment < count && !test.HasFailure(); ++moment )
    {
        // In the menu, while the level loads, and in the thick of it.
        constexpr int cBounds[] = { 0, Restless::cMenuFrames, Restless::cMenuFrames + 3, cLastFrame };
        const int frame =
            std::uniform_int_distribution( cBounds[moment % 3], cBounds[moment % 3 + 1] - 1 )( chance );
        SCOPED_TRACE( testing::Message() << "moment " << moment << ", at frame " << frame );
        EndAt( test, frame, chance );
        // The system lists a thread a little longer than it takes to join it.
        EXPECT_TRUE( Eventually( [&] { return Holdings().threads <= before.threads; } ) );
        EXPECT_EQ( Holdings().descriptors, before.descriptors );
    }
    return std::int64_t( Holdings().bytes - before.bytes );
}

void EndAtMoments( WholeGame& test, int count )
{
    const int seed = testing::UnitTest::GetInstance()->random_seed();
    std::cout << "The same again with --gtest_random_seed=" << seed << std::endl;
    std::mt19937 chance( seed );
    test.draws = true;

    // What is made once and stays with the process, such as names and the log, is there after a whole run.
    EndAt( test, cLastFrame, chance );
    // The card and its driver keep what the last pictures needed until the next ones, by chance some KB more or less.
    // That is no leak, which would come again with the same moments.
    constexpr std::int64_t cSlack = 8 << 10;
    if ( PlayMoments( test, count, chance ) > cSlack )
    {
        EXPECT_LE( PlayMoments( test, count, chance ), cSlack );
    }
}

} // namespace

TEST_P( WholeGame, ItEndsAtAnyMoment )
{
    EndAtMoments( *this, 6 );
}

TEST_P( WholeGame, DISABLED_ItEndsAtAHundredMoments )
{
    EndAtMoments( *this, 100 );
}

// What comes and goes is at its least at some time in every minute; that must not rise.
TEST_P( WholeGame, DISABLED_NothingGrowsInTenMinutes )
{
    struct Least
    {
        Holdings held;
        std::size_t entities = SIZE_MAX, voices = SIZE_MAX;
        long cardObjects = LONG_MAX;
    };

    std::vector<Least> minutes;
    const auto start = std::chrono::steady_clock::now();
    Launch( MakeUnique<Restless>( options,
        [&]( Restless& game, int frame )
        {
            if ( frame % 50 != 49 )
                return;
            reports.TakeLines();
            const std::size_t minute = ( std::chrono::steady_clock::now() - start ) / 1min;
            if ( minute >= 10 )
                return game.RequestExit();
            minutes.resize( minute + 1 );
            const auto lower = []<class T>( T& least, auto now ) { least = std::min( least, T( now ) ); };
            Least& least = minutes.back();
            const Holdings now;
            lower( least.held.threads, now.threads );
            lower( least.held.descriptors, now.descriptors );
            lower( least.held.bytes, now.bytes );
            lower( least.entities, game.GetWorld().GetEntityCount() );
            lower( least.voices, XAudio2::GetHost().GetVoiceCount() );
            lower( least.cardObjects, Com::g_liveObjects.load() );
        } ) );

    ASSERT_EQ( minutes.size(), 10u );
    for ( const Least& least : minutes )
        std::cout << least.held.bytes << " bytes, " << least.entities << " entities\n";
    const Least &early = minutes[2], &late = minutes.back();
    EXPECT_LE( late.held.threads, early.held.threads );
    EXPECT_LE( late.held.descriptors, early.held.descriptors );
    EXPECT_LE( late.held.bytes, early.held.bytes + ( 1 << 20 ) );
    EXPECT_LE( late.entities, early.entities * 5 / 4 );
    EXPECT_LE( late.voices, early.voices * 5 / 4 );
    EXPECT_LE( late.cardObjects, early.cardObjects * 5 / 4 );
}
