#include <engine/component/WorldFixture.h>
#include <engine/trigger/GameFiles.h>
#include <zar/concurrent/Scheduler.h>

#include <support/TextForm.h>
#include <vorl/component/IdComponent.h>
#include <vorl/component/TeamComponents.h>
#include <vorl/component/TriggerEvents.h>
#include <vorl/component/TypeComponent.h>
#include <vorl/identity/TeamManager.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/trigger/TriggerComponent.h>
#include <vorl/trigger/TriggerSystem.h>
#include <vorl/world/TransformsSynchronizeSystem.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct TriggerTest
    : GameFiles
    , WorldFixture
{
    TriggerTest()
    {
        world.AddSystem<PhysicsSystem>();
        world.AddSystem<TransformsSynchronizeSystem>();
        world.AddSystem<TriggerSystem>();
    }

    static SharedPtr<const PhysicsShape> Ball( float radius, const Math::Vector3& position = {} )
    {
        const auto ball = MakeShared<PhysicsSphereShape>();
        ball->r = radius;
        ball->position = position;
        return ball;
    }

    static PhysicsComponent Body( std::uint8_t group = 0 )
    {
        return PhysicsComponent( { { { .group_id = group,
            .create_flags = PhysicsObjectDesc::STATIC,
            .Shapes = { Ball( 0.1f ), Ball( 0.2f ) } } } } );
    }

    static TriggerComponent Trigger( const std::string& fields = "" )
    {
        auto trigger = FromText<TriggerComponent>( "collision world\ntag gate\n" + fields );
        trigger.shapes = { Ball( 1 ), nullptr };
        return trigger;
    }

    static TeamComponent Team( const char* name ) { return { TeamManager::Instance().FindTeamId( name ) }; }

    std::vector<Entity> Inside( Entity ent )
    {
        const FlatSet<Entity>& ents = world.GetComponent<TriggerComponent>( ent )->ents;
        return { ents.begin(), ents.end() };
    }

    void Settle() { Run( 3, 0.05f ); }

    Heard<EnteredTriggerEvent> entered{ world };
    Heard<LeftTriggerEvent> left{ world };
};

MATCHER_P2( Tells, owner, visitor, "" )
{
    return arg.entity == owner && arg.otherEntity == visitor && arg.tag == IdString( "gate" );
}

TEST_F( TriggerTest, VisitorsComeAndLeaveByMovingDyingAndDisabling )
{
    const Entity house = Spawn( {}, Body() );
    const Entity gate = Spawn( {}, Body(), Trigger( "owner parent" ) );
    world.AttachToParent( gate, house );
    const Entity walker = Spawn( {}, Body() );
    const Entity victim = Spawn( {}, Body() );
    const Entity stayer = Spawn( {}, Body() );
    Spawn( {}, Body( 2 ) );
    int heardByOwner = 0;
    EntityEventNode node;
    node.Connect( world.GetEventBus().m_entityBus, house );
    node.Subscribe<EnteredTriggerEvent>( [&]( const auto& ) { ++heardByOwner; } );
    Settle();
    EXPECT_THAT(
        entered, ElementsAre( Tells( house, walker ), Tells( house, victim ), Tells( house, stayer ) ) );

    TransformOf( walker ).local.position.x = 5;
    Settle();
    world.RemoveEntity( victim );
    Settle();
    EXPECT_THAT( Inside( gate ), ElementsAre( stayer ) );
    world.GetComponent<TriggerComponent>( gate )->enabled = false;
    Settle();
    EXPECT_THAT(
        left, ElementsAre( Tells( house, walker ), Tells( house, victim ), Tells( house, stayer ) ) );
    EXPECT_EQ( heardByOwner, 3 );
}

TEST_F( TriggerTest, ShapesStandAtTheirOwnPoseUnderTheTrigger )
{
    const auto capsule = MakeShared<PhysicsCapsuleShape>();
    capsule->r = capsule->half_height = 0.5f;
    capsule->position = { 5, 0, 0 };
    TriggerComponent trigger = Trigger();
    trigger.shapes = { capsule, Ball( 1, { 0, 5, 0 } ) };
    const Entity gate = Spawn( { TurnAboutY( 90 ), { 100, 0, 0 }, Math::Vector3( 2 ) }, trigger );
    const Entity atTheCap = Spawn( { .position = { 100, 0, -11.9f } }, Body() );
    const Entity above = Spawn( { .position = { 101.9f, 10, 0 } }, Body() );
    Spawn( { .position = { 100, 0, 0 } }, Body() );
    Settle();
    EXPECT_THAT( Inside( gate ), ElementsAre( atTheCap, above ) );
}

