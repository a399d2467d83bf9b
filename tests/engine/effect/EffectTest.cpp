#include "EffectStage.h"

#include <support/TextForm.h>
#include <vorl/blueprint/BlueprintComponent.h>
#include <vorl/component/FadeRequests.h>
#include <vorl/effect/EffectSystem.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/world/SkeletonComponent.h>

using namespace Vorl;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::SizeIs;

namespace
{

const Math::Quaternion cTilted = Math::Quaternion::FromAxis( { 0, 0, 1 }, Math::Degree{ 90 } );

struct Effects : EffectStage
{
    static void SetUpTestSuite()
    {
        AddBlueprints( { { "a", "" }, { "b", "" }, { "c", "" }, { "d", "" },
            { "brief", "LifeTimeDesc { time 0.2 }" } } );
    }

    /// An entity with the description, at 10 along X.
    Entity Describe( const std::string& text )
    {
        return Spawn( { .position = { 10, 0, 0 } }, FromText<EffectDesc>( Unfold( text ) ) );
    }

    /// An entity with two groups, which has started.
    Entity MakeGun()
    {
        const Entity gun = Describe( R"(Effect { blueprint d }
            EffectGroup { group shot; Effects {
                Effect { blueprint a; offset "1 0 0" }
                EffectGroup { Effects { Effect { blueprint b; bone hand } } }
                EffectGroup { group hot; Effects { Effect { blueprint c; delay 0.5 } } } } })" );
        Run();
        return gun;
    }

    Math::Vector3 UpOf( UtfStringView blueprint )
    {
        return RotateVector( PlaceOf( blueprint ).orientation, { 0, 1, 0 } );
    }

