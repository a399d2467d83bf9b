#include <engine/world/SavedGame.h>

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <vorl/event/EntityEventQueueRegistry.h>
#include <vorl/world/ComponentEvents.h>
#include <vorl/world/EventDispatchSystem.h>
#include <vorl/world/GroupSystem.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{
namespace
{

struct Fuel
{
    int litres = 7;

    static void Describe( TypeBuilder<Fuel>& type ) { type.Field( "litres", &Fuel::litres ); }
};

struct BellEvent : EntityEventBase
{
    int number = 0;

    static void Describe( auto& type )
    {
        type.template Base<EntityEventBase>();
        type.Field( "argName1", &BellEvent::entity );
        type.Field( "argName2", &BellEvent::number );
    }
};

struct QueuelessEvent : BellEvent
{
};

struct UnstoredEvent : EntityEventBase
{
    static void Describe( TypeBuilder<UnstoredEvent>& type )
    {
        type.Base<EntityEventBase>();
        type.Flags( TF_NO_LAYOUT_CHECK );
    }
};

struct LoudBellEvent : BellEvent
{
    static void Describe( TypeBuilder<LoudBellEvent>& type ) { type.Base<BellEvent>(); }
};

struct UnfiledEvent
{
};

const bool s_filed = FileTypes<Fuel, BellEvent, QueuelessEvent, UnstoredEvent, LoudBellEvent>() &&
                     FileEvents<BellEvent, UnstoredEvent, LoudBellEvent>();

/// A system that keeps a number, if it has one.
struct Keeper : System
{
    Keeper( const char* name, int number = 0 )
        : name( name )
        , number( number )
    {
    }

    const char* GetName() const override { return name; }

    void Load( SerializationArchive& archive ) override
    {
        archive.Serialize( "number", number );
        if ( number < 0 )
            archive.Fail( "a bad number" );
    }

    void Save( SerializationArchive& archive ) override
    {
        if ( number != 0 )
            archive.Serialize( "number", number );
    }

    const char* name;
    int number;
};

/// Notes the bells on the system bus, and those for one entity.
struct Ear
{
    Ear( World& world, Entity ent = {} )
        : world( world )
    {
        all.Connect( world.GetEventBus() );
        all.Subscribe<BellEvent>(
            [&]( const BellEvent& bell ) { heard += std::to_string( bell.number ) + " "; } );
        all.Subscribe<ComponentCreatedEvent>( [&]( const ComponentCreatedEvent& ) { heard += "created "; } );
        all.Subscribe<ComponentRemovedEvent>( [&]( const ComponentRemovedEvent& ) { heard += "removed "; } );
        one.Connect( world.GetEventBus().m_entityBus, ent );
        one.Subscribe<BellEvent>(
            [&]( const BellEvent& bell ) { heard += "to:" + std::to_string( bell.number ) + " "; } );
    }

    std::string HearSecond()
    {
        world.Update( 1, GetInlineExecutor() );
        return std::exchange( heard, {} );
    }

    World& world;
    WorldEventNode all;
    EntityEventNode one;
    std::string heard;
};

class WorldSavingTest : public testing::TestWithParam<bool>
{
protected:
    WorldSavingTest()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        saved.RegisterComponent<Fuel>();
        loaded.RegisterComponent<Fuel>();
    }

    static Keeper& AddInGroup( World& world, const char* group, int number = 0 )
    {
        return static_cast<Keeper&>( world.AddSystem( MakeUnique<GroupSystem>(), group )
                                         .AddSubSystem( MakeUnique<Keeper>( "inner", number ) ) );
    }

    /// Whether there has been one report, with these words.
    bool IsReported( const char* words )
    {
        const Texts texts = reports.TakeAssertions();
        return texts.size() == 1 && texts[0].find( words ) != std::string::npos;
    }

    bool SaveAndLoad() { return game.Save( saved ) && game.Load( loaded ); }

    ReportRecorder reports;
    SavedGame game{ GetParam() };
    World saved;
    World loaded;
};

