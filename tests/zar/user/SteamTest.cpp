#include "ServicesTest.h"

#include <vorl/user/Leaderboards.h>
#include <vorl/user/PlatformInventory.h>
#include <vorl/user/Presence.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct OnSteam : ServicesTest
{
    OnSteam() { Start( "STEAM_ID", "1000" ); }

    /// A board of 25 strangers, of whom 103 is a friend, on which the user ranks 13th.
    Leaderboards& AddBoard()
    {
        for ( int i = 1; i <= 25; ++i )
            steam.boards["points"].Enter( { Steam::SteamId( 100 + i ), 1000 - 10 * i } );
        steam.people[103] = { "Ann", true, true };
        Leaderboards& boards = Get<Leaderboards>();
        boards.AddLeaderboard( "points", true, "" );
        boards.UploadScore( user, "points", { 875, 7 } ); // before Steam has found the board
        boards.UploadScore( user, "points", { 870, 1 } );
        RunFrames();
        return boards;
    }

    static std::vector<int> RanksOf( LeaderboardView view )
    {
        std::vector<int> ranks;
        for ( int i = 0; i < Get<Leaderboards>().GetEntryCount( view ); ++i )
            ranks.push_back( Get<Leaderboards>().GetEntries( view )[i].rank );
        return ranks;
    }

    const UserInfo user;
};

} // namespace

TEST_F( OnSteam, TheFirstUserIsTheAccount )
{
    SignIn& signIn = Get<SignIn>();
    for ( const char* key : { "mine", "mine", "0" } )
        signIn.SignInUser( { .userId = key } );
    EXPECT_EQ( KeysOf( signIn ), ( Texts{ "1", "0" } ) );
    EXPECT_EQ( signIn.GetUsers()[0].name, "guest" );
    EXPECT_EQ( signIn.GetUsers()[1].name, "Player" );

    Get<Presence>().SetPresence( user, "InMenu" );
    EXPECT_EQ( steam.presence["steam_display"], "#InMenu" );
}

TEST_F( OnSteam, AchievementsWaitForAUserAndTheGamesStatistics )
{
    Achievements& achievements = Get<Achievements>();
    const auto unlocks = [&]
    {
        RunFrames();
        achievements.UnlockAchievement( user, "WIN\x1B" );
        return achievements.IsAchievementUnlocked( user, "WIN\x1B" );
    };
    EXPECT_FALSE( unlocks() );
    steam.failed = { "RequestCurrentStats" };
    Get<SignIn>().SignInUser( {} );
    steam.Notify( "", Steam::UserStatsReceived_t{ 999, Steam::Result::Ok } );
    EXPECT_FALSE( unlocks() );

    RunFrames();
    steam.failed = {};
    achievements.UnlockAchievement( user, "EARLY" ); // has the statistics asked for again
    RunFrames();
    EXPECT_TRUE( achievements.IsAchievementUnlocked( user, "EARLY" ) );
    EXPECT_TRUE( achievements.IsAchievementUnlocked( user, "WIN\x1B" ) );
    EXPECT_TRUE( unlocks() );
    achievements.OnUserStatusChanged( user, UserStatus::SignedOut );
    EXPECT_FALSE( unlocks() );
    EXPECT_THAT( reports.TakeLines(), Contains( "Achievement stored: 'WIN" ) );

    EXPECT_TRUE( achievements.ShowAchievements() );
    steam.overlayEnabled = false;
    EXPECT_FALSE( achievements.ShowAchievements() );
    EXPECT_EQ( steam.overlayPages, Texts{ "Achievements" } );
}

