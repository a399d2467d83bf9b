#include "ServicesTest.h"

#include <vorl/user/Workshop.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct SteamWorkshop : ServicesTest
{
    SteamWorkshop() { Start( "STEAM_ID", "1000" ); }

    Steam::WorkshopItem& AddItem( std::uint64_t id )
    {
        return steam.items[id] = { .details = { .title = "Map", .fileSize = 500 },
                   .tags = { "maps" },
                   .preview = "png",
                   .folder = "items/" + std::to_string( id ) };
    }

    /// How often the search called back, once it has had its time.
    int Search()
    {
        int calls = 0;
        Get<Workshop>().SearchItems( "maps", Steam::cQueryBestFirst, [&] { ++calls; } );
        RunFrames( 5 );
        return calls;
    }

    static const auto& Results() { return Get<Workshop>().GetSearchResults(); }
};

} // namespace

TEST_F( SteamWorkshop, ASearchEndsWhenItsResultsAreDescribed )
{
    for ( std::uint64_t id = 1; id <= 61; ++id )
        AddItem( id );
    steam.items[1].tags = { "music" };
    Steam::WorkshopItem& best = steam.items[7];
    best.details = { 0, {}, "Canyon", "Deep", 42, 0.9f, 10, 20, 300 };
    best.vote = Steam::Vote::Down;
    best.subscribers = 12;
    steam.people[42] = { "Ann", false, true };

    int calls = 0;
    steam.held = { "UGCDownload" };
    Get<Workshop>().SearchItems( "maps", Steam::cQueryBestFirst, [&] { ++calls; } );
    EXPECT_EQ( Search(), 0 );
    EXPECT_EQ( calls, 0 );
    steam.held = {};
    RunFrames( 2 );
    EXPECT_EQ( calls, 1 );
    EXPECT_THAT( reports.TakeLines(),
        IsSupersetOf( { "Already in search mode. Wait for results!!!", "OnSearchItems items 60" } ) );

    ASSERT_EQ( Results().size(), 50u );
    const WorkshopItemDescription& item = *Results()[0];
    EXPECT_THAT( std::tuple( item.GetId(), item.GetTitle(), item.GetDescription(), item.GetOwnerId(),
                     item.GetAuthor() ),
        FieldsAre( 7, "Canyon", "Deep", 42, "Ann" ) );
    EXPECT_THAT( std::tuple( item.GetScore(), item.GetTimeCreated(), item.GetTimeUpdated(),
                     item.GetFileSize(), item.GetOwnVote(), item.GetUniqueSubscriptions() ),
        FieldsAre( 0.9f, 10, 20, 300, WorkshopVote::Down, 12 ) );
    EXPECT_THAT( item.GetPreviewImage(), ElementsAre( 'p', 'n', 'g' ) );
}

TEST_F( SteamWorkshop, EverySearchEndsWhateverFails )
{
    for ( const char* call :
        { "CreateQueryAllUGCRequest", "SendQueryUGCRequest", "GetQueryUGCResult", "RequestUGCDetails",
            "UGCDownload", "GetUserItemVote", "CreateQueryUGCDetailsRequest", "GetQueryUGCStatistic" } )
        for ( std::set<std::string>* calls :
            { &steam.refused, &steam.failed, &AddItem( 1 ).refused, &steam.items[1].failed } )
        {
            *calls = { call };
            EXPECT_EQ( Search(), 1 ) << call;
            EXPECT_TRUE( steam.queries.empty() ) << call;
            calls->clear();
        }

    Get<Workshop>().SearchItems( "maps", 0, {} );
    RunFrames( 5 );
    EXPECT_EQ( Search(), 1 );
}

TEST_F( SteamWorkshop, APreviewsStatedSizeIsNotTrusted )
{
    AddItem( 1 ).statedPreviewSize = -1;
    AddItem( 2 ).statedPreviewSize = ( 16 << 20 ) + 1;
    AddItem( 3 ).statedPreviewSize = 5;
    ASSERT_EQ( Search(), 1 );
    EXPECT_THAT( Results()[0]->GetPreviewImage(), IsEmpty() );
    EXPECT_THAT( Results()[1]->GetPreviewImage(), IsEmpty() );
    EXPECT_THAT( Results()[2]->GetPreviewImage(), ElementsAre( 'p', 'n', 'g', 0, 0 ) );
    EXPECT_THAT( reports.TakeLines(), Contains( "OnPreviewFileDownload file size mismatch." ) );
}