TEST_F( TriggerTest, NobodyOfACrowdIsOverlooked )
{
    const Scheduler workers;
    for ( int i = 0; i < 70; ++i )
        Spawn( {}, Trigger() );
    for ( int i = 0; i < 90; ++i )
        Spawn( { .position = { float( i ) / 100, 0, 0 } }, Body() );
    Run( 2, 0.05f );
    EXPECT_EQ( entered.size(), 70 * 90 );
    Settle();
    EXPECT_EQ( left.size(), 0 );
}

TEST_F( TriggerTest, EachOfManySeesItsOwnVisitor )
{
    const Scheduler workers;
    std::vector<std::pair<Entity, Entity>> pairs;
    for ( int i = 0; i < 600; ++i )
    {
        const Math::Transform place{ .position = { float( 3 * i ), 0, 0 } };
        pairs.emplace_back( Spawn( place, Trigger() ), Spawn( place, Body() ) );
    }
    for ( const int disabledCount : { 300, 0, 600 } )
    {
        for ( int i = 0; i < 600; ++i )
            world.GetComponent<TriggerComponent>( pairs[i].first )->enabled = i >= disabledCount;
        Settle();
        for ( int i = 0; i < 600; ++i )
            ASSERT_EQ( Inside( pairs[i].first ), std::vector( i >= disabledCount, pairs[i].second ) ) << i;
    }
}

TEST_F( TriggerTest, FiltersTurnAway )
{
    const Entity house = Spawn( {}, Team( "player" ) );
    const Entity nobody = Spawn( {}, Body() );
    const Entity ann =
        Spawn( {}, Body(), IdComponent( "ann", "guards" ), Team( "player" ), TypeComponent{ 0b010 } );
    const Entity bob =
        Spawn( {}, Body(), IdComponent( "bob", "guards" ), Team( "raider" ), TypeComponent{ 0b100 } );
    const std::pair<std::string, std::vector<Entity>> cases[] = {
        { "NameTriggerFilter\nTeamTriggerFilter\nTypeTriggerFilter", { nobody, ann, bob } },
        { "NameTriggerFilter\n{\nname bob\ngroup guards\n}", { nobody, bob } },
        { "NameTriggerFilter\n{\ngroup cooks\n}", { nobody } },
        { "TeamTriggerFilter\n{\nteam all\n}", { ann, bob } },
        { "TeamTriggerFilter\n{\nteam player\n}", { ann } },
        { "TypeTriggerFilter\n{\ntype building\n}", { bob } },
        { "TeamRelationTriggerFilter", { bob } },
        { "TeamRelationTriggerFilter\n{\ncheck_parent 0\n}", {} },
        { "TeamRelationTriggerFilter\n{\nrelation_name love\n}", {} },
        { "TeamRelationTriggerFilter\nTypeTriggerFilter\n{\ntype unit\n}", {} },
    };
    for ( const auto& [filters, expected] : cases )
    {
        TriggerComponent original = Trigger( "Filters\n{\n" + filters + "\n}" );
        const TriggerComponent loaded = Reloaded( original );
        const Entity gate = Spawn( {}, loaded );
        world.AttachToParent( gate, house );
        Settle();
        EXPECT_EQ( Inside( gate ), expected ) << filters;
    }
}

TEST_F( TriggerTest, GroupsAndOwnersAreStoredAsWords )
{
    auto trigger = FromText<TriggerComponent>( "collision \"debris||unit|\"\nowner Parent" );
    trigger.collision |= 0x80000000;
    EXPECT_EQ( StoredText( trigger, "collision" ), "unit|debris" );
    EXPECT_EQ( StoredText( trigger, "owner" ), "self" );
}

TEST_F( TriggerTest, AShapeWithoutSizeIsToldWhenItIsReadAndSeesNobody )
{
    const Entity gate = Spawn( {},
        FromText<TriggerComponent>( "collision world\nShapes\n{\nPhysicsSphereShape\n{\nradius 3\n}\n}" ) );
    EXPECT_THAT( reports.TakeLines(), Contains( HasSubstr( "it needs sizes above 0" ) ) );
    FromText<TriggerComponent>( "collision world" );
    EXPECT_THAT( reports.TakeLines(), Contains( HasSubstr( "without `Shapes` notices nobody" ) ) );
    Spawn( {}, Body() );
    Settle();
    EXPECT_THAT( Inside( gate ), IsEmpty() );
    TransformOf( Spawn( {}, Trigger() ) ).local.scale = {};
    Settle();
}

} // namespace