TEST_F( OnSteam, WhatWaitsForAnAnswerIsNotLostWithIt )
{
    steam.refused = { "RequestCurrentStats", "FindOrCreateLeaderboard" };
    Achievements& achievements = Get<Achievements>();
    Leaderboards& boards = Get<Leaderboards>();
    Get<SignIn>().SignInUser( {} );
    boards.AddLeaderboard( "laps", true, "" );
    achievements.SetAchievementProgress( user, "FIVE", 5, 5 );
    boards.UploadScore( user, "laps", { 20 } );
    RunFrames();

    steam.refused = {};
    achievements.SetAchievementProgress( user, "FIVE", 1, 5 ); // of the next five
    boards.UploadScore( user, "laps", { 10 } );
    RunFrames( 2 );
    EXPECT_TRUE( achievements.IsAchievementUnlocked( user, "FIVE" ) );
    EXPECT_THAT( steam.boards["laps"].scores, ElementsAre( Field( &Steam::Score::value, 20 ) ) );
}

TEST_F( OnSteam, ProgressUnlocksAtItsMaximum )
{
    Get<SignIn>().SignInUser( {} );
    RunFrames();
    constexpr std::uint64_t cHuge = 1ull << 40;

    const struct
    {
        std::uint64_t current, maximum;
        std::tuple<std::uint32_t, std::uint32_t, bool> shown;
    } cases[] = {
        { 4, 5, { 4, 5, false } },
        { 7, 5, { 5, 5, true } },
        { cHuge / 2, cHuge, { 0x7FFFFFFF, 0xFFFFFFFF, false } },
        { cHuge - 1, cHuge, { 0xFFFFFFFE, 0xFFFFFFFF, false } },
        { cHuge, cHuge, { 0xFFFFFFFF, 0xFFFFFFFF, true } },
    };

    for ( const auto& expected : cases )
    {
        const Steam::Achievement& shown = steam.achievements["A"] = {};
        Get<Achievements>().SetAchievementProgress( user, "A", expected.current, expected.maximum );
        EXPECT_EQ( std::tuple( shown.current, shown.maximum, shown.achieved ), expected.shown );
    }

    steam.refused = { "IndicateAchievementProgress", "SetAchievement", "GetAchievement" };
    Get<Achievements>().SetAchievementProgress( user, "A", 5, 5 );
    Get<Achievements>().UnlockAchievement( user, "A" );
    EXPECT_FALSE( Get<Achievements>().IsAchievementUnlocked( user, "A" ) );
    EXPECT_EQ(
        reports.TakeAssertions(), Texts{ "ERROR: IndicateAchievementProgress failed! There is no 'A'" } );
}

TEST_F( OnSteam, ABoardHasThreeViews )
{
    using enum LeaderboardView;
    Leaderboards& boards = AddBoard();
    boards.RequestScores( "points", Global );
    boards.RequestScores( "points", AroundUser );
    boards.RequestFriendsScores( "points" );
    EXPECT_EQ( boards.GetRequestStatus( Global ), LeaderboardStatus::InFlight );
    RunFrames();
    EXPECT_THAT( RanksOf( Global ), ElementsAre( 1, 2, 3, 4, 5, 6, 7, 8, 9, 10 ) );
    EXPECT_THAT( RanksOf( AroundUser ), ElementsAre( 8, 9, 10, 11, 12, 13, 14, 15, 16, 17 ) );
    ASSERT_THAT( RanksOf( RequestedFriends ), ElementsAre( 3, 13 ) );
    EXPECT_EQ( boards.GetTotalEntryCount( Global ), 26 );

    const LeaderboardEntry* rows = boards.GetEntries( RequestedFriends );
    EXPECT_THAT( rows[1], FieldsAre( 13, "Player", true, 875, 7, steam.localUser ) );
    EXPECT_THAT( rows[0], FieldsAre( 3, "", false, 970, 0, 103u ) );
    RunFrames();
    EXPECT_EQ( rows[0].name, "Ann" );

    for ( Steam::SteamId id = 101; id <= 125; ++id )
        steam.people[id].isFriend = true;
    boards.RequestScores( "points", Friends );
    RunFrames();
    EXPECT_EQ( boards.GetEntryCount( Friends ), 10 );

    boards.ShowProfile( 103, "" );
    EXPECT_EQ( steam.overlayPages, Texts{ "https://steamcommunity.com/profiles/103" } );
}

