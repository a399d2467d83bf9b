#include <gmock/gmock.h>

#include <contrib/ogre/d3d12/D3D12StateTracker.h>

using namespace Ogre;

namespace
{

constexpr auto cTarget = D3D12_RESOURCE_STATE_RENDER_TARGET;           // 4
constexpr auto cWritten = D3D12_RESOURCE_STATE_UNORDERED_ACCESS;       // 8
constexpr auto cRead = D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE; // 64

D3D12ResourcePtr Make( D3D12Resource::Kind kind = D3D12Resource::Kind::Texture )
{
    return std::make_shared<D3D12Resource>( nullptr, nullptr, kind, D3D12_RESOURCE_STATE_COMMON );
}

std::string Describe( std::span<const D3D12_RESOURCE_BARRIER> barriers )
{
    std::string text;
    for ( const D3D12_RESOURCE_BARRIER& barrier : barriers )
        text += barrier.Type == D3D12_RESOURCE_BARRIER_TYPE_UAV
                    ? "order "
                    : std::to_string( barrier.Transition.StateBefore ) + '>' +
                          std::to_string( barrier.Transition.StateAfter ) + ' ';
    return text;
}

std::string Flush( D3D12StateTracker& states )
{
    std::string text;
    states.flushBarriers( [&]( auto barriers ) { text = Describe( barriers ); } );
    return text;
}

std::string TakeOver( const D3D12StateTracker& states )
{
    D3D12StateTracker::Barriers barriers;
    states.takeOverStates( barriers );
    return Describe( { barriers.data(), barriers.size() } );
}

} // namespace

TEST( D3D12StateTracker, MergesWhatComesBetweenTwoFlushes )
{
    const struct
    {
        std::vector<D3D12_RESOURCE_STATES> states;
        bool mayOverlap;
        const char* barriers;
    } cases[] = { { { cTarget }, false, "" }, { { cTarget, cTarget }, false, "" },
        { { cTarget, cWritten, cRead }, false, "4>64 " }, { { cTarget, cRead, cTarget }, false, "" },
        { { cWritten, cWritten, cWritten }, false, "order " }, { { cWritten, cWritten }, true, "" },
        { { cWritten, cRead, cWritten }, true, "order " },
        { { cRead, cWritten, cWritten }, false, "64>8 " } };

    for ( const auto& [states, mayOverlap, barriers] : cases )
    {
        D3D12StateTracker tracker;
        const auto use = tracker.hold( *Make() );
        for ( const D3D12_RESOURCE_STATES state : states )
            tracker.require( use, state, mayOverlap );
        EXPECT_EQ( Flush( tracker ), barriers );
        EXPECT_EQ( Flush( tracker ), "" );
    }
}

TEST( D3D12StateTracker, JoinsRecordingsAndStartsFromTheStatesAtSubmission )
{
    const auto shared = Make(), onlySecond = Make(), upload = Make( D3D12Resource::Kind::Fixed );
    D3D12StateTracker first, second;
    first.require( first.hold( *shared ), cTarget );
    second.require( second.hold( *shared ), cRead );
    second.require( second.hold( *onlySecond ), cWritten );
    second.require( second.hold( *upload ), cRead );
    second.require( second.hold( *upload ), cWritten );
    EXPECT_EQ( Flush( second ), "" );

    first.prepareFor( second );
    EXPECT_EQ( Flush( first ), "4>64 " );
    shared->state = D3D12_RESOURCE_STATE_COPY_DEST; // an upload came in between
    EXPECT_EQ( TakeOver( first ), "1024>4 0>8 " );
    EXPECT_EQ( TakeOver( second ), "order " ); // of onlySecond
    EXPECT_EQ( shared->state, cRead );
}

TEST( D3D12StateTracker, OrdersTheWritesOfRecordingsWithAnotherOneBetweenThem )
{
    const auto written = Make();
    D3D12StateTracker first, between, last;
    for ( D3D12StateTracker* states : { &first, &last } )
        states->require( states->hold( *written ), cWritten );
    first.prepareFor( between );
    between.prepareFor( last );
    last.require( last.hold( *written ), cWritten, true );
    EXPECT_EQ( TakeOver( first ), "0>8 " );
    EXPECT_EQ( TakeOver( last ), "order " );
}

TEST( D3D12StateTracker, HoldsThousandsUntilItIsCleared )
{
    D3D12StateTracker tracker;
    std::vector<std::weak_ptr<D3D12Resource>> resources;
    for ( int index = 0; index < 3000; ++index )
    {
        const D3D12ResourcePtr resource = Make();
        resources.push_back( resource );
        tracker.hold( *resource );
    }
    for ( D3D12StateTracker::Use use = 0; use < resources.size(); ++use )
        ASSERT_EQ( tracker.hold( *resources[use].lock() ), use );
    tracker.clear();
    EXPECT_TRUE( resources.back().expired() );
}
