#include <engine/component/WorldFixture.h>

#include <support/TextForm.h>
#include <vorl/movement/DrivenMovements.h>
#include <vorl/movement/SimpleArtilleryMovement.h>
#include <vorl/movement/SimpleMovementSystem.h>
#include <vorl/movement/SimpleUpDownMovement.h>
#include <vorl/physics/PhysicsComponent.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/world/TransformsSynchronizeSystem.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct SimpleMovementTest : WorldFixture
{
    SimpleMovementTest()
    {
        world.AddSystem<SimpleMovementSystem>();
        world.AddSystem<PhysicsSystem>();
        world.AddSystem<TransformsSynchronizeSystem>();
    }

    Entity SpawnMoving(
        const std::string& kind, const std::string& fields, const Math::Transform& place = {} )
    {
        return Spawn( place,
            FromText<SimpleMovementComponent>( "movement\n{\n" + kind + "\n{\n" + fields + "\n}\n}" ) );
    }

    template<class Movement>
    Movement& MovementOf( Entity ent )
    {
        return dynamic_cast<Movement&>( *world.GetComponent<SimpleMovementComponent>( ent )->movement );
    }

    /// Hangs an entity under a turned and scaled one, and leaves it where it is.
    Entity Hang( Entity ent )
    {
        const Math::Transform place = TransformOf( ent ).world;
        const auto tilt = Math::Quaternion::FromAxis( { 0, 0, 1 }, Math::Degree{ 70 } );
        world.AttachToParent( ent, Spawn( { TurnAboutY( 40 ) * tilt, { 3, 4, 5 }, Math::Vector3( 2 ) } ) );
        world.SetWorldTransform( ent, place );
        world.UpdateWorldTransform( ent );
        return ent;
    }

    Math::Vector3 PlaceOf( Entity ent ) { return TransformOf( ent ).world.position; }
};

TEST_F( SimpleMovementTest, SpeedStaysBetweenZeroAndTheMost )
{
    const std::pair<const char*, float> cases[] = { { "current_speed 3\nmax_speed 9\nacceleration -10", 0 },
        { "max_speed -1\nacceleration 5", 0 }, { "max_speed 5\nacceleration 100", 5 },
        { "max_speed 5\nacceleration 2", 2 } };
    for ( const auto& [fields, speed] : cases )
    {
        const Entity ent = SpawnMoving( "SimpleForwardMovement", fields, { TurnAboutY( 90 ) } );
        Run( 1, 1 );
        EXPECT_THAT( PlaceOf( ent ), IsNear( 0, 0, -speed ) ) << fields;
        EXPECT_NEAR( MovementOf<SimpleMovement>( ent ).GetVelocityLength(), speed, 1e-5 );
    }
}

TEST_F( SimpleMovementTest, DirectionsAndHeightsAreThoseOfTheWorld )
{
    const Entity directed = Hang( SpawnMoving( "SimpleDirMovement", "current_speed 1\nmax_speed 1" ) );
    MovementOf<SimpleDirMovement>( directed ).dir = { 2, 0, 0 };
    const Entity lift = Hang( SpawnMoving(
        "SimpleUpDownMovement", "interpolator\n{\nend 2\ntimer\n{\ntimeLimit 1\n}\nmode EaseInOutQuad\n}" ) );
    for ( const float height : { 0.25f, 1.0f, 1.75f, 2.0f, 1.75f, 1.0f, 0.25f, 0.0f, 0.25f } )
    {
        Run( 1, 0.25f );
        EXPECT_THAT( PlaceOf( lift ), IsNear( 0, height, 0 ) );
    }
    EXPECT_THAT( PlaceOf( directed ), IsNear( 4.5, 0, 0 ) );

    const Entity raised = SpawnMoving(
        "SimpleUpDownMovement", "interpolator\n{\nstart 10\nend 12\ntimer\n{\ntimeLimit 1\n}\n}" );
    Run( 1, 0.25f );
    EXPECT_THAT( PlaceOf( raised ), IsNear( 0, 0.5, 0 ) );
}

TEST_F( SimpleMovementTest, ArtilleryFollowsItsArcAndRestsInAPause )
{
    for ( const float flip : { 1, -1 } )
    {
        const Entity shell =
            SpawnMoving( "SimpleArtilleryMovement", "current_speed 5", { .scale = { flip, 1, 1 } } );
        MovementOf<SimpleArtilleryMovement>( shell ).target_position = { 0, 7, 2 };
        Run( 2, 0.5f );
        EXPECT_THAT( PlaceOf( shell ), IsNear( 0, -4.905, 5 ) );
        const Math::Vector3 step = Math::Vector3( 0, -4.905f * 0.75f, 2.5f ).Normalized();
        Run( 1, 0 );
        EXPECT_THAT( TransformOf( shell ).GetForward(), IsNear( step.x, step.y, step.z ) );
    }
}