    /// But for what has been loaded, which may be told late.
    Texts TakeLines()
    {
        Texts lines = reports.TakeLines();
        std::erase_if( lines, []( const std::string& line ) { return line.starts_with( "Loaded " ); } );
        return lines;
    }
};

TEST_F( Effects, WhatIsOutsideNamedGroupsStartsWithTheEntity )
{
    const Entity owner = Describe( R"(
        Effect { blueprint a; offset "0 1 0"; scale "2 2 2"; orientation "90 0 0" }
        EffectGroup { Effects { Effect { blueprint b; offset "0 0 1"; spawn 1 } } }
        EffectGroup { enabled 0; Effects { Effect { blueprint c } } }
        EffectGroup { group later; Effects { Effect { blueprint d } } }
        EffectRandom { } EffectBase { })" );
    Run();
    EXPECT_THAT( EffectsOf( owner ), ElementsAre( "a", "b" ) );
    EXPECT_EQ( world.GetComponent<EffectReferenceComponent>( The( "b" ) )->owner, owner );

    TransformOf( owner ).local.position.x = 20;
    Run();
    EXPECT_THAT( PlaceOf( "a" ).position, IsNear( 20, 1, 0 ) );
    EXPECT_THAT( PlaceOf( "a" ).TransformPoint( { 1, 0, 0 } ), IsNear( 20, 1, -2 ) );
    EXPECT_THAT( PlaceOf( "b" ).position, IsNear( 10, 0, 1 ) );

    world.RemoveEntity( owner );
    Run();
    EXPECT_THAT( FindAll( world, "a" ), IsEmpty() );
    EXPECT_THAT( FindAll( world, "b" ), SizeIs( 1 ) );
}

TEST_F( Effects, TheyGoByBonesAndStayUpright )
{
    AddBlueprints( { { "lantern", R"(EffectDesc { Effect { blueprint c; offset "0 1 0" } })" } } );
    const Entity owner = Describe( R"(Effect { blueprint lantern; bone hand; offset "1 0 0"; always_up 1 }
        Effect { blueprint a; bone hand; spawn 1; always_up 1 } Effect { blueprint b; bone hand })" );
    const Vector<Math::Transform> pose( 2, { cTilted, { 0, 2, 0 } } );
    world.AddComponent( owner, SkeletonComponent( MakeShared<const Skeleton>(
                                   BoneTable( { { "hip", {} }, { "hand", "hip" } } ), pose, pose ) ) );
    world.GetComponent<SkeletonComponent>( owner )->GetPose( SkeletonComponent::POSE_MODEL ) = pose;
    Run();
    EXPECT_THAT( PlaceOf( "lantern" ).position, IsNear( 10, 3, 0 ) );
    EXPECT_THAT( PlaceOf( "a" ).position, IsNear( 10, 2, 0 ) );
    EXPECT_THAT( UpOf( "lantern" ), IsNear( 0, 1, 0 ) );
    EXPECT_THAT( UpOf( "a" ), IsNear( 0, 1, 0 ) );
    EXPECT_THAT( UpOf( "b" ), IsNear( -1, 0, 0 ) );

    Run();
    TransformOf( owner ).local.orientation = cTilted;
    Run();
    EXPECT_THAT( UpOf( "lantern" ), IsNear( 0, 1, 0 ) );
    EXPECT_THAT( PlaceOf( "c" ).position, IsNear( 7, 1, 0 ) );

    TransformOf( owner ).local.orientation = Math::Quaternion::FromAxis( { 0, 0, 1 }, Math::Degree{ 50 } );
    for ( const Math::Vector3& scale : { Math::Vector3( -1, 1, 1 ), { 1, -1, 1 } } )
    {
        TransformOf( owner ).local.scale = scale;
        Run();
        EXPECT_THAT( UpOf( "lantern" ) * scale.y, IsNear( 0, 1, 0 ) );
    }
}

TEST_F( Effects, RequestsOnEitherBusLeaveAGroupInTheWorldOrAttachIt )
{
    const Entity gun = MakeGun();
    const auto check = [&]( Entity parent, const Math::Vector3& position )
    {
        Run( 8 );
        EXPECT_THAT( EffectsOf( gun ), ElementsAre( "a", "b", "d" ) );
        EXPECT_EQ( world.GetParentEntity( The( "a" ) ), parent );
        EXPECT_THAT( PlaceOf( "a" ).position, IsNear( position.x, position.y, position.z ) );
        world.SendEventTo( gun, RemoveEffectsByGroupRequest{ { gun }, "shot" } );
        Run();
        EXPECT_THAT( EffectsOf( gun ), ElementsAre( "d" ) );
        EXPECT_EQ( world.GetEntityCount(), 2u );
    };
    world.SendEvent( SpawnEffectGroupRequest{ { gun }, "shot" } );
    check( {}, { 11, 0, 0 } );
    world.SendEventTo( gun, AttachEffectGroupRequest{ { gun }, "shot" } );
    check( gun, { 11, 0, 0 } );
    world.SendEvent( SpawnEffectGroupWithTransformRequest{ { gun }, "shot", { cTilted, { 0, 0, 5 } } } );
    check( {}, { 0, 1, 5 } );
}

TEST_F( Effects, ARemovalTakesWhatItNamesAndAllForAnEmptyValue )
{
    const std::pair<RemoveEffectRequest, Texts> cases[] = { { { {}, "a", {} }, { "b", "c", "d" } },
        { { {}, {}, "hand" }, { "a", "c", "d" } }, { { {}, "a", "hand" }, { "a", "b", "c", "d" } },
        { { {}, "c", "" }, { "a", "b", "d" } }, { { {}, "", {} }, {} } };
    for ( auto [removal, left] : cases )
        for ( const int framesBetween : { 0, 1 } )
        {
            removal.entity = MakeGun();
            world.SendEvent( AttachEffectGroupRequest{ { removal.entity }, "shot" } );
            world.SendEvent( AttachEffectGroupRequest{ { removal.entity }, "hot" } );
            Run( framesBetween );
            world.SendEvent( removal );
            Run( 8 );
            EXPECT_EQ( EffectsOf( removal.entity ), left );
        }
}

TEST_F( Effects, RequestsCountInTheirOrderAlsoInALongFrame )
{
    const Entity gun = MakeGun();
    world.SendEvent( RemoveEffectRequest{ { gun }, {}, {} } );
    world.SendEvent( AttachEffectGroupRequest{ { gun }, "shot" } );
    Run();
    EXPECT_THAT( EffectsOf( gun ), ElementsAre( "a", "b" ) );

    world.SendEvent( RemoveEffectsByGroupRequest{ { gun }, {}, 2 } );
    world.SendEvent( AttachEffectGroupRequest{ { gun }, "shot", 1 } );
    RunFrames( world, 1, 5 );
    EXPECT_THAT( EffectsOf( gun ), IsEmpty() );
}

TEST_F( Effects, ADelayedOneComesWhereItsOwnerIsOrWasLast )
{
    const Entity owner = Describe( R"(Effect { blueprint a; spawn 1; delay 0.25 }
        Effect { blueprint b; spawn 1; delay 0.5; offset "1 0 0"; always_up 1 } Effect { blueprint c; delay 0.5 })" );
    Run( 2 );
    EXPECT_THAT( EffectsOf( owner ), IsEmpty() );
    TransformOf( owner ).local.position.x = 20;
    Run();
    EXPECT_THAT( PlaceOf( "a" ).position, IsNear( 20, 0, 0 ) );

    TransformOf( owner ).local = { cTilted, { 30, 0, 0 } };
    world.SendEvent( SpawnEffectGroupRequest{ { owner }, {} } );
    world.RemoveEntity( owner );
    Run( 8 );
    EXPECT_THAT( PlaceOf( "b" ).position, IsNear( 30, 1, 0 ) );
    EXPECT_THAT( UpOf( "b" ), IsNear( 0, 1, 0 ) );
    EXPECT_EQ( world.GetEntityCount(), 2u );

    reports.TakeLines();
    world.RemoveEntity( The( "b" ) );
    Run();
    EXPECT_THAT( TakeLines(), IsEmpty() ) << "nobody asks for the owner that has gone";
}

TEST_F( Effects, ManyOwnersThatGoAtOnceLeaveEachItsOwn )
{
    std::vector<Entity> owners;
    for ( int i = 0; i < 5; ++i )
        owners.push_back( Spawn( { .position = { float( i ), 0, 0 } },
            FromText<EffectDesc>( Unfold(
                "Effect { blueprint a; spawn 1; delay " + std::to_string( i == 0 ? 0.2 : 0.5 ) + " }" ) ) ) );
    Run();
    world.RemoveEntity( owners[1] );
    Run( 2 ); // that of the first one has come, so that the others have moved up
    for ( const Entity owner : { owners[3], owners[2], owners[4] } )
        world.RemoveEntity( owner );
    Run( 4 );
    std::vector<float> places;
    for ( const Entity effect : FindAll( world, "a" ) )
        places.push_back( TransformOf( effect ).world.position.x );
    EXPECT_THAT( places, testing::UnorderedElementsAre( 0, 1, 2, 3, 4 ) );
}

TEST_F( Effects, AnOwnerThatGoesInItsFirstFrameStillLeavesItsEffects )
{
    AddBlueprints( { { "blast", "LifeTimeDesc { time 0.05 }"
                                "EffectDesc { Effect { blueprint a; spawn 1 } Effect { blueprint b } }" } } );
    SpawnFromBlueprint( world, "blast", { .position = { 3, 0, 0 } } );
    Run( 2 );
    EXPECT_THAT( PlaceOf( "a" ).position, IsNear( 3, 0, 0 ) );
    EXPECT_EQ( world.GetEntityCount(), 1u );
}

TEST_F( Effects, RequestsCountThatWereHeardInTheOwnersLastFrame )
{
    const Entity gun = MakeGun();
    world.SendEvent( SpawnEffectGroupRequest{ { gun }, "hot" } );
    Run( 8 );
    ASSERT_THAT( EffectsOf( gun ), ElementsAre( "c", "d" ) );

    world.SendEvent( RemoveEffectRequest{ { gun }, {}, {} } );
    world.SendEvent( SpawnEffectGroupRequest{ { gun }, "hot" } );
    world.SendEvent( SpawnEffectGroupRequest{ { gun }, "shot" } );
    world.SendEvent( RemoveEffectsByGroupRequest{ { gun }, "hot" } );
    world.SendEvent( DissolveEntityRequest{ { gun }, 0, 0 } );
    Run();
    ASSERT_FALSE( world.IsAlive( gun ) );
    Run( 8 );
    EXPECT_THAT( PlaceOf( "a" ).position, IsNear( 11, 0, 0 ) );
    EXPECT_THAT( FindAll( world, "b" ), SizeIs( 1 ) );
    EXPECT_EQ( world.GetEntityCount(), 2u );
}

TEST_F( Effects, OfTwoAtOnePlaceOnlyTheOneThatAsksStaysUpright )
{
    const Entity owner = Describe( "Effect { blueprint a; always_up 1 } Effect { blueprint a }" );
    Run();
    EXPECT_THAT( world.GetComponent<EffectComponent>( owner )->effects,
        ElementsAre( testing::Field( &EffectInstance::always_up, true ),
            testing::Field( &EffectInstance::always_up, false ) ) );
}

TEST_F( Effects, BasesThatLeadBackAddNothingWhenTheOwnBlueprintIsNotReadYet )
{
    // So it is for the entities of a world that another run has saved.
    const std::string text =
        "EffectBaseBlueprints { yolk } EffectGroup { group hit; Effects { Effect { blueprint a } } }";
    AddBlueprints( { { "egg", "EffectDesc {" + text + "}" },
        { "yolk", "EffectDesc { EffectBaseBlueprints { egg } }" } } );
    const Entity egg = Describe( text );
    world.AddComponent<EffectComponent>( egg );
    world.AddComponent<BlueprintComponent>( egg )->blueprint.resource =
        ResourceManager::Instance()->FindResource( "egg", GetTypeHash<EntityBlueprint>() );
    world.SendEvent( AttachEffectGroupRequest{ { egg }, "hit" } );
    Run();
    EXPECT_THAT( EffectsOf( egg ), ElementsAre( "a" ) );
}

TEST_F( Effects, ABrokenBlueprintIsReadAndReportedOnce )
{
    AddBlueprints( { { "botch", "EffectDesc { Nonsense { } }" } } );
    Describe( "Effect { blueprint botch }" );
    Run();
    EXPECT_THAT(
        reports.TakeAssertions(), testing::Contains( HasSubstr( "`botch` is named by an effect" ) ) );
    const Entity second = Describe( "Effect { blueprint botch } Effect { blueprint a }" );
    Run();
    EXPECT_THAT( reports.TakeAssertions(), IsEmpty() );
    EXPECT_THAT( EffectsOf( second ), ElementsAre( "a" ) );
}

TEST_F( Effects, BaseBlueprintsCountOnceEach )
{
    AddBlueprints(
        { { "top", "EffectDesc { Effect { blueprint a } EffectBaseBlueprints { left; right; left } }" },
            { "left", "EffectDesc { Effect { blueprint b } EffectBaseBlueprints { bottom } }" },
            { "right", "EffectDesc { EffectBaseBlueprints { bottom; a } }" },
            { "bottom", "EffectDesc { EffectBaseBlueprints { top } Effect { blueprint c }"
                        "EffectGroup { group hit; Effects { Effect { blueprint d } } } }" } } );
    const Entity top = SpawnFromBlueprint( world, "top", {} );
    Run();
    EXPECT_THAT( EffectsOf( top ), ElementsAre( "a", "b", "c" ) );
    SaveAndLoad( world, world, true );
    world.SendEvent( AttachEffectGroupRequest{ { top }, "hit" } );
    Run();
    EXPECT_THAT( EffectsOf( top ), ElementsAre( "a", "b", "c", "d" ) );
}

TEST_F( Effects, AMissingBlueprintAndOneThatStartsItselfGiveOneLineEach )
{
    AddFiles( { { "nest.blueprint", Unfold( "EntityBlueprint { children { EntityTemplate { components {"
                                            "EffectDesc { Effect { blueprint hen } } } } } }" ) } } );
    AddBlueprints( { { "hen", "EffectDesc { Effect { blueprint nest; delay 1; spawn 1 } }" },
        { "mirror", "EffectDesc { Effect { blueprint mirror } }" },
        { "cell", "EffectDesc { EffectGroup { group split; Effects { Effect { blueprint cell } } } }" },
        { "odd", "EffectDesc { Effect { blueprint nowhere } Effect { blueprint hen }"
                 "Effect { blueprint mirror } Effect { blueprint cell } }" } } );
    for ( int i = 0; i < 3; ++i )
    {
        const Entity odd = SpawnFromBlueprint( world, "odd", {} );
        Run( 12 );
        EXPECT_THAT( EffectsOf( odd ), ElementsAre( "cell" ) );
    }
    EXPECT_EQ( world.GetEntityCount(), 6u );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( HasSubstr( "`nowhere` is named by an effect but does not exist" ),
            HasSubstr( "`hen` would start itself" ), HasSubstr( "`mirror` would start itself" ) ) );
    EXPECT_THAT( reports.TakeLines(), testing::Each( testing::Not( HasSubstr( "by an effect" ) ) ) );
}

