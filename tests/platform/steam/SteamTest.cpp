#include <gtest/gtest.h>

#include <platform/steam/Callback.h>
#include <platform/steam/Host.h>

using namespace Steam;

namespace
{

/// Hears of one kind of record, as a notification or as the answer to a call.
template<class Record>
struct Listener
{
    explicit Listener( std::function<void( const Record& )> onRecord )
        : handle( std::move( onRecord ) )
    {
    }

    void Await( CallHandle call ) { result.Set( call, this, &Listener::OnResult ); }

    void OnRecord( const Record& record )
    {
        const auto copy = handle; // it may destroy the listener
        copy( record );
    }

    void OnResult( const Record& record, bool ) { OnRecord( record ); }

    std::function<void( const Record& )> handle;
    CCallback<Listener, Record> callback{ this, &Listener::OnRecord };
    CCallResult<Listener, Record> result;
};

struct SteamPlatform : testing::Test
{
    SteamPlatform() { host.Reset(); }

    Host& host = GetHost();
};

} // namespace

TEST_F( SteamPlatform, HandlersMayDestroyAndMakeBindings )
{
    using NameListener = Listener<PersonaStateChange_t>;
    std::string heard;
    std::unique_ptr<NameListener> first, second, late;
    first = std::make_unique<NameListener>(
        [&]( auto& )
        {
            heard += '1';
            late = std::make_unique<NameListener>( [&]( auto& ) { heard += 'L'; } );
            first.reset();
            second.reset();
        } );
    second = std::make_unique<NameListener>( [&]( auto& ) { heard += '2'; } );
    const NameListener third( [&]( auto& ) { heard += '3'; } );

    host.Notify( "", PersonaStateChange_t{} );
    host.Notify( "", PersonaStateChange_t{} );
    SteamAPI_RunCallbacks();
    EXPECT_EQ( heard, "133L" );
}

TEST_F( SteamPlatform, AnswersComeOnceAndLaterToWhoeverHoldsTheCall )
{
    std::vector<PublishedFileId_t> answers;
    Listener<GetUserItemVoteResult_t> listener(
        [&]( const auto& record )
        {
            answers.push_back( record.id );
            if ( record.id == 2 )
                listener.Await( SteamUGC()->GetUserItemVote( 3 ) );
        } );
    listener.Await( SteamUGC()->GetUserItemVote( 1 ) );
    listener.Await( SteamUGC()->GetUserItemVote( 2 ) );
    SteamAPI_RunCallbacks();
    EXPECT_EQ( answers.size(), 1u );

    host.held = { "GetUserItemVote" };
    SteamAPI_RunCallbacks();
    EXPECT_TRUE( listener.result.IsActive() );
    host.held = {};
    SteamAPI_RunCallbacks();
    EXPECT_EQ( answers, ( std::vector<PublishedFileId_t>{ 2, 3 } ) );
    EXPECT_FALSE( listener.result.IsActive() );
}

TEST_F( SteamPlatform, BoardsSortAndKeepTheBestScore )
{
    const struct
    {
        BoardOrder order;
        std::vector<SteamId> ranking;
    } cases[] = { { BoardOrder::Descending, { 1, 2, 3 } }, { BoardOrder::Ascending, { 1, 3, 2 } } };

    for ( const auto& expected : cases )
    {
        Board board{ expected.order };
        for ( const Score& score : { Score{ 1, 50 }, { 2, 40 }, { 3, 30 }, { 1, 10 } } )
            board.Enter( score );
        std::vector<SteamId> ranking;
        for ( const Score& score : board.scores )
            ranking.push_back( score.user );
        EXPECT_EQ( ranking, expected.ranking );
    }
}