TEST_F( SteamWorkshop, EndsUnderItsQueries )
{
    AddItem( 1 );
    for ( int frames = 0; frames < 3; ++frames )
    {
        Get<Workshop>().SearchItems( "maps", 0, [] { ADD_FAILURE(); } );
        RunFrames( frames );
        Start( "STEAM_ID", "1000" );
        RunFrames( 3 );
        EXPECT_TRUE( steam.queries.empty() );
    }
}

TEST_F( SteamWorkshop, CallbacksStartTheNextThing )
{
    Workshop& workshop = Get<Workshop>();
    AddItem( 1 );
    AddItem( 2 );
    Texts heard;
    // Each uses what it holds after it was replaced.
    const auto note = [&]( std::string text )
    { return [&heard, text]( auto... ) { heard.push_back( text ); }; };
    const auto chain = [&]( std::string text, std::function<void()> next )
    {
        return [&heard, text, next]( auto... )
        {
            next();
            heard.push_back( text );
        };
    };
    workshop.DownloadItem( 1, chain( "d1", [&] { workshop.DownloadItem( 2, note( "d2" ) ); } ) );
    workshop.CreateItem( chain( "c1", [&] { workshop.CreateItem( note( "c2" ) ); } ) );
    workshop.SearchItems( "", 0, chain( "s1", [&] { workshop.SearchItems( "", 0, note( "s2" ) ); } ) );
    RunFrames( 10 );
    EXPECT_EQ( heard, ( Texts{ "d1", "c1", "d2", "c2", "s1", "s2" } ) );
}

TEST_F( SteamWorkshop, CreationTellsItsResult )
{
    const auto create = [&]
    {
        std::tuple<int, std::uint64_t, bool> answer;
        Get<Workshop>().CreateItem( [&]( auto... values ) { answer = { values... }; } );
        RunFrames();
        return answer;
    };
    steam.needsLegalAgreement = true;
    EXPECT_THAT( create(), FieldsAre( 1, 1, true ) );
    steam.creationResult = Steam::Result::Banned;
    EXPECT_THAT( create(), FieldsAre( 24, 0, true ) );
    steam.failed = { "CreateItem" };
    EXPECT_THAT( create(), FieldsAre( 2, 0, false ) );
    EXPECT_EQ( steam.overlayPages, Texts{ "steam://url/CommunityFilePage/1" } );
    EXPECT_EQ(
        reports.TakeLines(), Texts{ "The user creating the item is currently banned in the community." } );
}

TEST_F( SteamWorkshop, SubscribedItemsAreAnnouncedOnceTheyAreInstalled )
{
    Workshop& workshop = Get<Workshop>();
    AddItem( 1 ).state = Steam::cItemSubscribed | Steam::cItemInstalled | Steam::cItemNeedsUpdate;
    AddItem( 2 ).state = Steam::cItemSubscribed;
    Texts folders;
    workshop.LoadSubscribedItems( [&]( const UtfString& folder ) { folders.emplace_back( folder ); } );
    EXPECT_EQ( folders, Texts{ "items/1" } );

    std::vector<std::uint64_t> downloads;
    for ( const std::uint64_t id : { 1, 2 } )
        workshop.DownloadItem( id, [&]( std::uint64_t installed ) { downloads.push_back( installed ); } );
    steam.items[2].bytesDownloaded = 100;
    std::uint64_t downloaded = 0, total = 0;
    EXPECT_TRUE( workshop.GetDownloadProgress( 2, downloaded, total ) );
    EXPECT_THAT( std::pair( downloaded, total ), Pair( 100, 500 ) );

    steam.Notify( "", Steam::ItemInstalled_t{ 999, 1 } );
    workshop.VoteItem( 1, true );
    RunFrames( 2 );
    EXPECT_THAT( downloads, ElementsAre( 1, 2 ) );
    EXPECT_EQ( folders, ( Texts{ "items/1", "items/2" } ) );
    EXPECT_EQ( workshop.FindSubscribedItem( 2 )->GetTitle(), "Map" );
    EXPECT_THAT( reports.TakeLines(),
        IsSupersetOf( { "Starting to download : 1", "SteamUGC()->DownloadItem failed with item 2",
            "Vote success on item : 1 . Your vote : 1" } ) );

    workshop.UnsubscribeItem( 2 );
    EXPECT_EQ( workshop.FindSubscribedItem( 2 ), nullptr );
    EXPECT_EQ( steam.items[2].state, 0u );
    EXPECT_TRUE( steam.queries.empty() );
}