TEST_P( WorldSavingTest, SystemsGetWhatWasSavedUnderTheirNames )
{
    saved.AddSystem<Keeper>( "A", 1 );
    saved.AddSystem<Keeper>( "gone", 2 );
    saved.AddSystem<Keeper>( "gone without state" );
    saved.AddSystem<Keeper>( "A", 3 );
    AddInGroup( saved, "left", 4 );
    AddInGroup( saved, "right", 5 );
    const Keeper* const keepers[] = { &loaded.AddSystem<Keeper>( "new", 9 ), &AddInGroup( loaded, "right" ),
        &AddInGroup( loaded, "left" ), &loaded.AddSystem<Keeper>( "A" ), &loaded.AddSystem<Keeper>( "A" ) };
    EXPECT_TRUE( SaveAndLoad() );
    std::vector<int> numbers;
    for ( const Keeper* const keeper : keepers )
        numbers.push_back( keeper->number );
    EXPECT_EQ( numbers, ( std::vector{ 9, 5, 4, 1, 3 } ) );
    EXPECT_TRUE( IsReported( "The saved state of `gone` is lost" ) );
}

TEST_P( WorldSavingTest, AStateThatCannotBeReadFailsTheLoadButNotTheOthers )
{
    saved.AddSystem<Keeper>( "bad", -1 );
    saved.AddSystem<Keeper>( "good", 2 );
    loaded.AddSystem<Keeper>( "bad" );
    const Keeper& good = loaded.AddSystem<Keeper>( "good" );
    EXPECT_FALSE( SaveAndLoad() );
    EXPECT_TRUE( IsReported( "a bad number" ) );
    EXPECT_EQ( good.number, 2 );
}

/// The next version of a game's system keeps something else in front.
TEST_P( WorldSavingTest, AStateIsNeverReadAsSomethingElse )
{
    struct NextKeeper : Keeper
    {
        using Keeper::Keeper;

        void Load( SerializationArchive& archive ) override
        {
            archive.Serialize( "gold", gold );
            Keeper::Load( archive );
        }

        int gold = 9;
    };

    saved.AddSystem<Keeper>( "quest", 3 );
    const NextKeeper& keeper = loaded.AddSystem<NextKeeper>( "quest", 1 );
    EXPECT_EQ( SaveAndLoad(), game.isText );
    EXPECT_EQ( keeper.gold, 9 );
    EXPECT_EQ( keeper.number, game.isText ? 3 : 1 );
    EXPECT_TRUE( game.isText || IsReported( "`gold` is not what was saved here" ) );
}

TEST( WorldSaving, ATextWithABadComponentAndABadEventLoadsTheRest )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    World saved;
    saved.RegisterComponent<Fuel>();
    saved.AddSystem<Keeper>( "A", 1 );
    const Entity bad = saved.CreateEntity(), good = saved.CreateEntity();
    saved.AddComponent( bad, Fuel{ 1 } );
    saved.AddComponent( good, Fuel{ 2 } );
    for ( const int number : { 1, 2 } )
        saved.SendEvent( BellEvent{ {}, number } );
    SavedGame game{ true };
    ASSERT_TRUE( game.Save( saved ) );
    game.tree.GetChild( "entities.Fuel.litres" ).SetValue( "full" );
    game.tree.GetChild( "events.BellEvent.argName2" ).SetValue( "loud" );

    World loaded;
    loaded.RegisterComponent<Fuel>();
    const Keeper& keeper = loaded.AddSystem<Keeper>( "A" );
    Ear ear( loaded );
    EXPECT_FALSE( game.Load( loaded ) );
    EXPECT_EQ( reports.TakeAssertions().size(), 3u ); // the third says that some events are missing
    EXPECT_EQ( loaded.GetComponent<Fuel>( bad )->litres, 7 );
    EXPECT_EQ( loaded.GetComponent<Fuel>( good )->litres, 2 );
    EXPECT_EQ( keeper.number, 1 );
    EXPECT_EQ( ear.HearSecond(), "created created 2 " );
}

TEST_P( WorldSavingTest, NothingFromBeforeALoadReachesTheLoadedEntities )
{
    const Entity ent = saved.CreateEntity();
    saved.AddComponent( ent, Fuel{ 42 } );

    ASSERT_EQ( loaded.CreateEntity(), ent );
    const Entity bare = loaded.CreateEntity();
    loaded.AddComponent<Fuel>( loaded.CreateEntity() );
    loaded.SendEventToBoth( BellEvent{ { ent }, 1 } );
    loaded.SendEventToBoth( BellEvent{ { ent }, 2 }, 0.5f );
    loaded.AddSystem<System>().GetCommandBuffer().DestroyEntity( ent );
    Ear ear( loaded, ent );
    EXPECT_TRUE( SaveAndLoad() );
    EXPECT_FALSE( loaded.IsAlive( bare ) );
    EXPECT_EQ( ear.HearSecond(), "created " );
    EXPECT_EQ( ear.HearSecond(), "" );
    EXPECT_EQ( loaded.GetEntityCount(), 1 );
    EXPECT_TRUE( loaded.IsAlive( ent ) );
}

