#include <engine/scene/SceneTest.h>

#include <vorl/base/LogicTimer.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/scene/LightComponent.h>

using testing::ElementsAre;
using testing::HasSubstr;

struct Blending : SceneTest
{
    Blending()
        : SceneTest( Pace::OneStepBehind )
    {
    }

    /// Hands over a state, and draws the frame half-way to it.
    void StepHalfWay()
    {
        driver.DrawFrame( 1 );
        Step( cStep / 2 );
    }

    const Entity camera = AddCamera();
};

TEST_F( Blending, HalfWayBetweenTwoStatesEverythingIsHalfWay )
{
    const Entity box = AddBox(), jumper = AddBox();
    const Entity lamp =
        Spawn( LightComponent{ { .type = LightType::Spot, .range = 30, .isShadowCaster = true } } );
    GetMesh( box ).SetCustomParameter( "cGlow", std::array{ 0.0f, 2.0f } );
    Step();

    GetPlace( box ) = {
        -Math::Quaternion::FromAxis( { 0, 1, 0 }, Math::Degree{ 90 } ), { 20, 0, 0 }, Vector3( 3 ) };
    GetPlace( jumper ).position.x = 20;
    GetPlace( camera ).position.y = GetPlace( lamp ).position.y = 2;
    GetMesh( jumper ).RequestTeleport();
    GetMesh( box ).SetCustomParameter( "cGlow", std::array{ 1.0f, 4.0f } );
    GetMesh( box ).SetCustomParameter( "cNew", std::array{ 8.0f } );
    const Entity newcomer = AddBox( { 30, 0, 0 } );
    StepHalfWay();

    const Math::Matrix4& matrix = GetRecord( box ).GetMatrices()[0];
    EXPECT_THAT( GetPosition( matrix ), IsAt( Vector3( 15, 0, 0 ) ) );
    EXPECT_NEAR( matrix.rows[0].z, 2 * std::sqrt( 0.5f ), 1e-5 ); // the short way round
    EXPECT_THAT( GetPosition( GetRecord( jumper ).GetMatrices()[0] ), IsAt( Vector3( 20, 0, 0 ) ) );
    EXPECT_THAT( GetPosition( GetRecord( newcomer ).GetMatrices()[0] ), IsAt( Vector3( 30, 0, 0 ) ) );
    const FlatMeshRenderable::Entry& entry = GetRecord( box ).GetEntries()[0];
    EXPECT_EQ( entry.FindParameter( "cGlow" )->GetFloats()[1], 3 );
    EXPECT_EQ( entry.FindParameter( "cNew" )->GetFloats()[0], 8 );
    const CameraSceneInfo& info = frame->cameras[0];
    for ( const Vector3& position :
        { info.view.position, info.lights[0].position, info.shadowViews[0].view.position } )
        EXPECT_THAT( position, IsAt( Vector3( 0, 1, 0 ) ) );

    // It stops at the newer state, and the last frame's matrices are still there.
    driver.DrawFrame( 5 );
    EXPECT_THAT( GetPosition( GetRecord( box ).GetMatrices()[0] ), IsAt( Vector3( 20, 0, 0 ) ) );
    EXPECT_THAT( GetPosition( matrix ), IsAt( Vector3( 15, 0, 0 ) ) );

    GetPlace( camera ).position.y = 4;
    world.GetComponent<CameraComponent>( camera )->MarkChanged();
    StepHalfWay();
    EXPECT_THAT( frame->cameras[0].view.position, IsAt( Vector3( 0, 4, 0 ) ) );
}

