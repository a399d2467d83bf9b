#include <engine/component/WorldFixture.h>

#include <support/TextForm.h>
#include <vorl/component/MotionEvents.h>
#include <vorl/movement/BezierMovementComponent.h>
#include <vorl/movement/BezierMovementSystem.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct BezierMovementTest : WorldFixture
{
    BezierMovementTest() { world.AddSystem<BezierMovementSystem>(); }

    /// 4 along x, then 2 along z.
    BezierMovementComponent corner{
        .bezier_path = { { { .end_point = { .position = { 4, 0, 0 }, .scale = Math::Vector3( 3 ) } },
            { .start_point = { .position = { 4, 0, 0 } }, .end_point = { .position = { 4, 0, 2 } } } } },
        .speed = 1,
        .moving = true };
    Heard<MoveEndEvent> ends{ world };
};

TEST_F( BezierMovementTest, TheSpeedIsEvenAlongABentCurve )
{
    corner.bezier_path.curves = { { {}, { 0, 20, 0 }, { .position = { 10, 0, 0 } }, { -1, 0, 2 } } };
    corner.speed = 100;
    corner.max_speed = 2;
    corner.calculate_dir = true;
    const Entity ent = Spawn( {}, corner );
    for ( int i = 0; i < 400; ++i )
    {
        const Math::Vector3 before = TransformOf( ent ).local.position;
        Run( 1, 0.025f );
        const Math::Vector3 step = TransformOf( ent ).local.position - before;
        ASSERT_NEAR( step.Length(), 0.05, 0.0005 ) << i;
        ASSERT_GT( Dot( step.Normalized(), TransformOf( ent ).GetForward() ), 0.99 ) << i;
    }
}

TEST_F( BezierMovementTest, EndsOnceOrGoesRound )
{
    const Entity once = Spawn( {}, corner );
    corner.looped = true;
    const Entity round = Spawn( {}, corner );
    Run( 1, 1 );
    EXPECT_THAT( TransformOf( once ).local.position, IsNear( 1, 0, 0 ) );
    EXPECT_THAT( TransformOf( once ).local.scale, IsNear( 1.5, 1.5, 1.5 ) );
    Run( 1, 4 );
    EXPECT_THAT( TransformOf( once ).local.position, IsNear( 4, 0, 1 ) );
    Run( 3, 21 );
    EXPECT_THAT( TransformOf( once ).local.position, IsNear( 4, 0, 2 ) );
    EXPECT_THAT( TransformOf( round ).local.position, IsNear( 2, 0, 0 ) );
    EXPECT_THAT( ends, ElementsAre( testing::Field( &MoveEndEvent::entity, once ) ) );
}

TEST_F( BezierMovementTest, OddPathsAndPositionsDoNoHarm )
{
    Spawn( {}, BezierMovementComponent{ .speed = 1, .moving = true } );
    Spawn( {}, BezierMovementComponent{ .bezier_path = { { {}, {} } },
                   .speed = 1,
                   .moving = true,
                   .looped = true,
                   .calculate_dir = true } );
    corner.current_curve_idx = 2;
    const Entity beyond = Spawn( {}, corner );
    corner.current_curve_idx = 0;
    corner.looped = true;
    corner.speed = INFINITY;
    Spawn( {}, corner );
    Run( 3, 1 );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "on curve 2 is beyond the end" ) ) );
    EXPECT_THAT( TransformOf( beyond ).local.position, IsNear( 4, 0, 2 ) );
    EXPECT_EQ( ends.size(), 2 );
}

} // namespace