TEST_F( Effects, AllThatWaitsGoesOnInALoadedWorld )
{
    for ( const bool asText : { true, false } )
    {
        const Entity owner = Describe( R"(Effect { blueprint brief } Effect { blueprint d }
            Effect { blueprint a; delay 0.5; orientation "0 33 0" }
            Effect { blueprint a; delay 0.75; orientation "0 44 0"; always_up 1 }
            EffectGroup { group late; Effects { Effect { blueprint b } } })" );
        world.SendEvent( AttachEffectGroupRequest{ { owner }, "late", 0.75f } );
        Run( 3 );
        ASSERT_THAT( FindAll( world, "brief" ), IsEmpty() );
        world.RemoveEntity( The( "d" ) );
        const Entity newcomer = Describe( "Effect { blueprint c }" );

        SaveAndLoad( world, world, asText );
        Run();
        EXPECT_THAT( EffectsOf( owner ), IsEmpty() );
        EXPECT_THAT( EffectsOf( newcomer ), ElementsAre( "c" ) );
        for ( const Texts& effects : { Texts{ "a" }, Texts{ "a", "b" }, Texts{ "a", "a", "b" } } )
        {
            Run();
            EXPECT_EQ( EffectsOf( owner ), effects );
        }
        const auto& effects = world.GetComponent<EffectComponent>( owner )->effects;
        EXPECT_FALSE( effects.front().always_up );
        EXPECT_TRUE( effects.back().always_up );
        world.RemoveEntity( owner );
        world.RemoveEntity( newcomer );
    }
}

