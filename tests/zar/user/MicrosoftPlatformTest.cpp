#include "ServicesTest.h"

#include <vorl/input/InputContext.h>
#include <vorl/user/Presence.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct OnMicrosoft : ServicesTest
{
    OnMicrosoft()
    {
        gdk.accounts = { { 1, 1001, "Ann" }, { 2, 1002, "Bob", true } };
        Start( "SCID", "game" );
        Get<SignIn>().AddListener( &listener );
    }

    UserInfo SignInAccount( std::size_t account )
    {
        gdk.chosenAccount = account;
        Get<SignIn>().SignInUser( { .allowUi = true } );
        RunFrames();
        return Get<SignIn>().GetUsers().back();
    }

    std::optional<InputContext> input{ std::in_place };
    SignInRecorder listener;
};

/// The index of the controller of the device whose id is 0xAB and zeros.
const std::string cDeviceHash =
    std::to_string( StringHash::CalcHash( "[AB" + std::string( 62, '0' ) + "]" ) );
const std::string cNoController = "controllerId.GetType() != INPUT_DEVICE_INVALID";

} // namespace

TEST_F( OnMicrosoft, ThePickerDecidesTheSignIn )
{
    using enum SignInStatus;
    SignIn& signIn = Get<SignIn>();
    EXPECT_EQ( signIn.GetSignInStatus(), NotSignedIn );

    const struct
    {
        Gdk::Picker picker;
        SignInStatus atOnce, later;
    } cases[] = { { Gdk::Picker::Refused, NotSignedIn, NotSignedIn },
        { Gdk::Picker::Cancelled, InProgress, NotSignedIn }, { Gdk::Picker::Chosen, InProgress, Done } };

    gdk.chosenAccount = 1;
    for ( const auto& expected : cases )
    {
        gdk.picker = expected.picker;
        EXPECT_EQ( signIn.SignInUser( { .allowUi = true } ), expected.atOnce );
        EXPECT_EQ( signIn.SignInUser( { .allowUi = true } ), expected.atOnce );
        RunFrames();
        EXPECT_EQ( signIn.GetSignInStatus(), expected.later );
    }
    EXPECT_EQ( listener.heard, Texts{ "+2" } );
    EXPECT_THAT( reports.TakeLines(), Contains( "[ERROR] XUserAddResult=0x80004004" ) );
    const UserInfo user = signIn.GetUsers()[0];
    EXPECT_TRUE( user.isGuest );
    EXPECT_EQ( user.ToString(),
        "User name : Bob, user id:2, controller id : ControllerId( KEYBOARD, 0 )ControllerId( MOUSE, 0 )" );
}

TEST_F( OnMicrosoft, ThePlatformMovesDevicesAndSignsOut )
{
    SignInAccount( 0 );
    input.reset();
    SignInAccount( 1 );
    SignIn& signIn = Get<SignIn>();
    EXPECT_EQ( signIn.GetSignInStatus(), SignInStatus::InProgress ) << "the second has no controller";

    gdk.MoveDevice( { { 0xAB }, 0, 1 } );
    gdk.MoveDevice( { { 0xAB }, 1, 2 } );
    gdk.ChangeUser( 1, Gdk::XUserChangeEvent::SigningOut );
    RunFrames();
    EXPECT_EQ( signIn.GetSignInStatus(), SignInStatus::Done );
    EXPECT_EQ( signIn.GetUsers()[0].controllers.size(), 2u );
    EXPECT_EQ( signIn.GetUsers()[1].controllers.size(), 1u );
    EXPECT_EQ( reports.TakeAssertions(), Texts( 3, cNoController ) );

    listener.next = [&] { EXPECT_EQ( KeysOf( signIn ), ( Texts{ "1", "2" } ) ); };
    gdk.ChangeUser( 1, Gdk::XUserChangeEvent::SignedOut );
    RunFrames();
    EXPECT_EQ( KeysOf( signIn ), Texts{ "2" } );
    EXPECT_THAT( listener.heard,
        ElementsAre( "+1", "+2", "1+" + cDeviceHash, "1-" + cDeviceHash, "2+" + cDeviceHash, "-1" ) );
    EXPECT_FALSE( gdk.achievementUsers.contains( 1001 ) );
}

