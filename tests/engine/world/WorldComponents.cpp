#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <vorl/concurrent/TaskScheduler.h>
#include <vorl/event/EntityEventBase.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/world/ComponentObserver.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/LambdaSystem.h>

namespace Vorl
{
namespace
{

using testing::ElementsAre;
using testing::IsEmpty;

struct Purse
{
    int coins = 0;

    static void Describe( TypeBuilder<Purse>& type ) { type.Field( "coins", &Purse::coins ); }
};

struct Taxed
{
};

struct PayEvent : EntityEventBase
{
    int coins = 0;
};

struct PurseManager final
    : ComponentManagerBase
    , WorldEventNode
{
    using Component = Purse;

    void OnRegistered( World& world ) override
    {
        EXPECT_TRUE( world.GetStore().IsComponentRegistered<Taxed>() ); // though it is filed later
        SubscribeToBoth<PayEvent>(
            [&world]( const PayEvent& event )
            {
                if ( Purse* const purse = world.GetComponent<Purse>( event.entity ) )
                    purse->coins += event.coins;
            } );
    }
};

const bool s_filed = FileComponents<PurseManager, Taxed>();

struct WorldComponents : testing::Test
{
    WorldComponents() { GetTypeRegistrar().RunAll( GetTypeRegistry() ); }

    Entity AddPurse( int coins )
    {
        const Entity ent = world.CreateEntity();
        world.AddComponent( ent, Purse{ coins } );
        return ent;
    }

    /// The coins of the purses that went; -1 for one that is not known any more.
    static std::vector<int> Flush( ComponentRemoveObserver& observer )
    {
        std::vector<int> coins;
        observer.Flush<Purse>(
            [&]( Entity, const Purse* purse ) { coins.push_back( purse ? purse->coins : -1 ); } );
        return coins;
    }

