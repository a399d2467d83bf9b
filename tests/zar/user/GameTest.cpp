#include "ServicesTest.h"

#include <platform/win32/Host.h>
#include <platform/win32/Package.h>
#include <zar/application/TestApplication.h>

#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/user/ClipRecorder.h>
#include <vorl/user/Leaderboards.h>
#include <vorl/user/Presence.h>
#include <vorl/user/Workshop.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct HeadlessGame : ServicesTest
{
    /// Is run in every frame until it answers true.
    using Step = std::function<bool()>;

    HeadlessGame()
    {
        setenv( "HOME", ( home / "" ).c_str(), true );
        Win32::GetHost().Reset();
        gfe.installed = true;
    }

    ~HeadlessGame() override { Win32::SetHasPackage( false ); }

    /// Plays the steps one after another and answers the exit code.
    int Play( const std::vector<Step>& steps )
    {
        std::size_t done = 0;
        int frames = 0;
        const int exitCode = TestApplication::Execute(
            [&]( TestApplication& application )
            {
                application.InitPlatformServices();
                desc = application.GetDesc();
            },
            [&]( TestApplication& application )
            {
                gfe.AnswerAll();
                if ( done == steps.size() || ++frames > 100 )
                    application.RequestExit();
                else if ( steps[done]() )
                    ++done;
            } );
        EXPECT_EQ( done, steps.size() );
        return exitCode;
    }

    static Step Do( std::function<void()> action )
    {
        return [action]
        {
            action();
            return true;
        };
    }

    static UserInfo Player() { return Get<SignIn>().GetUsers()[0]; }

    /// What every platform offers: a sign-in, an achievement, a presence and a highlight.
    static std::vector<Step> Beginning()
    {
        return {
            Do( [] { Get<SignIn>().SignInUser( {} ); } ),
            [] { return Get<SignIn>().GetSignInStatus() == SignInStatus::Done; },
            Do( [] { Get<Achievements>().UnlockAchievement( Player(), "FIRST" ); } ),
            [] { return Get<Achievements>().IsAchievementUnlocked( Player(), "FIRST" ); },
            Do( [] { Get<Presence>().SetPresence( Player(), "Racing" ); } ),
            Do(
                [] {
                    Get<ClipRecorder>().RegisterHighlights( { { ClipHighlightKind::Incident, "crash" } } );
                } ),
            Do( [] { Get<ClipRecorder>().OpenSession( "race" )->OpenGroup(); } ),
            Do( [] { Get<ClipRecorder>().OpenSession( "race" )->SetVideoHighlight( "crash", 10, 5 ); } ),
        };
    }

    const TemporaryFolder home;
};

} // namespace

TEST_F( HeadlessGame, PlaysOnSteam )
{
    steam.boards["laps"] = { Steam::BoardOrder::Ascending, { { 7, 60 }, { 8, 90 } } };
    steam.items[1] = { .details = { .title = "Canyon" }, .preview = "png" };
    steam.items[2] = { .failed = { "RequestUGCDetails" } };
    steam.items[3] = { .details = { .title = "Dunes" }, .preview = "png", .failed = { "UGCDownload" } };

    constexpr auto cView = LeaderboardView::Global;
    Texts titles;
    const auto listTitles = [&]
    {
        for ( const WorkshopItemDescription* item : Get<Workshop>().GetSearchResults() )
            titles.emplace_back( item->GetTitle() );
    };
    std::vector<Step> steps = Beginning();
    steps.insert( steps.end(),
        {
            Do( [] { Get<Leaderboards>().AddLeaderboard( "laps", false, "Laps" ); } ),
            Do( [] { Get<Leaderboards>().UploadScore( Player(), "laps", { 75 } ); } ),
            Do( [] { Get<Leaderboards>().RequestScores( "laps", cView ); } ),
            [] { return Get<Leaderboards>().GetEntryCount( cView ) == 3; },
            Do(
                [] {
                    EXPECT_THAT( Get<Leaderboards>().GetEntries( cView )[1],
                        FieldsAre( 2, "Player", true, 75, _, _ ) );
                } ),
            Do( [&] { Get<Workshop>().SearchItems( "", 0, listTitles ); } ),
            [&] { return !titles.empty(); },
        } );
    EXPECT_EQ( Play( steps ), 0 );

    EXPECT_THAT( desc.m_platformValues, ElementsAre( Pair( "STEAM_ID", "1000" ) ) );
    EXPECT_TRUE( steam.achievements["FIRST"].achieved );
    EXPECT_EQ( steam.presence["steam_display"], "#Racing" );
    EXPECT_THAT( titles, ElementsAre( "Canyon", "ERROR_WORKSHOP_ITEM_TITLE", "Dunes" ) );
    EXPECT_EQ( gfe.clips.size(), 1u );
    EXPECT_THROW( GetUserServices(), AbortReported );
}

TEST_F( HeadlessGame, PlaysInAPackageAcrossSuspendAndResume )
{
    Win32::SetHasPackage( true );
    const auto suspendAndResume = [&]
    {
        Get<Presence>().SetPresence( Player(), "Away" );
        ApplicationAbstract::Instance()->OnSuspend();
        EXPECT_FALSE( gdk.servicesScid );
        ApplicationAbstract::Instance()->OnResume();
    };
    std::vector<Step> steps = Beginning();
    steps.push_back( Do( suspendAndResume ) );
    steps.push_back( Do( [] { Get<Achievements>().SetAchievementProgress( Player(), "SECOND", 1, 4 ); } ) );
    EXPECT_EQ( Play( steps ), 0 );

    const char* scid = "00000000-0000-0000-0000-00001234abcd";
    EXPECT_THAT( desc.m_platformValues, ElementsAre( Pair( "SCID", scid ) ) );
    EXPECT_THAT( gdk.progress[1001], ElementsAre( Pair( "FIRST", 100 ), Pair( "SECOND", 25 ) ) );
    EXPECT_THAT( gdk.presence[1001], FieldsAre( scid, "Away" ) );
    EXPECT_EQ( gfe.clips.size(), 1u );
}

TEST_F( HeadlessGame, FailsWithoutSteamUnlessThatIsDisabled )
{
    steam.running = false;
    EXPECT_EQ( Play( {} ), EXIT_FAILURE );
    EXPECT_THAT( desc.m_platformValues, IsEmpty() );
    EXPECT_THAT(
        reports.TakeLines(), Contains( StartsWith( "ERROR: failed to initialize Steam services." ) ) );

    ConfigVariableBase& disableSteam = *GetConfigVarRegistry()->Find( "disable_steam" );
    disableSteam.SetFromString( "1" );
    EXPECT_EQ( Play( { [] { return !Get<Achievements>().ShowAchievements(); } } ), 0 );
    disableSteam.ResetToDefault();
}
