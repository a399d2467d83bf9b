#include "ServicesTest.h"

#include <vorl/base/OutsideText.h>
#include <vorl/user/DefaultSignIn.h>
#include <vorl/user/Leaderboards.h>
#include <vorl/user/Workshop.h>
#include <vorl/user/mgdk/AchievementsMGDK.h>
#include <vorl/user/mgdk/SignInMGDK.h>
#include <vorl/user/steam/AchievementsSteam.h>
#include <vorl/user/steam/UserServicesSteam.h>
#include <vorl/user/steam/WorkshopSteam.h>

using namespace Vorl;
using namespace testing;

using Services = ServicesTest;

TEST_F( Services, ThePlatformValueChoosesTheBackEnds )
{
    const struct
    {
        const char* key;
        bool disableAchievements;
        std::type_index signIn, achievements, workshop;
    } cases[] = {
        { nullptr, false, typeid( DefaultSignIn ), typeid( AchievementsDummy ), typeid( WorkshopDummy ) },
        { "SCID", false, typeid( SignInMGDK ), typeid( AchievementsMGDK ), typeid( WorkshopDummy ) },
        { "STEAM_ID", false, typeid( SignInSteam ), typeid( AchievementsSteam ), typeid( WorkshopSteam ) },
        { "STEAM_ID", true, typeid( SignInSteam ), typeid( AchievementsDummy ), typeid( WorkshopSteam ) },
    };

    for ( const auto& expected : cases )
    {
        desc.m_disableAchievements = expected.disableAchievements;
        Start( expected.key, "1000" );
        EXPECT_EQ( expected.signIn, typeid( Get<SignIn>() ) );
        EXPECT_EQ( expected.achievements, typeid( Get<Achievements>() ) );
        EXPECT_EQ( expected.workshop, typeid( Get<Workshop>() ) );
    }
}

TEST_F( Services, MisuseIsReported )
{
    struct Late : UserService
    {
        void Initialize() override { calls += 'i'; }

        void Update( float ) override { calls += 'u'; }

        void Suspend() override { calls += 's'; }

        void Resume() override { calls += 'r'; }

        std::string calls;
    };

    EXPECT_THROW( GetUserServices(), AbortReported );
    Start();
    EXPECT_THROW( CreateUserServices( desc ), AbortReported );
    EXPECT_THROW( Get<Late>(), AbortReported );

    services->AddService<Late>( MakeUnique<Late>() );
    EXPECT_THROW( services->AddService<Late>( MakeUnique<Late>() ), AbortReported );
    EXPECT_EQ( reports.TakeAssertions(), Texts( 2, "!m_initialized" ) );
    services->Suspend();
    services->Resume();
    RunFrames();
    EXPECT_EQ( Get<Late>().calls, "sru" );

    services.reset();
    EXPECT_THROW( GetUserServices(), AbortReported );
}

TEST_F( Services, SigningInAgainReplacesTheControllers )
{
    Start();
    SignIn& signIn = Get<SignIn>();
    constexpr ControllerId cPad{ INPUT_DEVICE_PAD, 1 }, cMouse{ INPUT_DEVICE_MOUSE, 0 };
    signIn.SignInUser( { .controllerIds = { cPad, cMouse, cPad }, .userId = "ann" } );
    EXPECT_THAT(
        reports.TakeLines(), Contains( "SignIn: User status changed : 0. Name : User name : , user id:ann, "
                                       "controller id : ControllerId( PAD, 1 )ControllerId( MOUSE, 0 )" ) );

    signIn.SignInUser( { .userId = "bob" } );
    signIn.SignInUser( { .controllerIds = { cMouse }, .userId = "ann" } );
    EXPECT_EQ( KeysOf( signIn ), ( Texts{ "bob", "ann" } ) );
    EXPECT_EQ( signIn.GetUsers()[1].controllers, Vector<ControllerId>{ cMouse } );
}

TEST_F( Services, GeneratedKeysSkipThoseThatAreTaken )
{
    Start();
    SignIn& signIn = Get<SignIn>();
    signIn.SignInUser( {} );
    const int first = std::stoi( KeysOf( signIn )[0] );
    signIn.SignInUser( { .userId = std::to_string( first + 1 ).c_str() } );
    signIn.SignInUser( {} );
    EXPECT_THAT( KeysOf( signIn ), ElementsAre( _, _, std::to_string( first + 2 ) ) );
}

TEST_F( Services, ListenersComeAndGoDuringACall )
{
    Start();
    SignIn& signIn = Get<SignIn>();
    SignInRecorder first, removed, last, added;
    first.next = [&]
    {
        signIn.RemoveListener( &first );
        signIn.RemoveListener( &removed );
        signIn.AddListener( &added );
    };
    for ( SignInRecorder* listener : { &first, &removed, &last, &last } )
        signIn.AddListener( listener );
    signIn.SignInUser( { .userId = "a" } );
    signIn.RemoveListener( &last );
    signIn.RemoveListener( &removed );
    signIn.SignInUser( { .userId = "b" } );

    EXPECT_EQ( first.heard, Texts{ "+a" } );
    EXPECT_EQ( removed.heard, Texts{} );
    EXPECT_EQ( last.heard, ( Texts{ "+a", "+a", "+b" } ) );
    EXPECT_EQ( added.heard, Texts{ "+b" } );
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ "it == m_listeners.end()", "it != m_listeners.end()" } ) );
}

TEST_F( Services, WithoutAPlatformBoardsHaveNoRows )
{
    Start();
    Leaderboards& boards = Get<Leaderboards>();
    boards.AddLeaderboard( "laps", false, "" );
    boards.AddLeaderboard( "laps", true, "" );
    boards.RequestScores( "laps", LeaderboardView::Global );
    EXPECT_FALSE( boards.GetBoards().at( "laps" ) );
    EXPECT_EQ( boards.GetState(), LeaderboardStatus::Unavailable );
    EXPECT_EQ( boards.GetEntries( LeaderboardView::Global )->name, "ERROR_NAME" );
}

TEST( OutsideText, LosesItsControlCharacters )
{
    const std::pair<const char*, const char*> cases[] = {
        { "a\r\n\t\x1B[2J\x7F b", "a[2J b" },
        { "Żółw © €", "Żółw © €" },
        { "x\xC2\x9By", "xy" },
        { "x\xC2\x01\x9By", "xy" },
    };
    for ( const auto& [text, clean] : cases )
        EXPECT_EQ( WithoutControlCharacters( text ), clean );
}