TEST_F( SimpleMovementTest, MissilesTurnTowardsWhatIsInTheirWindow )
{
    const struct
    {
        float targetDegrees;
        float distance;
        bool isReverted;
        float turnedDegrees;
    } cases[] = { { 60, 9, false, 45 }, { 30, 9, false, 30 }, { 120, 9, false, 0 }, { -120, 9, true, -45 },
        { 0, 0, true, 0 } };

    for ( const auto& [targetDegrees, distance, isReverted, turnedDegrees] : cases )
        for ( const bool hasParent : { false, distance > 0 } )
        {
            const Entity missile = SpawnMoving( "SimpleHomingMovement", "angle_speed 90" );
            auto& homing = MovementOf<SimpleHomingMovement>( hasParent ? Hang( missile ) : missile );
            homing.target =
                Spawn( { .position = RotateVector( TurnAboutY( targetDegrees ), { distance, 0, 0 } ) } );
            homing.homing_reverted = isReverted;
            Run( 1, 0.5f );
            const Math::Vector3 expected = RotateVector( TurnAboutY( turnedDegrees ), { 1, 0, 0 } );
            EXPECT_THAT( TransformOf( missile ).GetWorldForward(), IsNear( expected.x, 0, expected.z ) )
                << targetDegrees;
        }
}

TEST_F( SimpleMovementTest, MissilesBelowAMirroredParentFlyToTheirTarget )
{
    for ( const Math::Vector3& scale :
        { Math::Vector3( -1, 1, 1 ), { 1, -1, 1 }, { 1, 1, -1 }, { -1, -1, 1 }, Math::Vector3( -1 ) } )
        for ( const float own : { 1, -1 } )
        {
            const auto tilt = Math::Quaternion::FromAxis( { 0, 0, 1 }, Math::Degree{ 70 } );
            const Math::Transform launcher{ TurnAboutY( 40 ) * tilt, { 3, 4, 5 }, scale };
            const Entity missile = SpawnMoving( "SimpleHomingMovement",
                "angle_speed 90\ncurrent_speed 5\nmax_speed 5", { .scale = { own, 1, 1 } } );
            world.AttachToParent( missile, Spawn( launcher ) );
            const Math::Vector3 aim = launcher.TransformPoint( { 10 * own, 2, 3 } );
            MovementOf<SimpleHomingMovement>( missile ).target = Spawn( { .position = aim } );
            Run( 21, 0.1f );
            EXPECT_LT( ( PlaceOf( missile ) - aim ).Length(), 1 ) << scale.x << scale.y << scale.z << own;
            const Math::Vector3 top = TransformOf( missile ).world.TransformPoint( { 0, 0, 1 } );
            EXPECT_GT( top.y, PlaceOf( missile ).y ) << scale.x << scale.y << scale.z << own;
        }
}

TEST_F( SimpleMovementTest, MissilesAimAtTheBodyAndForgetTheDead )
{
    const auto ball = MakeShared<PhysicsSphereShape>();
    ball->r = 1;
    ball->position = { 0, 0, 5 };
    const Entity target = Spawn( { .position = { 5, 0, 0 } },
        PhysicsComponent( { { { .create_flags = PhysicsObjectDesc::STATIC, .Shapes = { ball } } } } ) );
    const Entity missile = SpawnMoving( "SimpleHomingMovement", "angle_speed 360" );
    MovementOf<SimpleHomingMovement>( missile ).target = target;
    Run( 2, 0.25f );
    EXPECT_THAT( TransformOf( missile ).GetForward(), IsNear( 0.7071, 0, 0.7071 ) );
    world.RemoveEntity( target );
    Run( 1, 0.25f );
    EXPECT_FALSE( MovementOf<SimpleHomingMovement>( missile ).target.IsValid() );
}

TEST_F( SimpleMovementTest, SingleCallsAndCopies )
{
    const Entity placeless = world.CreateEntity();
    SimpleUpDownMovement lift( 2, 1 );
    EXPECT_TRUE( SimpleForwardMovement().Update( world, placeless, 1 ) );
    EXPECT_FALSE( lift.Update( world, placeless, 0.5f ) );
    const Entity ent = Spawn( {} );
    EXPECT_TRUE( lift.Update( world, ent, 0.25f ) && lift.Update( world, ent, 0.25f ) );
    EXPECT_THAT( TransformOf( ent ).local.position, IsNear( 0, 1, 0 ) );

    SimpleMovementComponent().Unpack( FromText<SimpleMovementDesc>( "" ) );
    EXPECT_THAT( reports.TakeLines(), Contains( HasSubstr( "without `movement`" ) ) );
    SimpleMovementDesc description;
    EXPECT_EQ( SimpleMovementDesc( description ).movement, nullptr );
    EXPECT_THAT( reports.TakeAssertions(), Contains( "src" ) );
    description.movement = MakeUnique<SimpleUpDownMovement>( lift );
    const SimpleMovementDesc copy = description;
    EXPECT_NE( copy.movement, description.movement );
    EXPECT_EQ( dynamic_cast<SimpleUpDownMovement&>( *copy.movement ).interpolator.GetCurrent(), 1 );
}

} // namespace
