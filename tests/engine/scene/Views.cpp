#include <engine/scene/SceneTest.h>

#include <random>

#include <vorl/component/BoundsComponent.h>
#include <vorl/data/PTree.h>
#include <vorl/scene/BoxTree.h>
#include <vorl/scene/LightComponent.h>
#include <vorl/serialization/TextSerializer.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using Views = SceneTest;

/// Turns the X axis downwards.
static const Math::Quaternion cDown = Math::Quaternion::FromAxis( { 0, 0, 1 }, Math::Degree{ -90 } );

TEST_F( Views, CamerasSeeAlongXWhatTheirMasksLetIn )
{
    const Entity main = AddCamera(), map = AddCamera( "map" );
    world.GetComponent<CameraComponent>( map )->cameraBit = 2;
    const Entity ahead = AddBox(), onMap = AddBox(), hidden = AddBox(), large = AddBox( { -10, 0, 0 } );
    AddBox( { -10, 0, 0 } );
    AddBox( { 200, 0, 0 } );
    GetMesh( onMap ).SetVisibilityMask( 2 );
    GetMesh( hidden ).SetVisible( false );
    world.AddComponent( large, BoundsComponent{ .world_aabb = { {}, Vector3( 20 ) } } );
    Step();

    ASSERT_EQ( frame->cameras.size(), 2u );
    EXPECT_THAT( GetSeen( frame->cameras[0] ), ElementsAre( ahead, large ) );
    EXPECT_THAT( GetSeen( frame->cameras[1] ), ElementsAre( ahead, onMap, large ) );
    EXPECT_EQ( frame->nodes.GetFrameNodes().size(), 3u );

    const auto& corners = world.GetComponent<CameraComponent>( main )->GetCorners();
    const float up = 100 * std::tan( 0.785f / 2 );
    EXPECT_THAT( corners[4], IsAt( Vector3( 100, up, up * 1.7777778f ) ) );
    EXPECT_EQ( FindActivePerspectiveCamera( world ).entity, main );

    GetPlace( ahead ).position.x = -50;
    world.GetComponent<CameraComponent>( map )->desc.active = false;
    Step();
    ASSERT_EQ( frame->cameras.size(), 1u );
    EXPECT_THAT( GetSeen( frame->cameras[0] ), ElementsAre( large ) );
}

TEST_F( Views, OfTwoCamerasOfOneNameTheFirstCountsAndTheOtherIsReportedOnce )
{
    const Entity first = AddCamera( "camera" );
    AddCamera( "camera", { 0, 5, 0 } );
    Step();
    Step();
    ASSERT_EQ( frame->cameras.size(), 1u );
    EXPECT_EQ( frame->cameras[0].entity, first );
    EXPECT_THAT(
        reports.TakeAssertions(), ElementsAre( HasSubstr( "Two active cameras are named `camera`" ) ) );
}

TEST_F( Views, ACameraThatCannotShowAnythingIsTold )
{
    PTree file;
    PTree& keys = file.AddChild( "CameraDesc" );
    keys.AddChild( "projection_type", "7" );
    keys.AddChild( "nearClip", "200" );
    CameraDesc description;
    const Type& type = *GetTypeRegistry().GetType<CameraDesc>();
    reports.TakeLines();
    ASSERT_TRUE( TextSerializer( std::as_const( file ) ).SerializeObject( type, &description ) );
    CameraComponent().Unpack( description );
    EXPECT_THAT( reports.TakeLines(), ElementsAre( "CameraDesc: `7` means nothing as `projection_type`",
                                          HasSubstr( "nearClip is not before farClip" ) ) );
}

TEST_F( Views, AWorldThatNobodyLooksAtIsToldOnceItHasMeshes )
{
    Step();
    EXPECT_THAT( reports.TakeLines(), Not( Contains( HasSubstr( "no active camera" ) ) ) );
    AddBox();
    Step();
    AddBox();
    Step();
    EXPECT_THAT( reports.TakeLines(), Contains( HasSubstr( "no active camera" ) ).Times( 1 ) );
}