TEST_P( WorldSavingTest, ComponentsAreAnnouncedWhenAllIsWhole )
{
    const Entity second = saved.CreateEntity();
    const Entity first = saved.CreateEntity();
    const Entity parent = saved.CreateEntity();
    for ( const Entity ent : { parent, first, second } )
        saved.AddComponent<TransformComponent>( ent )->local.position.x = 5;
    saved.AttachToParent( first, parent );
    saved.AttachToParent( second, parent );
    saved.AddSystem<System>().GetCommandBuffer().AddComponent( second, Fuel{ 42 } );

    int count = 0;
    loaded.GetStore().GetCreatedCallbacks<TransformComponent>().Add(
        [&]( Entity, void* )
        {
            ++count;
            EXPECT_EQ( loaded.GetComponent<Fuel>( second )->litres, 42 );
            EXPECT_EQ( loaded.GetComponent<TransformComponent>( second )->world.position.x, 10 );
            Vector<Entity> children;
            loaded.GetChildEntities( parent, children );
            EXPECT_EQ( children, ( Vector<Entity>{ first, second } ) );
        } );
    EXPECT_TRUE( SaveAndLoad() );
    EXPECT_EQ( count, 3 );
}

TEST_P( WorldSavingTest, WaitingEventsArriveAsTheyWouldHave )
{
    struct LastWords : System
    {
        void Save( SerializationArchive& ) override { GetCommandBuffer().SendEvent( BellEvent{ {}, 6 } ); }
    };

    const Entity other = saved.CreateEntity();
    const Entity ent = saved.CreateEntity();
    saved.AddSystem<LastWords>();
    saved.SendEventToBoth( BellEvent{ { ent }, 1 }, 1.5f );
    saved.SendEventToBoth( BellEvent{ { ent }, 2 } );
    saved.SendEventToBoth( BellEvent{ { other }, 3 } );
    saved.SendEventTo( other, BellEvent{ { ent }, 4 }, 0.5f );
    EXPECT_TRUE( SaveAndLoad() );
    for ( World* const world : { &saved, &loaded } )
    {
        Ear ear( *world, ent );
        EXPECT_EQ( ear.HearSecond(), "2 3 6 to:2 " );
        EXPECT_EQ( ear.HearSecond(), "" );
        EXPECT_EQ( ear.HearSecond(), "1 to:1 " );
    }
}

TEST_P( WorldSavingTest, ARemovedComponentIsKnownByItsTypeInAnotherWorld )
{
    const Entity ent = saved.CreateEntity();
    saved.AddComponent( ent, Fuel() );
    saved.RemoveEntity( ent );
    saved.SendEvent( ComponentRemovedEvent() ); // of no component

    World other;
    other.GetStore().GetOrAssignComponentId( ToTypeHash( "InFront" ) );
    other.RegisterComponent<Fuel>();
    const int fuel = other.GetStore().GetComponentId<Fuel>();
    ASSERT_NE( fuel, saved.GetStore().GetComponentId<Fuel>() );
    EXPECT_TRUE( game.Save( saved ) && game.Load( other ) );
    EXPECT_TRUE( IsReported( "A saved `ComponentRemovedEvent` is lost" ) );

    std::vector<int> removed;
    WorldEventNode node;
    node.Connect( other.GetEventBus() );
    node.Subscribe<ComponentRemovedEvent>(
        [&]( const ComponentRemovedEvent& event ) { removed.push_back( event.componentId ); } );
    other.Update( 1, GetInlineExecutor() );
    EXPECT_EQ( removed, std::vector{ fuel } );
}

