#include <engine/blueprint/BlueprintTest.h>

#include <vorl/blueprint/SpawnCommands.h>
#include <vorl/data/PTree.h>
#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/world/ParentComponent.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/TransformsSynchronizeSystem.h>
#include <vorl/world/World.h>

// Ships sail, catch fire, lose their health by events and are replaced: a world with everything that worlds
// are made of, on many threads at once.
namespace Vorl
{
namespace
{

struct Sailing
{
    float speed = 1;

    static void Describe( TypeBuilder<Sailing>& type ) { type.Field( "speed", &Sailing::speed ); }
};

struct Burning
{
    int framesLeft = 3;

    static void Describe( TypeBuilder<Burning>& type ) { type.Field( "framesLeft", &Burning::framesLeft ); }
};

const bool s_filed = FileComponents<Sailing, Burning>();

struct DamageEvent
{
    Entity target;
    int points;
};

class SailingSystem final : public SelfAware<SailingSystem, System>
{
    void Init( World& world ) override
    {
        SetAccess( world.GetSignature<TransformComponent>(), world.GetSignature<Sailing>() );
    }

    void Update( float deltaTime ) override
    {
        GetWorld().Visit<TransformComponent, const Sailing>(
            [&]( Entity, TransformComponent& transform, const Sailing& sailing )
            { transform.local.position.x += sailing.speed * deltaTime; } );
    }
};

/// Sets every 97th ship on fire, by as many jobs as there are pages of ships.
class LightningSystem final : public SelfAware<LightningSystem, System>
{
    void Init( World& world ) override { SetAccess( {}, world.GetSignature<Points>() ); }

    void Update( float ) override
    {
        ++m_frame;
        GetWorld().GetStore().VisitStorageGroups( GetWorld().GetSignature<Points>(), {},
            [&]( DefaultEcsGroup& group )
            {
                RunInParallel( group.GetPageCount(),
                    [&]( std::size_t page )
                    {
                        group.VisitPages<const Points>( int( page ), int( page ) + 1,
                            [&]( int count, const Entity* entities, const Points* )
                            {
                                for ( int i = 0; i < count; ++i )
                                    Strike( entities[i] );
                            } );
                    } );
            } );
    }

    void Strike( Entity ent )
    {
        if ( ( ent.GetIndex() + m_frame ) % 97 == 0 &&
             GetWorld().GetComponent<const Points>( ent )->points > 0 )
            GetCommandBuffer().AddComponent( ent, Burning() );
    }

    std::uint32_t m_frame = 0;
};

class BurningSystem final : public SelfAware<BurningSystem, System>
{
public:
    int sentCount = 0;

private:
    void Init( World& world ) override { SetAccess( world.GetSignature<Burning>(), {} ); }

    void Update( float ) override
    {
        GetWorld().Visit<Burning>(
            [&]( Entity ent, Burning& burning )
            {
                GetCommandBuffer().SendEvent( DamageEvent{ ent, 40 } );
                ++sentCount;
                if ( --burning.framesLeft == 0 )
                    GetCommandBuffer().RemoveComponent( ent, GetWorld().GetComponentId<Burning>() );
            } );
    }
};

/// Replaces ships whose health is used up.
class ShipyardSystem final : public SelfAware<ShipyardSystem, System>
{
public:
    int damageCount = 0;
    int sunkCount = 0;

private:
    void Init( World& world ) override
    {
        SetAccess( {}, world.GetSignature<Points>() );
        RunAfter( "BurningSystem" );
        Subscribe<DamageEvent>(
            [this]( const DamageEvent& event )
            {
                ++damageCount;
                if ( Points* const health = GetWorld().GetComponent<Points>( event.target ) )
                    health->points -= event.points;
            } );
    }

    void Update( float ) override
    {
        GetWorld().Visit<const Points>(
            [&]( Entity ent, const Points& health )
            {
                if ( health.points > 0 )
                    return;
                GetCommandBuffer().DestroyEntity( ent );
                SpawnEntity( GetCommandBuffer(), ResourceHandle<EntityBlueprint>( "ship" ),
                    { {}, { float( ++sunkCount ), 0, 0 } } );
            } );
    }
};

/// A world with the systems above.
struct Ocean
{
    Ocean()
    {
        world.AddSystem<SailingSystem>();
        world.AddSystem<LightningSystem>();
        world.AddSystem<TransformsSynchronizeSystem>();
    }