TEST_F( Effects, ADescriptionThatReplacesAnotherStartsAnew )
{
    AddBlueprints( { { "burning", "EffectDesc { Effect { blueprint b } EffectGroup { group shot; Effects {"
                                  "Effect { blueprint c } } } }" } } );
    for ( const bool isSavedBetween : { false, true } )
    {
        const Entity car = MakeGun();
        world.SendEvent( AttachEffectGroupRequest{ { car }, "shot" } );
        Run();
        InstantiateBlueprint( world, car, GetBlueprint( "burning" ) );
        world.SendEvent( AttachEffectGroupRequest{ { car }, "shot" } );
        if ( isSavedBetween )
            SaveAndLoad( world, world, true );
        Run( 8 );
        EXPECT_THAT( EffectsOf( car ), ElementsAre( "b", "c" ) );
        EXPECT_EQ( world.GetEntityCount(), 3u );

        SaveAndLoad( world, world, true );
        InstantiateBlueprint( world, car, GetBlueprint( "burning" ) );
        Run();
        EXPECT_THAT( EffectsOf( car ), ElementsAre( "b" ) );
        world.RemoveEntity( car );
    }
}

TEST_F( Effects, ADescriptionThatReplacesAnotherLeavesWhatIsInTheWorldAlone )
{
    AddBlueprints( { { "wreck", "EffectDesc { Effect { blueprint c } }" } } );
    const Entity car = Describe( R"(Effect { blueprint a; spawn 1 } Effect { blueprint b }
        EffectGroup { group blast; Effects { Effect { blueprint d; delay 0.2 } } })" );
    Run();
    world.SendEvent( SpawnEffectGroupRequest{ { car }, "blast" } );
    Run();
    InstantiateBlueprint( world, car, GetBlueprint( "wreck" ) );
    Run();
    EXPECT_THAT( EffectsOf( car ), ElementsAre( "a", "c" ) );
    Run();
    EXPECT_THAT( EffectsOf( car ), ElementsAre( "a", "c", "d" ) );
    world.RemoveEntity( The( "d" ) );

    InstantiateBlueprint( world, car, GetBlueprint( "wreck" ) );
    world.RemoveEntity( car );
    Run();
    EXPECT_THAT( FindAll( world, "a" ), SizeIs( 1 ) );
    EXPECT_EQ( world.GetEntityCount(), 1u );
}

