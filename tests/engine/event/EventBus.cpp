#include <vorl/event/EntityEventQueueRegistry.h>
#include <vorl/event/EventNode.h>

#include <thread>

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>

namespace Vorl
{
namespace
{

struct Damage
{
    int points = 0;
};

struct Speech
{
    std::string text;
};

using SystemNode = EventNodeAddressPolicyGlobal<SystemEventBus>;

/// Notes down what nodes hear: "A1" is the event with 1 point at the node "A".
class Notes
{
public:
    template<class Node>
    void Listen( Node& node, const std::string& name )
    {
        node.template Subscribe<Damage>( [this, name]( const Damage& damage )
            { m_notes += name + std::to_string( damage.points ) + " "; } );
    }

    std::string Take() { return std::exchange( m_notes, {} ); }

private:
    std::string m_notes;
};

TEST( EventBus, DeliversInTheOrderOfSendingAndWhatHandlersSendNextTime )
{
    SystemEventBus bus;
    SystemNode node;
    node.Connect( bus );
    Texts heard;
    node.Subscribe<Damage>(
        [&]( const Damage& damage )
        {
            if ( damage.points == 1 )
                bus.Send( Damage{ 3 } );
            heard.push_back( std::to_string( damage.points ) );
        } );
    const std::string text = "a text that is too long to lie inside the event";
    node.Subscribe<Speech>(
        [&]( const Speech& speech )
        {
            for ( int i = 0; i < 100 && speech.text == text; ++i ) // the queue grows, and moves its events
                bus.Send( Speech() );
            heard.push_back( speech.text );
        } );

    bus.Send( Damage{ 1 } );
    bus.Send( Speech{ text } );
    bus.Send( Damage{ 2 } );
    EXPECT_EQ( heard, Texts() );
    bus.Update( 0 );
    EXPECT_EQ( std::exchange( heard, {} ), Texts( { "1", text, "2" } ) );
    bus.Update( 0 );
    EXPECT_EQ( heard.size(), 101 );
    EXPECT_EQ( heard[0], "3" );
    bus.Update( 0 );
    EXPECT_EQ( heard.size(), 101 );
}

TEST( EventBus, DelayedEventsFollowThoseSentWhenTheyAreDue )
{
    EventBusSet buses;
    CreateEventQueues<Damage>( buses );
    SystemEventBus& bus = buses.m_systemBus;
    SystemNode node;
    node.Connect( bus );
    Notes notes;
    notes.Listen( node, "" );
    const Damage late{ 9 };
    const Damage atOnce{ 8 };
    bus.SendDelayedById( GetTypeHash<Damage>(), &late, 1 );
    bus.SendDelayedById( GetTypeHash<Damage>(), &atOnce, 0 );
    for ( int i = 1; i <= 6; ++i )
    {
        bus.Send( Damage{ i } );
        bus.Update( 0.25f );
    }
    EXPECT_EQ( notes.Take(), "1 8 2 3 4 5 9 6 " );
}

TEST( EventBus, EventsReachTheNodesAtTheirAddress )
{
    EntityEventBus bus;
    Notes notes;
    EventNodeAddressPolicyGlobal<EntityEventBus> everywhere;
    everywhere.Connect( bus );
    notes.Listen( everywhere, "all" );
    EntityEventNode first;
    auto second = std::make_unique<EntityEventNode>();
    EntityEventNode other;
    first.Connect( bus, Entity( 1 ) );
    second->Connect( bus, Entity( 1 ) );
    other.Connect( bus, Entity( 2 ) );
    notes.Listen( first, "A" );
    notes.Listen( *second, "B" );
    notes.Listen( *second, "B" );
    notes.Listen( other, "C" );

    const auto send = [&]
    {
        for ( const std::uint32_t address : { 1, 2, 3 } )
            bus.Send( Damage{ int( address ) }, Entity( address ) );
        bus.Update( 0 );
        return notes.Take();
    };
    EXPECT_EQ( send(), "all1 A1 B1 B1 all2 C2 all3 " );
    second.reset();
    EXPECT_EQ( send(), "all1 A1 all2 C2 all3 " );
}

TEST( EventBus, TheLastHandlerTakesThePlaceOfOneThatGoes )
{
    SystemEventBus bus;
    Notes notes;
    std::vector<std::unique_ptr<SystemNode>> nodes;
    for ( const char* name : { "A", "B", "C" } )
    {
        nodes.push_back( std::make_unique<SystemNode>() );
        nodes.back()->Connect( bus );
        notes.Listen( *nodes.back(), name );
    }
    nodes.erase( nodes.begin() );
    bus.Send( Damage() );
    bus.Update( 0 );
    EXPECT_EQ( notes.Take(), "C0 B0 " );
}

TEST( EventBus, HandlersMayComeAndGoWhileTheyAreCalled )
{
    EntityEventBus bus;
    Notes notes;
    const Entity ent( 5 );
    const auto makeNode = [&]
    {
        auto node = std::make_unique<EntityEventNode>();
        node->Connect( bus, ent );
        return node;
    };
    auto first = makeNode();
    auto second = makeNode();
    auto third = makeNode();
    auto added = makeNode();
    first->Subscribe<Damage>(
        [&, text = std::string( "what a handler keeps stays until it has returned" )]( const Damage& )
        {
            first.reset();
            second.reset();
            notes.Listen( *added, "new" );
            EXPECT_EQ( text.size(), 48 );
        } );
    notes.Listen( *second, "gone" );
    notes.Listen( *third, "stays" );
    bus.Send( Damage{ 1 }, ent );
    bus.Update( 0 );
    EXPECT_EQ( notes.Take(), "stays1 " );
    bus.Send( Damage{ 2 }, ent );
    bus.Update( 0 );
    EXPECT_EQ( notes.Take(), "new2 stays2 " );
}

TEST( EventBus, AHandlerThatThrowsKeepsNobodyWaiting )
{
    ReportRecorder reports;
    SystemEventBus bus;
    SystemNode node;
    node.Connect( bus );
    node.Subscribe<Damage>( []( const Damage& ) { throw std::runtime_error( "too much" ); } );
    node.Subscribe<Speech>( []( const Speech& ) { throw 1; } );
    Notes notes;
    notes.Listen( node, "" );
    bus.Send( Damage{ 1 } );
    bus.Send( Speech() );
    bus.Send( Damage{ 2 } );
    bus.Update( 0 );
    EXPECT_EQ( notes.Take(), "1 2 " );
    const std::string text = "ERROR: a handler of Damage failed: too much";
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ text, "ERROR: a handler of Speech failed", text } ) );
}

