#include <thread>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/event/EventNode.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

/// Counts the values that exist.
struct Counted
{
    explicit Counted( int number = 0 )
        : number( number )
    {
        ++count;
    }

    Counted( const Counted& other )
        : Counted( other.number )
    {
    }

    ~Counted() { --count; }

    static void Describe( TypeBuilder<Counted>& ) {}

    int number;
    static inline std::atomic<int> count = 0;
};

struct Numbered
{
    int number = 0;
};

class EntityCommandBufferTest : public testing::Test
{
protected:
    ReportRecorder reports;
    World world;
    EntityCommandBuffer commands;
};

TEST_F( EntityCommandBufferTest, PlaysInTheOrderOfRecordingHoweverMuchItIs )
{
    struct Large
    {
        std::array<int, 50'000> padding; // more than a block holds
    };

    std::vector<int> played;
    for ( int i = 0; i < 20'000; ++i )
        if ( i % 5'000 == 0 )
            commands.Record( [&played, i, large = Large()]( World& ) { played.push_back( i ); } );
        else
            commands.Record( [&played, i]( World& ) { played.push_back( i ); } );
    commands.Flush( world );
    EXPECT_TRUE( commands.IsEmpty() );
    EXPECT_EQ( played.size(), 20'000 );
    EXPECT_TRUE( std::ranges::is_sorted( played ) );
}

TEST_F( EntityCommandBufferTest, ChangesToTheDeadAreDroppedWithTheirValues )
{
    world.RegisterComponent<Counted>();
    const Entity ent = world.CreateEntity();
    const Entity dead = world.CreateEntity();
    const Entity orphan = world.CreateEntity();
    commands.AddComponent( ent, Counted() ).number = 5;
    commands.AddComponent( dead, Counted( 6 ) );
    commands.RemoveComponent( dead, world.GetComponentId<Counted>() );
    commands.SetSharedComponent( dead, { GetTypeHash<Counted>(), 1 }, Counted() );
    commands.AttachToParent( orphan, dead );
    world.RemoveEntity( dead );
    commands.Flush( world );
    EXPECT_EQ( world.GetComponent<const Counted>( ent )->number, 5 );
    EXPECT_EQ( Counted::count, 1 );
    EXPECT_FALSE( world.IsAlive( orphan ) );

    commands.RemoveComponent( ent, world.GetComponentId<Counted>() );
    commands.DestroyEntity( ent );
    commands.Flush( world );
    EXPECT_EQ( Counted::count, 0 );
    EXPECT_FALSE( world.IsAlive( ent ) );
}

TEST_F( EntityCommandBufferTest, CommandsMayRecordAndThrow )
{
    std::string played;
    commands.Record(
        [&]( World& )
        {
            commands.Record( [&]( World& ) { played += "later "; } );
            throw std::runtime_error( "broken" );
        } );
    commands.Record( [&]( World& ) { played += "next "; } );
    commands.Flush( world );
    EXPECT_EQ( played, "next later " );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: task failed: broken" } );
}

TEST_F( EntityCommandBufferTest, WhatIsNeverPlayedIsDestroyed )
{
    {
        EntityCommandBuffer dropped;
        dropped.SendEvent( Counted() );
    }
    EXPECT_EQ( Counted::count, 0 );
}

TEST_F( EntityCommandBufferTest, ThreadsRecordAtOnceAndLoseNothing )
{
    constexpr int cThreadCount = 8;
    constexpr int cEventCount = 20'000;
    std::vector<std::thread> threads;
    for ( int thread = 0; thread < cThreadCount; ++thread )
        threads.emplace_back(
            [&, thread]
            {
                for ( int i = 0; i < cEventCount; ++i )
                    commands.SendEvent( Numbered{ thread * cEventCount + i } );
            } );
    for ( std::thread& thread : threads )
        thread.join();

    std::array<int, cThreadCount> next{};
    WorldEventNode node;
    node.Connect( world.GetEventBus() );
    node.Subscribe<Numbered>(
        [&]( const Numbered& event ) {
            next[event.number / cEventCount] +=
                event.number % cEventCount == next[event.number / cEventCount];
        } );
    commands.Flush( world );
    world.Update( 0, GetInlineExecutor() );
    for ( const int count : next )
        EXPECT_EQ( count, cEventCount );
}

} // namespace
} // namespace Vorl
