#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/ComponentObserver.h>
#include <vorl/world/GroupSystem.h>

// What those whom a world calls may do to it meanwhile.

namespace Vorl
{
namespace
{

struct Twin
{
    Entity other;
};

struct RemovalCounter final : WorldListener
{
    void OnEntitySpawned( World&, Entity ) override {}

    void OnEntityRemoved( World& world, Entity ) override
    {
        if ( ++count == limit )
            world.RemoveListener( *this );
    }

    int count = 0;
    int limit = 0;
};

struct WorldCallbacks : testing::Test
{
    WorldCallbacks() { world.RegisterComponent<Twin>(); }

    ReportRecorder reports;
    RemovalCounter counter;
    World world;
};

TEST_F( WorldCallbacks, AListenerThatLeavesCostsTheNextOneNothing )
{
    RemovalCounter leaving;
    leaving.limit = 1;
    world.AddListener( leaving );
    world.AddListener( counter );
    world.RemoveEntity( world.CreateEntity() );
    world.RemoveEntity( world.CreateEntity() );
    world.Update( 0, GetInlineExecutor() );
    world.RemoveEntity( world.CreateEntity() );
    EXPECT_EQ( leaving.count, 1 );
    EXPECT_EQ( counter.count, 3 );
}

TEST_F( WorldCallbacks, EntitiesThatTakeEachOtherAlongGoOnce )
{
    world.AddListener( counter );
    ComponentManagerBase& manager = *world.GetStore().GetComponentManager( world.GetComponentId<Twin>() );
    manager.m_removedCallbacks.Add(
        [&]( Entity, void* twin ) { world.RemoveEntity( static_cast<Twin*>( twin )->other ); } );
    const Entity first = world.CreateEntity();
    const Entity second = world.CreateEntity();
    world.AddComponent( first, Twin{ second } );
    world.AddComponent( second, Twin{ first } );
    world.RemoveEntity( second );
    EXPECT_EQ( world.GetEntityCount(), 0u );
    EXPECT_EQ( counter.count, 2 );
}

TEST_F( WorldCallbacks, AComponentThatIsReplacedIsObservedOnce )
{
    ComponentCreateObserver observer;
    observer.Init<Twin>( world );
    const Entity ent = world.CreateEntity();
    world.AddComponent<Twin>( ent );
    world.RemoveComponents<Twin>( ent );
    world.AddComponent<Twin>( ent );
    int count = 0;
    observer.Flush( [&]( Entity ) { ++count; } );
    EXPECT_EQ( count, 1 );
}

TEST_F( WorldCallbacks, ASystemThatJoinsMayAddOthersToItsGroup )
{
    struct Inviter : System
    {
        void Init( World& ) override
        {
            for ( int i = 0; i < 9; ++i )
                group->AddSubSystem( MakeUnique<System>() );
        }

        System* group = nullptr;
    };

    auto group = MakeUnique<GroupSystem>();
    static_cast<Inviter&>( group->AddSubSystem( MakeUnique<Inviter>() ) ).group = group.get();
    const System& last = group->AddSubSystem( MakeUnique<System>() );
    EXPECT_EQ( world.AddSystem( std::move( group ) ).GetSubSystemCount(), 11 );
    EXPECT_TRUE( last.IsConnected() );
}

} // namespace
} // namespace Vorl