/// Has another thread send while it is being sent itself.
struct Interrupted
{
    explicit Interrupted( SystemEventBus& bus )
        : bus( &bus )
    {
    }

    Interrupted( const Interrupted& other )
    {
        if ( other.bus )
            std::jthread( [&] { other.bus->Send( Damage() ); } );
    }

    Interrupted& operator=( const Interrupted& ) = default;

    SystemEventBus* bus = nullptr;
};

TEST( EventBus, ReportsTwoThatSendAtOnce )
{
    ReportRecorder reports;
    SystemEventBus bus;
    bus.Send( Interrupted( bus ) );
    EXPECT_THAT( reports.TakeAssertions(), testing::Contains( "success" ) );
}

struct Door
{
    struct Finished
    {
        int angle;
    };
};

struct Lift
{
    struct Finished
    {
        std::string floor;
    };
};

TEST( EventBus, RefusesASecondTypeOfOneName )
{
    ReportRecorder reports;
    SystemEventBus bus;
    SystemNode node;
    node.Connect( bus );
    std::vector<int> angles;
    node.Subscribe<Door::Finished>( [&]( const Door::Finished& event ) { angles.push_back( event.angle ); } );
    bus.Send( Lift::Finished{ "roof" } );
    bus.SendDelayed( Lift::Finished{ "cellar" }, 0 );
    EXPECT_FALSE( node.Subscribe<Lift::Finished>( []( const Lift::Finished& ) { ADD_FAILURE(); } ) );
    bus.Send( Door::Finished{ 90 } );
    bus.Update( 0 );
    EXPECT_EQ( angles, std::vector{ 90 } );
    EXPECT_THAT( reports.TakeAssertions(),
        testing::ElementsAre( testing::ContainsRegex( "Door::Finished.*Lift::Finished" ) ) );
}

