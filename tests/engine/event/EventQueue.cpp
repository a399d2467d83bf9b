#include <vorl/event/EventBus.h>

#include <gtest/gtest.h>

namespace Vorl
{
namespace
{

struct Damage
{
    int points = 0;
};

using Visited = std::vector<std::pair<std::uint32_t, int>>;

/// The addresses and points of the events that a visit meets.
Visited Visit( const EventQueueInterface<Entity>& queue, int start = 0, int count = 100 )
{
    Visited visited;
    queue.VisitEvents(
        [&]( Entity address, const void* event ) {
            visited.push_back( { address.GetId(), static_cast<const Damage*>( event )->points } );
        },
        start, count );
    return visited;
}

std::vector<float> Delays( const EventQueueInterface<Entity>& queue )
{
    std::vector<float> delays;
    queue.VisitDelayedEvents( [&]( Entity, const void*, float delay ) { delays.push_back( delay ); } );
    return delays;
}

TEST( EventQueue, KeepsEventsInOrderAndTellsTheirIndex )
{
    EventQueue<Damage, Entity> queue;
    const Damage damages[] = { { 1 }, { 2 }, { 3 }, { 4 } };
    EXPECT_EQ( queue.Push( Entity( 7 ), damages, 0 ), 0 );
    EXPECT_EQ( queue.Push( Entity( 7 ), damages, 4 ), 0 );
    EXPECT_EQ( queue.Push( Entity( 8 ), damages, 1 ), 4 );
    EXPECT_EQ( Visit( queue, 2, 10 ), Visited( { { 7, 3 }, { 7, 4 }, { 8, 1 } } ) );
    EXPECT_EQ( Visit( queue, 5, 1 ), Visited() );

    queue.EraseFront( 0 );
    queue.EraseFront( 3 );
    queue.PushDelayed( Entity( 7 ), damages, 2, 1 );
    const auto clone = queue.Clone();
    queue.Clear();
    EXPECT_EQ( queue.GetEventCount(), 0 );
    EXPECT_EQ( queue.GetDelayedEventCount(), 2 );
    EXPECT_EQ( Visit( *clone ), Visited( { { 7, 4 }, { 8, 1 } } ) );
    EXPECT_EQ( clone->GetDelayedEventCount(), 0 );
}

TEST( EventQueue, WithoutAddressesAllEventsHaveTheNullAddress )
{
    EventQueueAddressPolicyGlobal<EntityEventBus, Damage> queue;
    const Damage damage{ 5 };
    queue.Push( Entity( 7 ), &damage, 1 );
    EXPECT_EQ( Visit( queue ), Visited( { { 0xFFFFFFFF, 5 } } ) );
}

TEST( EventQueue, DueEventsGoAndTheOthersComeNearerOnce )
{
    EventQueue<Damage, Entity> queue;
    const Damage damage;
    for ( const float delay : { 0.0f, 0.5f, -1.0f, 0.75f } )
        queue.PushDelayed( Entity(), &damage, 1, delay );
    queue.UpdateDelays( 0.25f );
    EXPECT_EQ( Delays( queue ), std::vector( { 0.25f, 0.5f } ) );
}

} // namespace
} // namespace Vorl