TEST_F( OnMicrosoft, AListenerMayClearTheUsers )
{
    SignIn& signIn = Get<SignIn>();
    SignInRecorder second;
    signIn.AddListener( &second );
    const std::function<void()> changes[] = { [&] { gdk.ChangeUser( 1, Gdk::XUserChangeEvent::SignedOut ); },
        [&] {
            gdk.MoveDevice( { { 0xAB }, 0, 1 } );
        } };
    for ( const auto& change : changes )
    {
        SignInAccount( 0 );
        listener.next = [&]
        {
            signIn.SignInUser( { .clearSignedInUsers = true } );
            gdk.holdTasks = true;
        };
        change();
        RunFrames();
        EXPECT_THAT( KeysOf( signIn ), IsEmpty() );
        EXPECT_EQ( signIn.GetSignInStatus(), SignInStatus::InProgress );
        gdk.holdTasks = false;
    }
    EXPECT_THAT( second.heard, ElementsAre( "+1", "-1", "+1", "1+" + cDeviceHash ) );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ cNoController } );
}

TEST_F( OnMicrosoft, ProgressIsSentInPercent )
{
    const UserInfo user = SignInAccount( 0 );
    Achievements& achievements = Get<Achievements>();
    const std::tuple<std::uint64_t, std::uint64_t, int> cases[] = { { 1, 3, 33 }, { 5, 3, 166 },
        { 256, 100, 255 }, { UINT64_MAX, 1, 255 }, { 5, 0, 0 }, { 671089, 671089, 100 } };
    for ( const auto& [current, maximum, percent] : cases )
    {
        gdk.progress.clear();
        achievements.SetAchievementProgress( user, "A", current, maximum );
        EXPECT_EQ( gdk.progress[1001]["A"], percent );
        EXPECT_EQ( achievements.IsAchievementUnlocked( user, "A" ), percent >= 100 );
    }

    achievements.UnlockAchievement( UserInfo(), "A" );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( "ERROR: XblAchievementsManagerIsUserInitialized failed!",
            "ERROR: XblAchievementsManagerUpdateAchievement failed with result=0x80004005" ) );
}

TEST_F( OnMicrosoft, APresenceOutlivesItsCallerButNotTheServices )
{
    const UserInfo user = SignInAccount( 0 );
    Presence& presence = Get<Presence>();
    presence.SetPresence( user, "a token that is too long to lie inside its string" );
    presence.SetPresence( UserInfo(), "nobody" );
    gdk.presenceResult = Gdk::E_FAIL;
    presence.SetPresence( user, "refused" );
    RunFrames();

    gdk.presenceResult = 0;
    presence.SetPresence( user, "cancelled" );
    Get<SignIn>().SignInUser( {} );
    services.reset();
    EXPECT_THAT( gdk.presence, ElementsAre( Pair( 1001, FieldsAre( "game", StartsWith( "a token" ) ) ) ) );
    EXPECT_TRUE( gdk.tasks.empty() );
}

TEST_F( OnMicrosoft, AnOverlongScidIsNotSent )
{
    Start( "SCID", std::string( 40, 'x' ).c_str() );
    Get<Presence>().SetPresence( SignInAccount( 0 ), "menu" );
    EXPECT_TRUE( gdk.tasks.empty() );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "SCID" ) ) );
}

TEST_F( OnMicrosoft, GoesOnWithoutTheOnlineServicesButNotWithoutAQueue )
{
    gdk.servicesResult = Gdk::E_FAIL;
    Start( "SCID", "" );
    EXPECT_THAT( reports.TakeLines(), IsEmpty() );
    Start( "SCID", "game" );
    EXPECT_EQ( reports.TakeLines(), Texts{ "ERROR: XboxLive initialization failed: 0x80004005" } );
    gdk.queueResult = Gdk::E_FAIL;
    EXPECT_THROW( Start( "SCID", "game" ), AbortReported );
}
