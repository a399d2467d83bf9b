#include "PhysicsTest.h"

#include <set>
#include <thread>

#include <engine/world/SavedGame.h>
#include <samples/scenes/Shapes.h>

#include <support/Converter.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/component/MotionEvents.h>
#include <vorl/physics/CharacterControllerComponent.h>

using namespace Vorl;
using testing::AllOf;
using testing::HasSubstr;

namespace
{

std::string Describe( const std::string& object, const std::string& shape, const std::string& sizes )
{
    return "PhysicsDesc\n{\nobjects\n{\nPhysicsObjectDesc\n{\n" + object + "\nShapes\n{\n" + shape + "\n{\n" +
           sizes + "\n}\n}\n}\n}\n}";
}

struct PhysicsYard : PhysicsTest
{
    /// The ground, three steps of 0.3 from x = 2 on and a wall at x = 8, as the converter writes them.
    std::string ConvertYard()
    {
        Samples::FbxScene scene;
        const auto node = scene.AddNode( "collision", 0, {}, "Mesh" );
        const std::pair<Samples::Vector, Samples::Vector> blocks[] = { { { 0, -1, 0 }, { 80, 2, 80 } },
            { { 5, 0, 0 }, { 6, 0.6, 3 } }, { { 5.5, 0, 0 }, { 5, 1.2, 3 } }, { { 6, 0, 0 }, { 4, 1.8, 3 } },
            { { 9, 0, 0 }, { 2, 8, 3 } } };
        Samples::FbxScene::Geometry all{ "collision" };
        for ( const auto& [center, size] : blocks )
        {
            const auto box = Samples::MakeBox( "", size );
            const int first = int( all.positions.size() / 3 );
            for ( std::size_t i = 0; i < box.positions.size(); ++i )
                all.positions.push_back( box.positions[i] + center[i % 3] );
            for ( const int corner : box.corners )
                all.corners.push_back( corner < 0 ? corner - first : corner + first );
        }
        scene.AddGeometry( node, all );
        return ConvertedScene( "yard.fbx", scene.Write( Samples::FbxForm::Binary ) ).Read( "yard.nxs" );
    }
};

/// Casts rays at the yard until it is stopped; each must meet the ground or what lies on it.
void CastRays( std::stop_token stop, PhysxScene& scene, std::atomic<int>& hits )
{
    constexpr int cCount = 9;
    PhysicsBatchQuery* rays = scene.CreateBatchQuery( cCount, cCount, PhysicsQueryKind::Raycast );
    for ( int round = 0; !stop.stop_requested(); ++round )
    {
        for ( int i = 0; i < cCount; ++i )
            rays->Raycast( { float( i - 4 ), 30, float( round % 25 - 12 ) }, cDown, 31, 1,
                MakeQueryFilter( ~0u ), nullptr );
        rays->Execute();
        for ( const PhysicsQueryResult& result : std::span( rays->GetResults(), cCount ) )
        {
            EXPECT_TRUE( result.count == 1 && result.hits->position.y > -1e-3f );
            ++hits;
        }
        std::this_thread::sleep_for( std::chrono::milliseconds( 10 ) );
    }
    scene.ReleaseBatchQuery( rays );
}

} // namespace