TEST_F( Views, CamerasOfOneNameThatTakeTurnsBeginWithACut )
{
    CameraComponent* const cameras[] = { world.GetComponent<CameraComponent>( AddCamera() ),
        world.GetComponent<CameraComponent>( AddCamera() ) };
    for ( const bool isSecond : { false, true, false, true } )
    {
        cameras[isSecond]->desc.active = true;
        cameras[!isSecond]->desc.active = false;
        for ( const bool isFirstFrame : { true, false } )
        {
            Step();
            EXPECT_EQ( frame->cameras[0].isChanged, isFirstFrame );
        }
    }
}

TEST_F( Views, WhatBonesCarryIntoTheViewIsSeen )
{
    AddCamera();
    const Entity fallen = AddBox( { 10, 8, 0 } );
    GiveBones( fallen, 2 );
    const auto isSeenWithBonesAt = [&]( float height )
    {
        for ( const int bone : { 0, 1 } )
            GetBone( fallen, bone ).position = { 10, height, 0 };
        Step();
        return !GetSeen( frame->cameras[0] ).empty();
    };
    EXPECT_FALSE( isSeenWithBonesAt( 8 ) );
    EXPECT_TRUE( isSeenWithBonesAt( 6 ) );
    world.AddComponent( fallen, BoundsComponent{ .world_aabb = { { 10, 8, 0 }, Vector3( 1 ) } } );
    EXPECT_FALSE( isSeenWithBonesAt( 6 ) );
}

TEST_F( Views, LightsAreFoundByTheirScaledReach )
{
    AddCamera();
    const auto add = [&]( LightDesc desc, float x ) { return Spawn( LightComponent{ desc }, { x, 0, 0 } ); };
    const Entity grown = add( { .type = LightType::Point, .range = 4 }, -10 );
    const Entity dark = add( { .type = LightType::Point, .factor = 0, .range = 4 }, 10 );
    const Entity spot = add( { .type = LightType::Spot, .range = 20 }, -10 );
    const Entity sun = add( { .factor = 0 }, -1000 );
    add( { .type = LightType::Point, .range = 4 }, -10 );
    add( { .isActive = false }, 10 );
    add( { .cameraVisibilityMask = 2 }, 10 );
    add( { .type = LightType( 7 ), .range = 4 }, 10 );
    GetPlace( grown ).scale = { -1, -3, -2 };
    Step();

    const Vector<Light>& lights = frame->cameras[0].lights;
    ASSERT_EQ( lights.size(), 3u );
    EXPECT_EQ( Entity( lights[0].index ), sun );
    EXPECT_EQ( Entity( lights[1].index ), spot );
    EXPECT_NEAR( lights[1].spotScale * std::cos( 0.5235988f ) + lights[1].spotOffset, 1, 1e-5 );
    EXPECT_EQ( lights[2].range, 12 );
    EXPECT_EQ( world.GetComponent<LightComponent>( dark )->visibleCameras, 1u );
}

