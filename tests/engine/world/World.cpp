#include <vorl/world/World.h>

#include <thread>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/event/EventNode.h>
#include <vorl/world/ComponentEvents.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/GroupSystem.h>
#include <vorl/world/LambdaSystem.h>
#include <vorl/world/WorldListener.h>

namespace Vorl
{
namespace
{

struct Health
{
    int points = 100;

    static void Describe( TypeBuilder<Health>& type ) { type.Field( "points", &Health::points ); }
};

const bool s_filed = FileComponents<Health>();

TEST( World, ComponentsNeedALiveEntity )
{
    ReportRecorder reports;
    World world;
    const Entity ent = world.CreateEntity();
    EXPECT_EQ( world.AddComponent( ent, Health{ 7 } )->points, 7 );
    EXPECT_EQ( world.AddComponent( ent, Health{ 8 } ), nullptr );
    EXPECT_EQ( world.GetOrCreateComponent<Health>( ent )->points, 7 );
    world.RemoveComponents<Health>( ent );
    EXPECT_EQ( world.GetComponent<const Health>( ent ), nullptr );

    world.RemoveEntity( ent );
    world.RemoveEntity( ent );
    EXPECT_EQ( world.GetEntityCount(), 0 );
    const std::string id = std::to_string( ent.GetId() );
    EXPECT_EQ( world.AddComponent<Health>( ent ), nullptr );
    EXPECT_EQ( world.CreateComponent( ent, world.GetComponentId<Health>(), nullptr, false ), nullptr );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "ERROR: trying to create component on entity=" + id + " that is not alive!",
            "Trying to create component on entity that is not alive! Entity : " + id } ) );
}

TEST( World, AnEntityGoesAfterAllThatHangUnderIt )
{
    struct Listener : WorldListener
    {
        void OnEntitySpawned( World&, Entity ) override {}

        void OnEntityRemoved( World& world, Entity ent ) override
        {
            EXPECT_FALSE( world.IsAlive( ent ) );
            removed.push_back( ent );
        }

        std::vector<Entity> removed;
    } listener;

    ReportRecorder reports;
    World world;
    world.AddListener( listener );
    const Entity parent = world.CreateEntity();
    const Entity a = world.CreateEntity();
    const Entity b = world.CreateEntity();
    const Entity a1 = world.CreateEntity();
    const Entity bystander = world.CreateEntity();
    world.AttachToParent( a1, a );
    world.AttachToParent( a, parent );
    world.AttachToParent( b, parent );
    world.RemoveEntity( parent );
    EXPECT_EQ( listener.removed, ( std::vector{ a1, a, b, parent } ) );
    EXPECT_TRUE( world.IsAlive( bystander ) );
    EXPECT_EQ( world.GetEntityCount(), 1 );
}

TEST( World, AnnouncesRegisteredComponentsThatComeAndGo )
{
    World world;
    std::string heard;
    EventNodeAddressPolicyId<ComponentEventBus> node;
    node.Connect( world.GetEventBus().m_componentBus, world.GetComponentId<Health>() );
    node.Subscribe<ComponentCreatedEvent>( [&]( const ComponentCreatedEvent& ) { heard += "created "; } );
    WorldEventNode worldNode;
    worldNode.Connect( world.GetEventBus() );
    worldNode.Subscribe<ComponentRemovedEvent>( [&]( const ComponentRemovedEvent& event )
        { heard += "removed " + std::to_string( event.entity.GetId() ); } );

    const Entity ent = world.CreateEntity();
    world.AddComponent<Health>( ent );
    {
        Ecs copy( world.GetStore() ); // whose entities are nobody's business
        copy.CreateComponent<Health>( copy.CreateEntity() );
        copy.RemoveEntity( ent );
    }
    world.RemoveEntity( ent );
    EXPECT_EQ( heard, "" );
    world.Update( 0, GetInlineExecutor() );
    EXPECT_EQ( heard, "removed " + std::to_string( ent.GetId() ) + "created " );
}

TEST( World, FindsSystemsAtAnyDepth )
{
    World world;
    auto group = MakeUnique<GroupSystem>();
    auto inner = MakeUnique<GroupSystem>();
    System& update = inner->AddSubSystem( MakeUnique<LambdaSystem>( "update", nullptr ) );
    group->AddSubSystem( std::move( inner ) );
    System& outer = world.AddSystem( std::move( group ), "graphics" );
    EXPECT_EQ( world.FindSystem( "graphics" ), &outer );
    EXPECT_EQ( world.FindSystem( "update" ), &update );
    EXPECT_EQ( world.FindSystem( "System" ), nullptr );
    EXPECT_STREQ( update.GetTypeName(), "System" );
    EXPECT_EQ( world.FindSystem<GroupSystem>(), &outer );
    EXPECT_EQ( world.FindSystem<LambdaSystem>(), &update );
    EXPECT_EQ( World().FindSystem<GroupSystem>(), nullptr );
}

TEST( World, CountsEntitiesHoweverTheyComeAndGo )
{
    World world;
    const Entity ofStore = world.GetStore().CreateEntity();
    const Entity ofWorld = world.CreateEntity();
    EXPECT_EQ( world.GetEntityCount(), 2 );
    world.RemoveEntity( ofStore );
    world.GetStore().RemoveEntity( ofWorld );
    EXPECT_EQ( world.GetEntityCount(), 0 );
}

TEST( World, IsFilledByALoaderAndHandedOver )
{
    ReportRecorder reports;
    UniquePtr<World> world;
    Entity ent;
    std::thread(
        [&]
        {
            world = MakeUnique<World>();
            ent = world->CreateEntity();
        } )
        .join();
    std::thread( [&] { world->AddComponent( ent, Health{ 7 } ); } ).join();
    std::thread(
        [&]
        {
            EXPECT_EQ( world->GetComponent<Health>( ent )->points, 7 );
            world->Update( 0, GetInlineExecutor() );
        } )
        .join();
    EXPECT_EQ( reports.TakeAssertions(), Texts() );
}

TEST( World, ReportsComponentsThatASystemDidNotClaim )
{
    ReportRecorder reports;
    World world;
    const Entity ent = world.CreateEntity();
    world.AddComponent<Health>( ent );
    auto& reader = world.AddSystem<LambdaSystem>( "reader",
        [&]( float )
        {
            EXPECT_EQ( world.GetComponent<const Health>( ent )->points, 100 );
            EXPECT_EQ( reports.TakeAssertions(), Texts() );
            world.GetComponent<Health>( ent );
        } );
    reader.SetAccess( {}, world.GetSignature<Health>() );
    world.Update( 0, GetInlineExecutor() );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "[ERROR] No access rights to read/write components ( local lock ): Health,",
            "[ERROR] No access rights to read/write components ( global lock ) : Health," } ) );

    World other; // and it goes before the first one
    EXPECT_NE( world.GetComponent<Health>( ent ), nullptr );
}

} // namespace
} // namespace Vorl