TEST_F( OnSteam, ScoresBeyond32BitsBecomeTheNearestThatFit )
{
    AddBoard().UploadScore( user, "points", { 3'000'000'000, -3'000'000'000 } );
    EXPECT_THAT(
        steam.boards["points"].scores[0], FieldsAre( steam.localUser, INT32_MAX, ElementsAre( INT32_MIN ) ) );
}

TEST_F( OnSteam, ABoardWithoutAnAnswerHasNoRows )
{
    using enum LeaderboardStatus;
    constexpr auto cView = LeaderboardView::Global;
    Leaderboards& boards = AddBoard();
    const auto request = [&]( const char* name )
    {
        boards.RequestScores( name, cView );
        RunFrames();
        return std::tuple(
            boards.GetRequestStatus( cView ), boards.GetEntryCount( cView ), boards.GetState() );
    };
    EXPECT_THAT( request( "points" ), FieldsAre( Ready, 10, InFlight ) );
    steam.failed = { "DownloadLeaderboardEntries", "FindOrCreateLeaderboard" };
    EXPECT_THAT( request( "points" ), FieldsAre( Failed, 0, InFlight ) );
    EXPECT_EQ( boards.GetEntries( cView )->name, "ERROR_NAME" );
    steam.refused = { "DownloadLeaderboardEntries" };
    EXPECT_THAT( request( "points" ), FieldsAre( InFlight, 0, InFlight ) );

    boards.AddLeaderboard( "lost", true, "" );
    EXPECT_THAT( request( "lost" ), FieldsAre( Unavailable, 0, Unavailable ) );
    EXPECT_THAT( request( "never added" ), FieldsAre( Unavailable, 0, Unavailable ) );

    steam.refused = steam.failed = {};
    boards.RequestScores( "points", cView );
    boards.Clear();
    EXPECT_THAT( request( "points" ), FieldsAre( Unavailable, 0, Unavailable ) );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( HasSubstr( "'lost'" ), HasSubstr( "'never added'" ), HasSubstr( "'points'" ) ) );
}

TEST_F( OnSteam, TheInventoryFollowsThePlatform )
{
    using Item = PlatformInventoryItem;
    PlatformInventory& inventory = Get<PlatformInventory>();
    inventory.AddItem( 9, 90, 1 );
    steam.inventory = { { 1, { 1, 10, 1 } }, { 2, { 2, 20, 5 } } };
    inventory.DownloadAllItems();
    RunFrames();
    EXPECT_THAT(
        inventory.GetItems(), ElementsAre( Pair( 1, Item{ 1, 10, 1 } ), Pair( 2, Item{ 2, 20, 5 } ) ) );

    steam.ChangeItem( { 1, 10, 0, Steam::InventoryItem::cConsumed } );
    steam.ChangeItem( { 2, 20, 4 } );
    steam.ChangeItem( { 3, 30, 1 } );
    steam.inventoryResults[steam.ChangeItem( { 4, 40, 1 } )].owner = 77;
    steam.failed = { "ChangeItem" };
    steam.ChangeItem( { 5, 50, 1 } );
    RunFrames();
    EXPECT_THAT( reports.TakeLines(), IsEmpty() );

    inventory.AddItem( 2, 99, 9 );
    inventory.RemoveItem( 1 );
    EXPECT_THAT(
        inventory.GetItems(), ElementsAre( Pair( 2, Item{ 2, 20, 4 } ), Pair( 3, Item{ 3, 30, 1 } ) ) );
    EXPECT_EQ( reports.TakeLines(), ( Texts{ "PlatformInventory::AddItem - item : 2 already exist.",
                                        "PlatformInventory::RemoveItem - item : 1 does not exist." } ) );
}
