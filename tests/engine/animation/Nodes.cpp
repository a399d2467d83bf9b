#include "GraphTest.h"

namespace Vorl
{
namespace
{

using Nodes = GraphTest;

Wired Point( const Wired& x, float y = 0, float z = 0 )
{
    return { "Vector3Compose", "", { x, Number( y ), Number( z ) } };
}

Wired Moved( const Wired& position )
{
    return { "MakeTransform", "bone_name root", { position } };
}

Wired Still( const std::string& animation, const std::string& fields = {} )
{
    return { "GetAnimPose", "anim_name " + animation + ";" + fields };
}

Wired Play( const std::string& fields, const Wired& speed, const char* type = "PlayAnim" )
{
    return { type, "anim_name ramp;" + fields, { speed } };
}

const Wired cTime = { "GetTime" };
const Wired cGust = { "GetFloatParam", "param_name gust" };

TEST_F( Nodes, ComputeNumbers )
{
    values.Set( "gust", 7.0f );
    const auto one = []( int function, float x ) {
        return Wired{ "Float1Function", "function " + std::to_string( function ), { Number( x ) } };
    };
    const auto two = []( int function ) {
        return Wired{
            "Float2Function", "function " + std::to_string( function ), { Number( 7 ), Number( 2 ) } };
    };
    const std::pair<Wired, float> afterHalfASecond[] = { { cTime, 0.5f }, { cGust, 7 },
        { one( 0, 1 ), 0.84147f }, { one( 1, 1 ), 0.5403f }, { one( 2, 3 ), 9 }, { one( 3, 0.75f ), 0.5f },
        { one( 4, 0.75f ), 0.875f }, { one( 5, -2 ), 2 }, { one( 6, -2 ), -1 }, { two( 0 ), 9 },
        { two( 1 ), 5 }, { two( 2 ), 14 }, { two( 3 ), 3.5f }, { two( 4 ), 1 },
        { { "FloatClamp", "max 3", { cGust } }, 3 },
        { { "FloatRemap", "arg_max 2; value_min 10; value_max 30", { cTime } }, 15 },
        { { "FloatSmoothing", "smoothing 0.5", { cTime } }, 0.390625f },
        { { "FloatIntegrator", "", { cGust } }, 3.5f },
        { { "FloatDifferential", "", { { "FloatIntegrator", "", { cGust } }, cTime } }, 7 },
        { { "Vector3AngleDiff", "", { Point( cTime, 0, 0.5f ) } }, 0.141897f } };
    for ( const auto& [node, expected] : afterHalfASecond )
    {
        ASSERT_TRUE( StartStates( Tree( Moved( Point( node ) ) ) ) );
        EXPECT_NEAR( Run( 4 ), expected, 1e-4f ) << node.type << ' ' << node.fields;
    }
}

TEST_F( Nodes, MakePoses )
{
    values.Set( "place", Math::Vector3( 4, 0, 0 ) );
    values.Set( "clip", UtfString( "nine" ) );
    const std::pair<Wired, float> afterAQuarterSecond[] = { { { "GetNeutralPose" }, 0 },
        { Still( "ramp", "time 1.25" ), 0.25f }, { Still( "five", "mirror 1" ), -5 },
        { { "GetAnimPose", "anim_name five", { cTime, { "GetStringParam", "param_name clip" } } }, 9 },
        { { "GetAnimKeyFrame", "anim_name ramp; default_key_frame 1" }, 1 },
        { Moved( { "GetVectorParam", "param_name place" } ), 4 },
        { Moved( { "AnglesToDirectionVector", "", { Number( 60 ), Number( 0 ) } } ), 0.5f },
        { { "AddTwoPose", "", { Still( "five" ), Still( "nine" ) } }, 14 },
        { { "BlendTwoPose", "", { Still( "five" ), Still( "nine" ), cTime } }, 6 },
        { { "PlayComposedAnim3", "", { Still( "ramp" ), Still( "five" ), Still( "nine" ), Number( 3 ) } },
            7 } };
    for ( const auto& [node, expected] : afterAQuarterSecond )
    {
        ASSERT_TRUE( StartStates( Tree( node ) ) );
        EXPECT_NEAR( Run( 2 ), expected, 1e-4f ) << node.type << ' ' << node.fields;
    }
}

TEST_F( Nodes, PlayTheirWindowEitherWayAndReportOnlyTheMarkersPassed )
{
    const struct
    {
        std::string state;
        int frames;
        float x;
        const char* markers;
        bool isCompleted = false;
    } cases[] = { { Tree( Play( "", Number( 1 ) ) ), 11, 0.375f, "aba" },
        { Tree( Play( "", Number( 0 ) ) ), 3, 0, "" }, { Tree( Play( "looped 0", Number( 0 ) ) ), 3, 0, "" },
        { Tree( Play( "looped 0", Number( 1 ) ) ), 20, 1, "ab", true },
        { Tree( Play( "", Number( -1 ) ) ), 3, 0.625f, "b" },
        { Tree( Play( "", Number( -1 ) ) ), 11, 0.625f, "bab" },
        { Tree( Play( "looped 0", Number( -1 ) ) ), 20, 0, "ba", true },
        { Tree( Play( "mirror 1", Number( 1 ) ) ), 1, -0.125f, "" },
        { Tree( Play( "blend_funtion { funtion_type 1 }", Number( 1 ) ) ), 4, 0.25f, "a" },
        { Tree( Play( "start_marker b", Number( 1 ), "PlayMarkedAnim" ) ), 3, 0.875f, "bb" },
        { Motion( "part", "ramp", "start_time 0.375; end_time 0.625" ), 5, 0.5f, "" },
        { Motion( "back", "ramp", "speed -2; loop 0" ), 9, 0, "ba", true },
        { Motion( "fast", "ramp", "speed 20" ), 1, 0.5f, "ababa" },
        { Motion( "single", "five", "loop 0" ), 1, 5, "", true }, { Motion( "single", "five" ), 3, 5, "" } };

    for ( const auto& played : cases )
    {
        SCOPED_TRACE( played.state );
        ASSERT_TRUE( StartStates( played.state ) );
        EXPECT_NEAR( Run( played.frames ), played.x, 1e-4f );
        EXPECT_EQ( markers, played.markers );
        EXPECT_EQ( running->FindLayer( "base" )->GetCurrentState()->isCompleted, played.isCompleted );
    }
}

TEST_F( Nodes, AStateThatIsCutToAndPlaysBackwardsShowsItsEndFirst )
{
    ASSERT_TRUE(
        StartStates( Motion( "a", "five" ) + Motion( "b", "ramp", "speed -1; loop 0" ), Way( 0, 1 ) ) );
    EXPECT_EQ( Run( 1 ), 1 );
    EXPECT_EQ( Run( 1 ), 0.875f );
}

TEST_F( Nodes, OutliveANumberThatIsNone )
{
    const std::pair<Wired, float> cases[] = {
        { Moved( Point( { "FloatIntegrator", "", { cGust } } ) ), 0.25f },
        { Moved( Point( { "FloatSmoothing", "smoothing 0.5", { cGust } } ) ), 1 },
        { Play( "", cGust ), 0.25f }, { Moved( Point( cGust ) ), 1 },
        { { "BlendTwoPose", "", { Still( "five" ), Still( "nine" ), cGust } }, 9 } };
    for ( const auto& [node, expected] : cases )
    {
        ASSERT_TRUE( StartStates( Tree( node ) ) );
        for ( const float gust : { 1.0f, NAN, NAN, 1.0f } )
        {
            values.Set( "gust", gust );
            EXPECT_FALSE( std::isnan( Run( 1 ) ) );
        }
        EXPECT_EQ( Run( 0 ), expected );
        EXPECT_EQ( reports.TakeAssertions().size(), 1u );
    }
}

TEST_F( Nodes, WithoutAValueGiveNoPoseWhichIsLoggedOnce )
{
    ASSERT_TRUE( StartStates( Tree( Play( "", { "GetFloatParam", "param_name gusst" } ) ) ) );
    reports.TakeLines();
    Run( 3 );
    EXPECT_THAT( reports.TakeLines(), testing::ElementsAre( testing::HasSubstr( "no pose" ) ) );
}

TEST_F( Nodes, BringABoneToItsGoalInEveryFrame )
{
    BoneTransforms model;
    for ( const std::string type : { "MoveTo", "LookAt" } )
    {
        ASSERT_TRUE( StartStates( Tree( { "AddTwoPose", "",
            { Still( "five" ), { type, "ik_bone left", { Point( Number( 6 ), 0, 3 ) } } } } ) ) );
        for ( int frame = 0; frame < 2; ++frame )
        {
            Run( 1 );
            ComputeModelPose( model, *skeleton, running->GetPose() );
            const Math::Vector3 reached = model[1].TransformPoint( { type == "LookAt" ? 3.0f : 0, 0, 0 } );
            EXPECT_LT( ( reached - Math::Vector3( 6, 0, 3 ) ).Length(), 1e-4f ) << type;
        }
    }
}

TEST_F( Nodes, LeaveABoneAloneThatHasNothingToReach )
{
    values.Set( "gust", NAN );

    const struct
    {
        const char* type;
        const char* fields;
        Wired x;
        std::size_t reports;
    } cases[] = {
        { "LookAt", "goal_type 1", Number( 0 ), 0 }, { "LookAt", "", cGust, 1 }, { "MoveTo", "", cGust, 1 } };

    for ( const auto& tried : cases )
    {
        ASSERT_TRUE( StartStates( Tree( { "AddTwoPose", "",
            { Still( "five" ), { tried.type, std::string( "ik_bone left;" ) + tried.fields,
                                   { Point( tried.x, 0, 0 ) } } } } ) ) );
        EXPECT_EQ( Run( 3 ), 5 );
        EXPECT_EQ( running->GetPose()[1].position, Math::Vector3() ) << tried.type;
        EXPECT_THAT( reports.TakeAssertions(), testing::SizeIs( tried.reports ) ) << tried.type;
    }
}

// The bones' own axes are not each other's mirror images, as in most rigs.
TEST_F( Nodes, AMirroredPoseIsTheMirrorImageInTheModel )
{
    const auto turned = []( Math::Vector3 axis, float degrees, Math::Vector3 position ) {
        return Math::Transform{ Math::Quaternion::FromAxis( axis, Math::Degree{ degrees } ), position };
    };
    Skeleton arms( "arms" );
    arms.SetBones(
        BoneTable( { { "spine", {} }, { "l", "spine" }, { "r", "spine" }, { "lh", "l" }, { "rh", "r" } } ),
        { turned( { 0, 1, 0 }, 90, {} ), turned( { 0, 0, 1 }, 30, { 0, 0, 1 } ),
            turned( { 1, 0, 0 }, 180, { 0, 0, -1 } ), turned( { 0, 1, 0 }, 45, { 0, 0, 2 } ),
            turned( { 0, 0, 1 }, 10, { 0, 0, 2 } ) } );
    arms.SetMirror( 0, { { 1, 2 }, { 3, 4 } } );
    BoneTransforms pose = { turned( { 1, 0, 0 }, 20, { 1, 2, 3 } ), turned( { 0, 1, 0 }, 50, { 0, 1, 0 } ),
        turned( { 1, 0, 0 }, -35, {} ), turned( { 0, 0, 1 }, 70, { 1, 0, 0 } ), {} };
    BoneTransforms before, after;
    ComputeModelPose( before, arms, pose );
    MirrorPose( pose, arms );
    ComputeModelPose( after, arms, pose );
    for ( int bone = 0; const int partner : { 0, 2, 1, 4, 3 } )
        EXPECT_LT( ( after[bone++].position - before[partner].position * Math::Vector3( -1, 1, 1 ) ).Length(),
            1e-4f )
            << partner;
}

} // namespace
} // namespace Vorl