    void Run( int frameCount )
    {
        for ( int frame = 0; frame < frameCount; ++frame )
        {
            const int sentBefore = burning.sentCount;
            world.Update( 0.25f );
            ASSERT_EQ( shipyard.damageCount, sentBefore );
        }
    }

    /// Every ship has its flag, which is where the ship is.
    void Check( int shipCount )
    {
        EXPECT_EQ( world.GetEntityCount(), 2 * shipCount );
        int flagCount = 0;
        world.Visit<const TransformComponent, const ParentComponent>(
            [&]( Entity, const TransformComponent& flag, const ParentComponent& link )
            {
                const auto* const ship = world.GetComponent<const TransformComponent>( link.parent );
                flagCount += ship && flag.world.position == ship->world.position + Math::Vector3( 0, 5, 0 );
            } );
        EXPECT_EQ( flagCount, shipCount );
    }

    World world;
    BurningSystem& burning = world.AddSystem<BurningSystem>();
    ShipyardSystem& shipyard = world.AddSystem<ShipyardSystem>();
};

class WorldLifeTest : public BlueprintTest
{
protected:
    WorldLifeTest() { InitTaskScheduler(); }

    ~WorldLifeTest() override { ShutdownTaskScheduler(); }

    void WriteShip()
    {
        EntityBlueprint ship( "ship" );
        ship.m_template.AddComponent<Points>();
        ship.m_template.AddComponent<Sailing>();
        const auto flag = MakeShared<EntityTemplate>();
        flag->AddComponent<TransformComponent>()->local.position.y = 5;
        ship.m_template.m_children.push_back( flag );
        PTree tree;
        TextSerializer( tree, TextSerializer::Mode::Writing ).SerializeValue( ship );
        MemoryStream text;
        PTreeWriterKvp( tree ).Write( text );
        Write( "ship", std::string( text.GetData(), text.GetSize() ) );
    }

    void Live( int shipCount, int frameCount )
    {
        WriteShip();
        Ocean ocean;
        for ( int i = 0; i < shipCount; ++i )
        {
            const Entity ship = SpawnFromBlueprint( ocean.world, "ship", { {}, { 0, 0, float( i ) } } );
            ocean.world.GetComponent<Sailing>( ship )->speed = float( i % 8 );
        }
        ocean.Run( frameCount );
        ocean.Check( shipCount );
        EXPECT_GT( ocean.shipyard.sunkCount, 0 );

        MemoryStream stream;
        BinarySerializer writer( stream, SerializationArchive::Mode::Writing );
        ASSERT_TRUE( ocean.world.Save( writer ) );
        stream.Seek( 0, SeekOrigin::Start );
        BinarySerializer reader( stream, SerializationArchive::Mode::Reading );
        Ocean loaded;
        ASSERT_TRUE( loaded.world.Load( reader ) );

        Vector<Entity> entities;
        ocean.world.CollectLiveEntities( entities );
        Vector<Entity> loadedEntities;
        loaded.world.CollectLiveEntities( loadedEntities );
        ASSERT_EQ( loadedEntities, entities );
        for ( const Entity ent : entities )
        {
            const auto [transform, health] =
                ocean.world.GetComponents<const TransformComponent, const Points>( ent );
            const auto [loadedTransform, loadedHealth] =
                loaded.world.GetComponents<const TransformComponent, const Points>( ent );
            ASSERT_EQ( loadedTransform->local, transform->local );
            ASSERT_EQ( loadedHealth ? loadedHealth->points : 0, health ? health->points : 0 );
        }
        loaded.Run( std::min( frameCount, 50 ) );
        loaded.Check( shipCount );
    }
};

TEST_F( WorldLifeTest, GoesOnForManyFramesAndAfterLoading )
{
    Live( 2'000, 100 );
}

// For the thread sanitizer, by hand: --gtest_also_run_disabled_tests
TEST_F( WorldLifeTest, DISABLED_OfAHundredThousandEntities )
{
    Live( 50'000, 1'000 );
}

} // namespace
} // namespace Vorl