TEST_F( Blending, UnderAMirroredParentLightsAndCamerasLookWhereTheirMirrorImagesDo )
{
    const Entity lamp =
        Spawn( LightComponent{ { .type = LightType::Spot, .range = 30, .isShadowCaster = true } } );
    const Math::Transform slanted{ Math::Quaternion::FromAxis( { 0.6f, 0, 0.8f }, Math::Degree{ 50 } ) };
    for ( const Vector3& scale : { Vector3( 1 ), { -1, 1, 1 }, { 1, -1, 1 }, { 1, 1, -1 }, { -1, -1, 1 },
              { 1, -1, -1 }, { -1, 1, -1 }, Vector3( -1 ) } )
    {
        const Math::Transform parent{
            Math::Quaternion::FromAxis( { 0, 0.6f, 0.8f }, Math::Degree{ 70 } ), {}, scale };
        GetPlace( camera ) = GetPlace( lamp ) = Math::Transform::Combine( parent, slanted );
        StepHalfWay();
        StepHalfWay();
        const Vector3 ahead = parent.TransformPoint( slanted.TransformPoint( { 1, 0, 0 } ) );
        const CameraSceneInfo& info = frame->cameras[0];
        EXPECT_THAT( info.lights[0].direction, IsAt( ahead ) );
        for ( const CameraView& view : { info.view, info.shadowViews[0].view } )
            EXPECT_THAT( RotateVector( view.orientation, { 0, 0, -1 } ), IsAt( ahead ) );
        EXPECT_THAT( RotateVector( info.view.orientation, { 0, 1, 0 } ),
            IsAt( parent.TransformPoint( slanted.TransformPoint( { 0, 1, 0 } ) ) ) );
    }
}

TEST_F( Blending, BonesAreBlendedUnlessTheSkeletonHasChanged )
{
    const Entity ent = AddBox();
    for ( const int count : { 2, 300, 3 } )
    {
        GiveBones( ent, count );
        GetBone( ent, count - 1 ).position = { 4, float( count - 1 ), 0 };
        StepHalfWay();
        ASSERT_EQ( GetRecord( ent ).GetMatrices().size(), std::size_t( count ) );
        EXPECT_THAT( GetPosition( GetRecord( ent ).GetMatrices().back() ), IsAt( Vector3( 4, 0, 0 ) ) );

        GetBone( ent, count - 1 ).position.x = 8;
        StepHalfWay();
        EXPECT_THAT( GetPosition( GetRecord( ent ).GetMatrices().back() ), IsAt( Vector3( 6, 0, 0 ) ) );
    }
    world.RemoveComponents<SkeletonComponent>( ent );
    StepHalfWay();
    EXPECT_EQ( GetRecord( ent ).GetMatrices().size(), 1u );
}

TEST_F( Blending, AThousandParametersAreReportedOnceAndAllArrive )
{
    const Entity ent = AddBox( { 10, 0, 0 }, "tower.mesh" );
    for ( int i = 0; i < 1000; ++i )
        GetMesh( ent ).SetCustomParameter(
            IdString( "c" + std::to_string( i ) ), std::vector<float>( 200, float( i ) ) );
    GetMesh( ent ).SetCustomParameterAt( 1, "c999", std::array{ -1.0f } );
    Step();
    StepHalfWay();
    const auto entries = GetRecord( ent ).GetEntries();
    EXPECT_EQ( entries[0].FindParameter( "c999" )->GetFloats()[199], 999 );
    EXPECT_EQ( entries[1].FindParameter( "c999" )->GetFloats()[0], -1 );
    EXPECT_EQ( entries[1].GetParameterCount(), 1001 );
    EXPECT_FALSE( GetRecord( ent ).canShareDraw );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "More than 255 custom parameters" ) ) );
}

TEST_F( Blending, TheLogicClockFollowsTheWorldsOwnStep )
{
    Step();
    world.GetOrCreateSingletonComponent<LogicTimeDelta>()->logicDt = 0.5f;
    StepHalfWay();
    EXPECT_EQ( frame->times.graphics, std::chrono::microseconds( 187'500 ) );
    EXPECT_EQ( frame->times.logic, std::chrono::microseconds( 375'000 ) );
    EXPECT_EQ( frame->blend.timeStep, 0.25f );
}