TEST_P( WorldSavingTest, OnlyEventsThatCanBeSentAgainComeBack )
{
    const Entity ent = saved.CreateEntity();
    saved.SendEventToBoth( UnstoredEvent{ { ent } } );
    saved.SendEventToBoth( LoudBellEvent{ { { ent } } } );
    saved.SendEventTo( ent, UnfiledEvent() );
    saved.SendEvent( QueuelessEvent() );
    saved.SendEvent( BellEvent() );
    saved.GetEventBus().m_componentBus.Send( BellEvent(), 1 );
    EXPECT_TRUE( SaveAndLoad() );
    EXPECT_TRUE( IsReported( "A saved `QueuelessEvent` is lost" ) );
    const Texts lines = reports.TakeLines();
    for ( const char* words : { "SaveAddressableEventBus: event with no reflection",
              "SaveAddressableEventBus: invalid event inheritance  LoudBellEvent" } )
        EXPECT_EQ( std::ranges::count_if(
                       lines, [&]( const std::string& line ) { return line.find( words ) != line.npos; } ),
            1 );

    std::vector<TypeHash> waiting;
    const auto note = [&]( TypeHash type, const auto&, const void*, float ) { waiting.push_back( type ); };
    loaded.GetEventBus().m_systemBus.VisitEvents( note );
    loaded.GetEventBus().m_entityBus.VisitEvents( note );
    loaded.GetEventBus().m_componentBus.VisitEvents( note );
    EXPECT_EQ( waiting, std::vector{ GetTypeHash<BellEvent>() } );
}

TEST_P( WorldSavingTest, ASaveCannotSendWhatIsNoEventOrCannotBeRead )
{
    const auto write = []( SerializationArchive& archive )
    {
        const auto put = [&]( auto... values ) { ( archive.SerializeValue( values ), ... ); };
        const auto putEvent = [&]( TypeHash type, auto... event )
        { put( std::uint32_t( type ), 0.0f, event... ); };
        put( 4 );
        archive.SerializeChecked(
            [&]
            {
                putEvent( GetTypeHash<Fuel>(), Fuel() );
                putEvent( TypeHash( 12345 ), Fuel() );
                putEvent( GetTypeHash<BellEvent>(), BellEvent{ {}, 1 } );
                putEvent( GetTypeHash<BellEvent>() ); // and there it ends
            } );
    };
    const auto read = [&]( SerializationArchive&& archive )
    { return archive.TrySerialize( [&] { loaded.FindSystem<EventDispatchSystem>()->Load( archive ); } ); };
    TextSerializer text( game.tree, SerializationArchive::Mode::Writing );
    BinarySerializer binary( game.stream, SerializationArchive::Mode::Writing );
    write( text );
    write( binary );
    game.stream.Seek( 0, SeekOrigin::Start );
    EXPECT_FALSE( game.isText
                      ? read( TextSerializer( game.tree ) )
                      : read( BinarySerializer( game.stream, SerializationArchive::Mode::Reading ) ) );
    const Texts texts = reports.TakeAssertions();
    ASSERT_GE( texts.size(), 3 );
    EXPECT_EQ( texts[0], "A `Fuel` is no event that can be loaded" );
    EXPECT_EQ( texts[1], "eventType" );
    EXPECT_TRUE( texts[2].ends_with( "no `BellEvent`" ) ) << texts[2];
    EXPECT_EQ( Ear( loaded ).HearSecond(), "1 " );
}

INSTANTIATE_TEST_SUITE_P( AsBytesAndText, WorldSavingTest, testing::Bool() );

TEST( WorldSaving, ASaveThatIsCutShortIsRefused )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    World world;
    world.AddSystem<Keeper>( "A", 1 );
    const Entity ent = world.CreateEntity();
    world.AttachToParent( ent, world.CreateEntity() );
    world.SendEventToBoth( BellEvent{ { ent } } );
    SavedGame whole{ false };
    ASSERT_TRUE( whole.Save( world ) );
    for ( std::int64_t size = 0; size < whole.stream.GetSize(); ++size )
    {
        SavedGame part{ false };
        part.stream.Write( whole.stream.GetData(), size );
        EXPECT_FALSE( part.Load( world ) ) << size;
        EXPECT_FALSE( reports.TakeAssertions().empty() ) << size;
    }
    EXPECT_TRUE( whole.Load( world ) );

    SavedGame older{ false }; // which began with a size
    older.stream.Write( whole.stream.GetData() + 4, whole.stream.GetSize() - 4 );
    EXPECT_FALSE( older.Load( world ) );
    EXPECT_THAT(
        reports.TakeAssertions(), testing::ElementsAre( testing::HasSubstr( "saved by another version" ) ) );
}

} // namespace
} // namespace Vorl