TEST( EventBus, TakesHandlersByHashBeforeItKnowsTheType )
{
    EntityEventBus bus;
    std::vector<int> heard;
    const auto send = [&]
    {
        bus.Send( Damage{ 1 }, Entity( 1 ) );
        bus.Send( Damage{ 2 }, Entity( 2 ) );
        bus.Send( Speech(), Entity( 2 ) );
        bus.Update( 0 );
    };
    {
        EntityEventNode node;
        node.Connect( bus, Entity( 2 ) );
        EXPECT_TRUE( node.SubscribeById( ToTypeHash( "Damage" ),
            [&]( const void* event ) { heard.push_back( static_cast<const Damage*>( event )->points ); } ) );
        send();
    }
    send();
    EXPECT_EQ( heard, std::vector{ 2 } );
}

/// As one does that saves or loads a game.
TEST( EventBus, AHandlerMaySeeAndDropWhatWaits )
{
    SystemEventBus bus;
    SystemNode node;
    node.Connect( bus );
    Notes notes;
    notes.Listen( node, "" );
    int waitingCount = 0;
    node.Subscribe<Speech>(
        [&]( const Speech& )
        {
            bus.VisitEvents( [&]( auto... ) { ++waitingCount; } );
            bus.Clear();
            bus.Send( Damage{ 4 } );
        } );
    bus.Send( Damage{ 1 } );
    bus.Send( Speech() );
    bus.Send( Damage{ 2 } );
    bus.SendDelayed( Damage{ 3 }, 0.5f );
    bus.Update( 1 );
    EXPECT_EQ( waitingCount, 2 );
    EXPECT_EQ( notes.Take(), "1 " );
    bus.Update( 1 );
    EXPECT_EQ( notes.Take(), "4 " );
}

TEST( EventBus, VisitsWhatWaitsWithoutDeliveringIt )
{
    EntityEventBus bus;
    bus.Send( Damage{ 1 }, Entity( 4 ) );
    bus.Send( Speech{ "hello" }, Entity( 5 ) );
    const Damage delayed{ 2 };
    bus.SendDelayedById( GetTypeHash<Damage>(), &delayed, 1.5f, Entity( 6 ) );
    std::vector<std::tuple<TypeHash, std::uint32_t, float>> visited;
    bus.VisitEvents(
        [&]( TypeHash id, Entity address, const void*, float delay ) {
            visited.push_back( { id, address.GetId(), delay } );
        } );
    const TypeHash damage = GetTypeHash<Damage>();
    EXPECT_EQ( visited,
        ( decltype( visited ){ { damage, 4, 0 }, { GetTypeHash<Speech>(), 5, 0 }, { damage, 6, 1.5f } } ) );
}

TEST( EventBus, SendingByHashNeedsAQueue )
{
    ReportRecorder reports;
    EventBusSet buses;
    Notes notes;
    WorldEventNode node;
    node.Connect( buses );
    notes.Listen( node, "" );
    const Damage damage{ 4 };
    buses.m_systemBus.SendById( GetTypeHash<Damage>(), &damage );
    EXPECT_EQ( reports.TakeLines(),
        Texts{ "Cannot send event because event queue for this event id hasn't been created" } );
    FileEvents<Damage>();
    GetEntityEventQueueRegistry().CreateQueues( buses );
    buses.m_systemBus.SendById( GetTypeHash<Damage>(), &damage );
    UpdateEventBuses( buses, 0 );
    EXPECT_EQ( notes.Take(), "4 " );
    EXPECT_EQ( reports.TakeLines(), Texts() );
}

TEST( EventNode, SubscribesOnlyWhenConnected )
{
    ReportRecorder reports;
    SystemEventBus bus;
    SystemNode node;
    EXPECT_FALSE( node.Subscribe<Damage>( []( const Damage& ) {} ) );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "No event manager registered" } );
    node.Connect( bus );
    EXPECT_TRUE( node.Subscribe<Damage>( []( const Damage& ) {} ) );
    node.Connect( bus );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "Base::m_eventBus == nullptr" } );

    MultiEntityEventNode nodes;
    EXPECT_THROW( nodes.Subscribe<Damage>( Entity( 1 ), {} ), AbortReported );
}

} // namespace
} // namespace Vorl