TEST_F( Effects, ACopyHasItsOwn )
{
    const Entity torch = Describe( "Effect { blueprint a }" );
    Run();
    EntityTemplate packed;
    PackEntity( world, torch, packed );
    const Entity copy = SpawnFromTemplate( world, packed, {} );
    Run();
    EXPECT_THAT( EffectsOf( copy ), ElementsAre( "a" ) );
    world.SendEvent( RemoveEffectRequest{ { copy }, {}, {} } );
    Run();
    EXPECT_EQ( world.GetParentEntity( The( "a" ) ), torch );

    EntityTemplate flame;
    PackEntity( world, The( "a" ), flame );
    EXPECT_EQ( flame.FindComponent<EffectReferenceComponent>(), nullptr );
}

TEST_F( Effects, OneOfAChildWithoutAPlaceIsTold )
{
    AddFiles( { { "porch.blueprint", Unfold( "EntityBlueprint { children { EntityTemplate { components {"
                                             "EffectDesc { Effect { blueprint a } } } } } }" ) } } );
    for ( int i = 0; i < 2; ++i )
        SpawnFromBlueprint( world, "porch", { .position = { 10, 0, 0 } } );
    reports.TakeLines();
    Run();
    EXPECT_THAT( TakeLines(), ElementsAre( HasSubstr( "`porch` a child without a TransformComponent has "
                                                      "the effect `a`" ) ) );
}

TEST_F( Effects, ALoadForgetsWhatWaitedBefore )
{
    World empty;
    const Entity heir = SpawnEntity( empty, {} );
    ASSERT_EQ( Describe( "Effect { blueprint a; delay 0.5 }" ), heir );
    Run();
    SaveAndLoad( empty, world, true );
    Run( 8 );
    EXPECT_EQ( world.GetEntityCount(), 1u );
}

TEST_F( Effects, AStoredRequestToDetachLeavesThemWhereTheyAre )
{
    const Entity gun = MakeGun();
    EffectSystem::RemoveOrDetachEffectRequest request{ EffectSystem::RequestType::Detach, gun, "d" };
    Vector<EffectSystem::RemoveOrDetachEffectRequest> requests( 1, request );
    PTree tree;
    TextSerializer( tree, TextSerializer::Mode::Writing )
        .Serialize( "remove_or_detach_effect_req_vec", requests );
    TextSerializer reader( std::as_const( tree ) );
    world.FindSystem<EffectSystem>()->Load( reader );
    Run();
    world.RemoveEntity( gun );
    Run();
    EXPECT_THAT( PlaceOf( "d" ).position, IsNear( 10, 0, 0 ) );
}

} // namespace
