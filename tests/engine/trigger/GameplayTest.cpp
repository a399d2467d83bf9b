#include <engine/component/WorldFixture.h>
#include <engine/trigger/GameFiles.h>
#include <zar/concurrent/Scheduler.h>

#include <vorl/component/BoundsSystem.h>
#include <vorl/component/FadeRequests.h>
#include <vorl/component/IdComponent.h>
#include <vorl/component/LifeTimeSystem.h>
#include <vorl/component/TriggerEvents.h>
#include <vorl/component/TypeComponent.h>
#include <vorl/movement/AffectorSystem.h>
#include <vorl/movement/BezierMovementSystem.h>
#include <vorl/movement/DrivenMovements.h>
#include <vorl/movement/SimpleMovementSystem.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/scene/LightComponent.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/trigger/TriggerComponent.h>
#include <vorl/trigger/TriggerSystem.h>
#include <vorl/world/TransformsSynchronizeSystem.h>

using namespace Vorl;
using namespace testing;

namespace
{

void AddSystems( World& world )
{
    world.AddSystem<SimpleMovementSystem>();
    world.AddSystem<BezierMovementSystem>();
    world.AddSystem<AffectorSystem>();
    world.AddSystem<PhysicsSystem>();
    world.AddSystem<TransformsSynchronizeSystem>();
    world.AddSystem<BoundsSystem>();
    world.AddSystem<TriggerSystem>();
    world.AddSystem<LifeTimeSystem>();
}

struct GameplayTest
    : GameFiles
    , WorldFixture
{
    GameplayTest() { AddSystems( world ); }

    Entity Make( const char* blueprint, const Math::Vector3& position = {} )
    {
        return SpawnFromBlueprint( world, blueprint, { .position = position } );
    }
};

TEST_F( GameplayTest, BlueprintsGiveLampLiftGateAndWreck )
{
    Heard<EnteredTriggerEvent> entered( world );
    Heard<FadeEntityOutRequest> fades( world );
    const Entity lamp = Make( "lamp" );
    const Entity lift = Make( "lift" );
    const Entity wreck = Make( "wreck" );
    const Entity foe = Make( "foe" );
    Make( "gate" );
    Make( "friend" );

    Run( 8, 0.125f );
    EXPECT_NEAR( world.GetComponent<LightComponent>( lamp )->desc.factor, 1.5, 1e-5 );
    EXPECT_THAT( TransformOf( lift ).world.position, IsNear( 0, 2, 0 ) );
    EXPECT_THAT( entered, ElementsAre( testing::Field( &EnteredTriggerEvent::otherEntity, foe ) ) );
    Run( 20, 0.125f );
    EXPECT_THAT( TransformOf( lift ).world.position, IsNear( 0, 1, 0 ) );
    Run( 14, 1 );
    EXPECT_TRUE( world.IsAlive( wreck ) );
    EXPECT_EQ( fades.size(), 1 );
    Run( 1, 1 );
    EXPECT_FALSE( world.IsAlive( wreck ) );
}

TEST_F( GameplayTest, EachFaultGivesOneLineAndTheRestLoads )
{
    Make( "faulty" );
    const Entity ent = Make( "faulty" );
    Run( 3, 0.125f );
    EXPECT_THAT( reports.TakeLines(), Contains( HasSubstr( "'palyer'" ) ).Times( 1 ) );
    EXPECT_THAT(
        reports.TakeAssertions(), ElementsAre( HasSubstr( "'unti'" ), HasSubstr( "beyond the end" ) ) );
    EXPECT_EQ( world.GetComponent<TypeComponent>( ent )->type, 0b100 );
    EXPECT_EQ( world.GetComponent<IdComponent>( ent )->GetName(), "survivor" );
}

TEST( GameplayDeathTest, AMissingTableIsToldOnce )
{
    const auto play = []
    {
        const GameFiles files( false );
        ReportRecorder reports;
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        World world;
        SpawnFromBlueprint( world, "friend", {} );
        const Entity ent = SpawnFromBlueprint( world, "faulty", {} );
        reports.TakeAssertions();
        return Value( reports.TakeLines(), Contains( HasSubstr( "no `scripts/types.kvp`" ) ).Times( 1 ) ) &&
               world.GetComponent<IdComponent>( ent );
    };
    GTEST_FLAG_SET( death_test_style, "threadsafe" ); // a process that has not read its tables yet
    EXPECT_EXIT( _exit( play() ? 0 : 1 ), ExitedWithCode( 0 ), "" );
}

/// Where everybody is, how bright, and whom they see.
std::vector<float> TakeState( const World& world )
{
    Vector<Entity> entities;
    world.CollectLiveEntities( entities );
    std::vector<float> state;
    for ( const Entity ent : entities )
    {
        const auto [transform, light, trigger] =
            world.GetComponents<TransformComponent, LightComponent, TriggerComponent>( ent );
        const Math::Vector3 place = transform->world.position;
        state.insert( state.end(), { place.x, place.y, place.z, light ? light->desc.factor : 0,
                                       trigger ? float( trigger->ents.size() ) : 0 } );
    }
    return state;
}

TEST_F( GameplayTest, TenThousandRunOnAllWorkersAndGoOnAfterLoading )
{
#ifdef __OPTIMIZE__
    constexpr int cSites = 1000;
#else
    constexpr int cSites = 30;
#endif
    for ( int site = 0; site < cSites; ++site )
    {
        const Math::Vector3 place( float( site % 32 ) * 10, 0, float( site / 32 ) * 10 );
        for ( const char* name :
            { "lamp", "lamp", "lamp", "lift", "lift", "wreck", "wreck", site % 4 ? "lift" : "gate" } )
            Make( name, place );
        if ( site % 4 == 0 )
            Make( "foe", place );
        const Entity pair[] = {
            Make( "missile", place ), Make( "missile", place + Math::Vector3( 3, 1, 4 ) ) };
        for ( const int i : { 0, 1 } )
            static_cast<SimpleHomingMovement&>(
                *world.GetComponent<SimpleMovementComponent>( pair[i] )->movement )
                .target = pair[1 - i];
    }
    const auto run = []( World& running, int frames )
    {
        for ( int i = 0; i < frames; ++i )
            running.Update( 1 / 64.0f );
    };
    const Scheduler workers( "8" );
    run( world, 1000 );

    MemoryStream stream;
    BinarySerializer writer( stream, BinarySerializer::Mode::Writing );
    EXPECT_TRUE( world.Save( writer ) );
    stream.Seek( 0, SeekOrigin::Start );
    BinarySerializer reader( stream, BinarySerializer::Mode::Reading );
    World loaded;
    AddSystems( loaded );
    EXPECT_TRUE( loaded.Load( reader ) );

    Heard<LeftTriggerEvent> left( world );
    Heard<LeftTriggerEvent> leftInLoaded( loaded );
    const std::uint32_t countBefore = loaded.GetEntityCount();
    run( world, 200 );
    run( loaded, 200 );
    EXPECT_EQ( loaded.GetEntityCount(), countBefore - 2 * cSites ); // the wrecks
    EXPECT_EQ( left.size(), ( cSites + 3 ) / 4 );
    EXPECT_EQ( leftInLoaded.size(), left.size() );
    EXPECT_TRUE( TakeState( loaded ) == TakeState( world ) );
}

} // namespace