TEST_F( Views, ShadowViewsFindCastersThatTheCameraDoesNotSee )
{
    const Entity camera = AddCamera();
    const Entity seen = AddBox(), above = AddBox( { 10, 40, 0 } ), harmless = AddBox( { 10, 2, 0 } );
    AddBox( { -30, 40, 0 } );
    AddBox( { 10, 1'000'000, 0 } ); // parked; else the others would lie at one depth
    GetMesh( harmless ).SetCastShadows( false );
    const Entity sun = Spawn( LightComponent{ { .isShadowCaster = true } } );
    const Entity lamp = Spawn(
        LightComponent{ { .type = LightType::Spot, .range = 10, .isShadowCaster = true } }, { 10, 8, 0 } );
    Spawn( LightComponent{ { .type = LightType::Point, .range = 10, .isShadowCaster = true } } );
    GetPlace( sun ).orientation = GetPlace( lamp ).orientation = cDown;
    Step();

    const auto& shadows = frame->cameras[0].shadowViews;
    ASSERT_EQ( shadows.size(), 3u );
    EXPECT_EQ( shadows[0].viewId, IdString( "shadow_main" ) );
    EXPECT_THAT( GetSeen( shadows[0] ), ElementsAre( seen, above ) );
    EXPECT_LT( shadows[0].view.farClip, 11'000 );
    EXPECT_EQ( shadows[1].name.c_str(), "shadow_spotlight_main_" + std::to_string( lamp.GetId() ) );
    EXPECT_THAT( GetSeen( shadows[1] ), ElementsAre( seen ) );
    EXPECT_FALSE( shadows[2].isPlaced );
    EXPECT_THAT( GetSeen( frame->cameras[0] ), ElementsAre( seen, harmless ) );

    world.GetComponent<CameraComponent>( camera )->desc.receiveShadows = false;
    Step();
    EXPECT_THAT( frame->cameras[0].shadowViews[0].visible, IsEmpty() );
}

TEST_F( Views, ManyEqualThingsAreEachSeenOnce )
{
    AddCamera();
    std::vector<Entity> all;
    for ( int i = 0; i < 5003; ++i )
        all.push_back( AddBox() );
    Step();
    EXPECT_EQ( GetSeen( frame->cameras[0] ), all );
}

TEST( BoxTree, FindsWhatTestingAllWouldWhileBoxesComeMoveAndGo )
{
    std::mt19937 random( 1 );
    const auto number = [&]( float reach )
    { return std::uniform_real_distribution<float>( -reach, reach )( random ); };
    const Math::Frustum frustum = CameraView{ .farClip = 40 }.GetFrustum();
    BoxTree tree;
    std::map<Entity, Math::Aabb> boxes;
    for ( int round = 0; round < 30; ++round )
    {
        for ( auto& [ent, box] : boxes ) // all move on together, and are back at times
        {
            box.center.x += round % 5 ? 300 : -1200;
            tree.SetBox( ent, box );
        }
        for ( int change = 0; change < 300; ++change )
        {
            const Entity ent( random() % 1000, 0 );
            tree.Add( ent );
            Math::Aabb& box = boxes[ent];
            const unsigned what = random() % 10;
            if ( what < 4 )
                box = { { number( 50 ), number( 20 ), number( 50 ) }, Vector3( 2 + number( 2 ) ) };
            box.center.x += number( 0.3f );
            box = what == 8 ? Math::Aabb() : box;
            tree.SetBox( ent, what == 8 ? Math::Aabb{ Vector3( NAN ), {} } : box );
            if ( what == 9 )
            {
                tree.Remove( ent );
                boxes.erase( ent );
            }
        }
        tree.Update();
        Vector<Entity> found;
        tree.Query( frustum, found );
        std::vector<Entity> expected;
        for ( const auto& [ent, box] : boxes )
            if ( box.IsEmpty() || frustum.CanSee( box ) )
                expected.push_back( ent );
        std::sort( found.begin(), found.end() );
        ASSERT_EQ( std::vector( found.begin(), found.end() ), expected ) << round;
    }
}

// Directional shadows are as deep as these bounds.
TEST( BoxTree, WhereNothingIsAnyMoreDoesNotCountForItsBounds )
{
    const Entity house( 0, 0 ), bird( 1, 0 );
    BoxTree tree;
    tree.Add( house );
    tree.Add( bird );
    const auto getHeight = [&]( float ofBird )
    {
        tree.SetBox( house, { {}, Vector3( 1 ) } );
        tree.SetBox( bird, { { 5, ofBird, 0 }, Vector3( 1 ) } );
        for ( int i = 0; i < 3; ++i )
            tree.Update();
        return tree.GetBounds().GetMax().y;
    };
    EXPECT_GT( getHeight( 5000 ), 5000 );
    EXPECT_LT( getHeight( 0 ), 2 );
    EXPECT_GT( getHeight( 5000 ), 5000 );
    tree.Remove( bird );
    EXPECT_LT( getHeight( 0 ), 2 );
}