TEST_F( PhysicsYard, CratesPileUpAndSleepWhileACharacterClimbsToTheWall )
{
    std::string collision = ConvertYard();
    ASSERT_FALSE( collision.empty() );
    Write( "yard.nxs", collision );
    collision[collision.size() / 2] ^= 1;
    Write( "damaged.nxs", collision );
    const std::string size = "x 0.5\ny 0.5\nz 0.5";
    WriteBlueprint( "yard", Describe( "type static", "PhysicsMeshShape", "mesh yard.nxs" ) );
    WriteBlueprint( "crate", Describe( "type dynamic\ngroup_id debris", "PhysicsBoxShape", size ) );
    WriteBlueprint( "damaged", Describe( "type static", "PhysicsMeshShape", "mesh damaged.nxs" ) );
    WriteBlueprint( "nothing", Describe( "type dynamic", "PhysicsBoxShape", "" ) );
    WriteBlueprint( "jelly", Describe( "type dynamic\nphysics_material jelly", "PhysicsBoxShape", size ) );
    WriteBlueprint(
        "walker", "CharacterControllerDesc\n{\ntype capsule\nradius 0.4\nheight 1\nfeet_mode 1\n}" );

    PhysicsWorld world;
    for ( const char* blueprint : { "yard", "damaged", "nothing" } )
        SpawnFromBlueprint( world, blueprint, {} );
    const Entity jelly = SpawnFromBlueprint( world, "jelly", { .position = { -20, 2, 0 } } );
    const Entity walker = SpawnFromBlueprint( world, "walker", { .position = { -4, 0, 0 } } );
    world.GetComponent<CharacterControllerComponent>( walker )->velocity = { 3, 0, 0 };
    std::set<Entity> crates{ jelly };
    for ( int i = 0; i < 1000; ++i ) // two heaps, each layer shifted against the one below
    {
        const int column = i / 2 % 10, row = i / 20 % 10, layer = i / 200;
        const Math::Vector3 position{ 0.7f * float( column ) + 0.3f * float( layer % 2 ),
            2 + 0.7f * float( layer ),
            ( 5 + 0.7f * float( row ) + 0.2f * float( layer % 3 ) ) * ( i % 2 ? 1.f : -1.f ) };
        crates.insert( SpawnFromBlueprint( world, "crate", { .position = position } ) );
    }
    int toldJelly = 0;
    EntityEventNode listener;
    listener.Connect( world.GetEventBus().m_entityBus, jelly );
    listener.Subscribe<PhysicsSleepEvent>( [&]( const PhysicsSleepEvent& ) { ++toldJelly; } );

    world.Run( 0.3f );
    EXPECT_THAT( reports.TakeAssertions(),
        testing::UnorderedElementsAre( AllOf( HasSubstr( "damaged.nxs" ), HasSubstr( "broken" ) ),
            HasSubstr( "PhysicsBoxShape is left out" ), HasSubstr( "jelly" ) ) );
    std::atomic<int> hits = 0;
    std::vector<std::jthread> casters;
    for ( int i = 0; i < 8; ++i )
        casters.emplace_back( CastRays, std::ref( world.GetScene() ), std::ref( hits ) );

    {
        SavedGame game{ false };
        PhysicsWorld loaded;
        ASSERT_TRUE( game.Save( world ) && game.Load( loaded ) );
        const float saved = world.GetLocal( jelly ).position.y;
        world.Run( 0.2f );
        loaded.Run( 0.2f );
        EXPECT_LT( loaded.GetLocal( jelly ).position.y, saved - 0.5f );
        for ( const Entity crate : crates )
            ASSERT_NEAR( loaded.GetLocal( crate ).position.y, world.GetLocal( crate ).position.y, 1e-3f );
        EXPECT_THAT(
            reports.TakeAssertions(), testing::ElementsAre( HasSubstr( "PhysicsBoxShape is left out" ) ) );
    }

    world.Run( 4 );
    const auto isAsleep = [&]( Entity crate ) { return world.GetActor( crate ).isSleeping(); };
    for ( int second = 0; second < 30 && !std::ranges::all_of( crates, isAsleep ); ++second )
        world.Run( 1 );
    world.Update( 0 );
    casters.clear();
    EXPECT_TRUE( std::ranges::all_of( crates, isAsleep ) );
    EXPECT_TRUE( std::set( world.sleepers.begin(), world.sleepers.end() ) == crates );
    EXPECT_EQ( toldJelly, 1 );
    const auto countAbove = [&]( float height )
    {
        return std::ranges::count_if(
            crates, [&]( Entity crate ) { return world.GetLocal( crate ).position.y > height; } );
    };
    EXPECT_EQ( countAbove( 0.2f ), 1001 );
    EXPECT_GT( countAbove( 1 ), 300 );
    EXPECT_THAT( world.GetLocal( walker ).position, IsAt( 7.5, 0.9, 0, 0.02 ) );
    EXPECT_GT( hits, 0 );
}