    ReportRecorder reports;
    World world;
};

TEST_F( WorldComponents, EventsGoToEitherBusNowOrLater )
{
    const Entity ent = AddPurse( 0 );
    EntityCommandBuffer commands;
    commands.SendEvent( PayEvent{ { ent }, 1 } );
    commands.SendEventTo( ent, PayEvent{ { ent }, 10 } );
    commands.SendEvent( PayEvent{ { ent }, 100 }, 1.0f );
    commands.SendEventTo( ent, PayEvent{ { ent }, 1000 }, 2.0f );
    commands.Flush( world );
    for ( const int expected : { 11, 111, 1111, 1111 } )
    {
        world.Update( 1, GetInlineExecutor() );
        EXPECT_EQ( world.GetComponent<Purse>( ent )->coins, expected );
    }
}

TEST_F( WorldComponents, NewsReachTheSystemsAndTheirEntityAlone )
{
    const Entity ent = world.CreateEntity();
    std::string heard;
    WorldEventNode system;
    EntityEventNode own;
    EntityEventNode stranger;
    system.Connect( world.GetEventBus() );
    own.Connect( world.GetEventBus().m_entityBus, ent );
    stranger.Connect( world.GetEventBus().m_entityBus, world.CreateEntity() );
    system.Subscribe<PayEvent>( [&]( const PayEvent& ) { heard += "system "; } );
    own.Subscribe<PayEvent>( [&]( const PayEvent& ) { heard += "own "; } );
    stranger.Subscribe<PayEvent>( [&]( const PayEvent& ) { heard += "stranger "; } );
    EntityCommandBuffer commands;
    commands.SendEventToBoth( PayEvent{ { ent } } );
    commands.Flush( world );
    world.Update( 0, GetInlineExecutor() );
    EXPECT_EQ( heard, "system own " );
}

TEST_F( WorldComponents, ParallelVisitsMeetEachEntityOnceWithTheSystemsRights )
{
    InitTaskScheduler();
    constexpr int cCount = 10'001; // several pages in each of two groups
    for ( int i = 0; i < cCount; ++i )
        if ( const Entity ent = AddPurse( 0 ); i % 2 )
            world.AddComponent<Taxed>( ent );
    const World& reader = world;
    const auto pay = [&]( Entity ent, Purse& purse )
    { purse.coins += reader.GetComponent<Taxed>( ent ) ? 1 : 2; };
    const auto update = [&]( float )
    {
        for ( const int grain : { 1, 3000, 100'000 } )
            world.VisitParallel<Purse>( pay, grain );
    };
    world.AddSystem<LambdaSystem>( "pay", update )
        .SetAccess( world.GetSignature<Purse>(), world.GetSignature<Taxed>() );
    world.Update( 0 );
    ShutdownTaskScheduler();

    int right = 0;
    reader.Visit<Purse>( [&]( Entity ent, const Purse& purse )
        { right += purse.coins == ( reader.GetComponent<Taxed>( ent ) ? 3 : 6 ); } );
    EXPECT_EQ( right, cCount );
}

TEST_F( WorldComponents, ASingletonIsMadeOnce )
{
    EXPECT_EQ( world.GetSingletonComponent<Purse>(), nullptr );
    world.GetOrCreateSingletonComponent<Purse>()->coins = 5;
    world.AddComponent<Taxed>( world.FindSingletonEntity<Purse>() ); // which leaves an empty group behind
    EXPECT_EQ( world.GetOrCreateSingletonComponent<Purse>()->coins, 5 );
    EXPECT_EQ( std::as_const( world ).GetSingletonComponent<Purse>()->coins, 5 );
    EXPECT_THAT( reports.TakeAssertions(), IsEmpty() );

    AddPurse( 6 );
    EXPECT_NE( world.GetSingletonComponent<Purse>(), nullptr );
    EXPECT_EQ( world.GetSingletonComponent<PayEvent>(), nullptr );
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ "counter <= 1", "IsComponentRegistered< T >()" } ) );
}

TEST_F( WorldComponents, ObserversHandOnWhatCameAndWent )
{
    ComponentObserver observer;
    observer.Init<Purse>( world );
    const Entity purses[] = { AddPurse( 0 ), AddPurse( 1 ), AddPurse( 2 ), AddPurse( 3 ), AddPurse( 4 ) };
    world.RemoveEntity( purses[3] );
    world.RemoveComponents<Purse>( purses[1] );
    Ecs( world.GetStore() ).RemoveEntity( purses[0] ); // which is none of the world's business

    std::vector<Entity> created;
    observer.created.Flush( [&]( Entity ent ) { created.push_back( ent ); } );
    EXPECT_THAT( created, ElementsAre( purses[0], purses[4], purses[2] ) );

    std::vector<std::pair<Entity, int>> removed;
    observer.removed.Flush<Purse>(
        [&]( Entity ent, const Purse* purse )
        {
            world.RemoveEntity( purses[4] );
            removed.emplace_back( ent, purse->coins );
        } );
    EXPECT_THAT( removed,
        ElementsAre( std::pair( purses[3], 3 ), std::pair( purses[1], 1 ), std::pair( purses[4], 4 ) ) );
    EXPECT_THAT( Flush( observer.removed ), IsEmpty() );
}

TEST_F( WorldComponents, ALoadedObserverKnowsTheEntitiesAndGoesOn )
{
    MemoryStream stream;
    {
        ComponentRemoveObserver saved;
        saved.Init<Purse>( world );
        world.RemoveEntity( AddPurse( 1 ) );
        EXPECT_TRUE(
            BinarySerializer( stream, SerializationArchive::Mode::Writing ).SerializeValue( saved ) );
    }
    ComponentRemoveObserver observer;
    observer.Init<Purse>( world );
    world.RemoveEntity( AddPurse( 2 ) );
    stream.Seek( 0, SeekOrigin::Start );
    EXPECT_TRUE( BinarySerializer( stream, SerializationArchive::Mode::Reading ).SerializeValue( observer ) );
    world.RemoveEntity( AddPurse( 3 ) );
    EXPECT_THAT( Flush( observer ), ElementsAre( -1, 3 ) );
}

TEST_F( WorldComponents, LoadingIsNoRemovalToObservers )
{
    ComponentObserver observer;
    observer.Init<Purse>( world );
    const Entity ent = AddPurse( 1 );
    MemoryStream stream;
    BinarySerializer writer( stream, SerializationArchive::Mode::Writing );
    EXPECT_TRUE( world.Save( writer ) );
    stream.Seek( 0, SeekOrigin::Start );
    BinarySerializer reader( stream, SerializationArchive::Mode::Reading );
    EXPECT_TRUE( world.Load( reader ) );

    EXPECT_THAT( Flush( observer.removed ), IsEmpty() );
    std::vector<Entity> created;
    observer.created.Flush( [&]( Entity next ) { created.push_back( next ); } );
    EXPECT_THAT( created, ElementsAre( ent ) );
}

TEST_F( WorldComponents, ObserversNeedOneServedComponent )
{
    ComponentCreateObserver observer;
    EXPECT_THROW( observer.Flush( nullptr ), AbortReported );
    observer.Init<PayEvent>( world );
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "ERROR: ComponentCreateObserver can be used only with registered components!" } );
    EXPECT_THROW( observer.Init<Purse>( world ), AbortReported );
}

} // namespace
} // namespace Vorl
