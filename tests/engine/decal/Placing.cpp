#include "DecalTest.h"

#include <set>
#include <thread>

#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/decal/DecalSystem.h>
#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/DebugRenderableInjector.h>

using testing::HasSubstr;

struct DecalPlacing : DecalTest
{
    /// With its top at the place.
    Entity AddBlock( const Vector3& top, const Vector3& size, const char* group = "world" )
    {
        PhysicsObjectDesc body{ .Shapes = { MakeBox( size, cDown * ( size.y / 2 ) ) } };
        body.group_id = PhysicsGroupIds::GetInstance()->GetGroupId( group );
        return world.Spawn( { .position = top }, { body } );
    }

    DecalWorld world;
};

TEST_F( DecalPlacing, LiesAtTheMeanOfItsHitsAndIsAsDeepAsTheyAreApart )
{
    world.SpawnGround();
    AddBlock( { 20, 0.45f, 0 }, { 0.2f, 1, 0.2f } ); // for the middle ray alone
    const DecalComponent request{ .blueprint = sign, .scale = { 2, 3, 1 } };
    const Math::Transform flat = world.GetPlace( world.Shoot( request, { .position = { 1, 4.9f, 2 } } ) );
    EXPECT_THAT( flat.position, IsAt( 1, 0, 2, 1e-3 ) );
    EXPECT_THAT( flat.scale, IsAt( 2, 0.1, 1, 1e-3 ) );
    EXPECT_THAT( RotateVector( flat.orientation, { 0, 1, 0 } ), IsAt( 0, 1, 0, 1e-3 ) );

    const Math::Transform stepped =
        world.GetPlace( world.Shoot( request, { .position = { 20, 0, 0 }, .scale = { 2, 1, 3 } } ) );
    EXPECT_THAT( stepped.position, IsAt( 20, 0.05, 0, 1e-3 ) );
    EXPECT_THAT( stepped.scale, IsAt( 4, 0.45, 3, 1e-3 ) );
    EXPECT_NE( stepped.orientation, flat.orientation );

    const Entity mirrored = world.Shoot( request, { .position = { 10, 0, 0 }, .scale = { 1, -1, 1 } } );
    EXPECT_THAT( world.GetPlace( mirrored ).scale, IsAt( 2, 0.1, 1, 1e-3 ) );
}

TEST_F( DecalPlacing, IsAsFlatOnASlantedWallAsOnTheGround )
{
    int count = 0;
    for ( const Vector3& normal : { Vector3( 1, 1, 1 ), { -1, 0.3f, 0.2f }, { 0, 1, 1 }, { 0, 0, -1 } } )
        for ( const float size : { 1.0f, 4.0f } )
        {
            Math::Transform wall{ .position = { 30.0f * float( ++count ), 0, 0 } };
            wall.LookAlong( normal.Normalized() );
            wall.orientation.RotateDegrees( { 0, 0, 1 }, -90 );
            world.Spawn( wall, { { .Shapes = { MakeBox( { 9, 1, 9 }, cDown / 2 ) } } } );
            const Math::Transform place = world.GetPlace(
                world.Shoot( { .blueprint = sign, .scale = Vector3( size ), .always_up = false }, wall ) );
            EXPECT_THAT( place.position, IsAt( wall.position.x, 0, 0, 0.01 ) ) << count;
            EXPECT_THAT( place.scale, IsAt( size, 0.1, size, 1e-3 ) ) << count;
        }
}

TEST_F( DecalPlacing, BelowWhatIsMirroredIsAbove )
{
    AddBlock( { 0, 1.5f, 0 }, { 4, 1, 4 } );
    const DecalComponent request{ .blueprint = sign, .always_up = false };
    EXPECT_FALSE( world.Shoot( request, {} ).IsValid() );
    const Entity mark = world.Shoot( request, { .scale = { 1, -1, 1 } } );
    EXPECT_THAT( world.GetPlace( mark ).position, IsAt( 0, 0.5, 0, 1e-3 ) );
}

TEST_F( DecalPlacing, NeedsThreeHitsOnTheWorld )
{
    // The outer rays are 0.57 from the middle, 45 degrees apart.
    AddBlock( { 10.3f, 0, 0 }, { 0.8f, 1, 0.2f } );
    AddBlock( { 20, 0, 0 }, { 2, 1, 0.2f } );
    AddBlock( { 30, 0, 0 }, { 2, 1, 2 }, "world_blocker" );
    AddBlock( { 40, 0, 0 }, { 2, 1, 2 }, "unit" );
    AddBlock( { 50, -1.7f, 0 }, { 2, 1, 2 } );
    AddBlock( { 60, 0.3f, 0 }, { 2, 1, 2 } );
    for ( const auto& [x, isPlaced] : { std::pair{ 0, false }, { 10, false }, { 20, true }, { 30, true },
              { 40, false }, { 50, false }, { 60, true } } )
        EXPECT_EQ( world.Shoot( sign, float( x ) ).IsValid(), isPlaced ) << x;
}

TEST_F( DecalPlacing, AsksOnlyOnce )
{
    const Entity miss = world.Ask( { .blueprint = sign }, {} );
    world.Run( 0.25f );
    EXPECT_TRUE( world.GetComponent<DecalComponent>( miss )->created );
    world.SpawnGround();
    EXPECT_FALSE( world.Shoot( { .blueprint = sign, .created = true }, {} ).IsValid() );
}

TEST_F( DecalPlacing, MovesAnEntityThatNamesNoBlueprint )
{
    world.SpawnGround();
    const Entity ent = world.Ask( { .scale = { 3, 1, 5 } },
        { .orientation = cUpright, .position = { 1, 0.5f, 0 }, .scale = { 2, 1, 1 } } );
    world.AttachToParent( ent, SpawnEntity( world, { .position = { 4, 1, 0 } } ) );
    world.Run( 0.25f );
    const Math::Transform place = world.GetPlace( ent );
    EXPECT_THAT( place.position, IsAt( 5, 0, 0, 1e-3 ) );
    EXPECT_THAT( place.scale, IsAt( 6, 0.1, 5, 1e-3 ) );
    EXPECT_THAT( RotateVector( place.orientation, { 1, 0, 0 } ), IsAt( 0, 1, 0, 1e-3 ) );
}

TEST_F( DecalPlacing, AttachedOnesGoWithTheirParentOrFadeWithItsLink )
{
    world.SpawnGround();
    const DecalComponent request{ .blueprint = hole, .attach = true };
    const Entity first = world.Shoot( request, { .orientation = cUpright, .position = { 3, 1, 0 } } );
    const Entity second = world.Shoot( request, {} );
    const Entity parent = world.GetParentEntity( first );
    EXPECT_THAT( world.GetPlace( first ).position, IsAt( 3, 0, 0, 1e-3 ) );
    EXPECT_THAT( world.GetComponent<DecalLinkComponent>( parent )->children, ElementsAre( first ) );

    world.Run( 1 );
    world.RemoveComponents<DecalLinkComponent>( parent );
    world.RemoveEntity( world.GetParentEntity( second ) );
    world.Run( 0.5f );
    EXPECT_THAT( world.GetDecals(), ElementsAre( first ) );
    EXPECT_EQ( world.GetAlpha( first ), 0.5f );
    world.Run( 0.5f );
    EXPECT_THAT( world.GetDecals(), IsEmpty() );
    EXPECT_TRUE( world.IsAlive( parent ) );
}

TEST_F( DecalPlacing, ACopyOfWhatTheyHangUnderLeavesThemAlone )
{
    world.SpawnGround();
    const Entity decal = world.Shoot( { .blueprint = hole, .attach = true }, {} );
    EntityTemplate packed;
    PackEntity( world, world.GetParentEntity( decal ), packed );
    world.RemoveEntity( SpawnFromTemplate( world, packed, {} ) );
    world.Run( 2 );
    EXPECT_THAT( world.GetDecals(), ElementsAre( decal ) );
}

TEST_F( DecalPlacing, AnImpactThatGoesAfterItsRaysLeavesItsDecalUnlessThatIsAttached )
{
    world.SpawnGround();
    for ( const bool attach : { true, false } )
    {
        const Entity impact = world.Ask( { .blueprint = sign, .attach = attach }, {} );
        world.FindSystem<DecalSystem>()->GetCommandBuffer().DestroyEntity( impact );
        world.Run( 0.25f );
        EXPECT_EQ( world.GetDecals().size(), attach ? 0 : 1 );
    }
}

TEST_F( DecalPlacing, ABlueprintMayAskForADecalOfItself )
{
    world.SpawnGround();
    WriteBlueprint( "ivy", "MeshComponent\n{\n}\nDecalComponent\n{\nblueprint ivy\n}" );
    SpawnFromBlueprint( world, "ivy", {} );
    world.Run( 3 * DecalWorld::cStep );
    EXPECT_EQ( world.GetDecals().size(), 1 + 1 ) << "or there would be more for ever";
}

TEST_F( DecalPlacing, ManyBatchesInOneFrameEachKeepToTheirDecals )
{
    world.SpawnGround();
    for ( const int count : { 801, 101 } )
    {
        for ( int i = 0; i < count; ++i )
            world.Ask( { .blueprint = sign }, { .position = { float( i % 30 ), 0.5f, float( i / 30 ) } } );
        world.Run( 0.25f );
        std::set<long> places;
        for ( const Entity decal : world.GetDecals() )
        {
            const Vector3 position = world.GetPlace( decal ).position;
            places.insert( std::lround( position.x + 30 * position.z ) );
            world.RemoveEntity( decal );
        }
        ASSERT_EQ( places.size(), count );
        EXPECT_EQ( *places.rbegin(), count - 1 );
    }
}

TEST_F( DecalPlacing, DrawsItsRaysAndAxesOnRequest )
{
    world.SpawnGround();
    Configure( "decal_debug", "1" );
    world.Shoot( { .blueprint = sign, .scale = { 1, 3, 1 } }, {} );
    const auto lines = GetDebugRenderableInjector()->GetPrimitives();
    ASSERT_EQ( lines.size(), 9 + 2 );
    const auto& middle = dynamic_cast<const LinePrimitive&>( *lines.front() );
    EXPECT_THAT( middle.p1, IsAt( 0, 1, 0, 1e-5 ) );
    EXPECT_THAT( middle.p2, IsAt( 0, -5, 0, 1e-5 ) );
}

TEST_F( DecalPlacing, AMissingBlueprintIsReportedOnceAndReplacesNothing )
{
    world.SpawnGround();
    const Entity older = world.Shoot( hole );
    WriteBlueprint( "late_impact", "DecalComponent\n{\nblueprint late_hole\n}" );
    for ( int shot = 0; shot < 12; ++shot )
    {
        SpawnFromBlueprint( world, "late_impact", {} );
        world.Update( DecalWorld::cStep );
    }
    EXPECT_THAT( world.GetDecals(), ElementsAre( older ) );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "no blueprint `late_hole`" ) ) );
    EXPECT_THAT( reports.TakeLines(), testing::Each( testing::Not( HasSubstr( "no blueprint" ) ) ) );

    WriteBlueprint( "late_hole", "MeshComponent\n{\n}" );
    EXPECT_TRUE( world.Shoot( "late_hole" ).IsValid() );
}

TEST_F( DecalPlacing, ABrokenBlueprintIsNotReadAgainUntilItChanges )
{
    world.SpawnGround();
    WriteBlueprint( "torn", "MeshComponent\n{" );
    world.Shoot( "torn" );
    EXPECT_THAT( reports.TakeAssertions(), testing::Contains( HasSubstr( "no usable blueprint `torn`" ) ) );
    EXPECT_FALSE( world.Shoot( "torn" ).IsValid() );
    EXPECT_THAT( reports.TakeAssertions(), IsEmpty() );

    WriteBlueprint( "torn", "MeshComponent\n{\n}" );
    const auto torn = ResourceManager::Instance()->FindResource( "torn", GetTypeHash<EntityBlueprint>() );
    for ( int wait = 0; wait < 10'000 && !torn->IsLoaded(); ++wait )
        std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
    EXPECT_TRUE( world.Shoot( "torn" ).IsValid() );
}

TEST_F( DecalPlacing, AScaleWithoutHeightGivesOneClearReport )
{
    world.SpawnGround();
    EXPECT_FALSE( world.Shoot( { .blueprint = hole, .scale = { 1, 0, 1 } }, {} ).IsValid() );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "the y of its scale" ) ) );
}

TEST_F( DecalPlacing, StartsFromWhereTheEntityIsAlsoIfItHasJustMoved )
{
    World unsynchronized;
    unsynchronized.AddSystem<PhysicsSystem>();
    unsynchronized.AddSystem<DecalSystem>();
    const PhysicsDesc ground{
        { { .create_flags = PhysicsObjectDesc::STATIC, .Shapes = { MakeBox( { 40, 0.2f, 40 } ) } } } };
    unsynchronized.AddComponent( SpawnEntity( unsynchronized, {} ), PhysicsComponent( ground ) );

    const Entity ent = SpawnEntity( unsynchronized, { .position = { 1, 0.5f, 0 } } );
    unsynchronized.AttachToParent( ent, SpawnEntity( unsynchronized, { .position = { 4, 0, 0 } } ) );
    unsynchronized.AddComponent( ent, DecalComponent() );
    unsynchronized.Update( DecalWorld::cStep );
    EXPECT_THAT( unsynchronized.GetWorldTransform( ent ).position, IsAt( 5, 0.1, 0, 1e-3 ) );
}

TEST_F( DecalPlacing, WithoutPhysicsTheLogSaysOnceThatDecalsAreDropped )
{
    World bare;
    bare.AddSystem<DecalSystem>();
    reports.TakeLines();
    for ( int shot = 0; shot < 2; ++shot )
    {
        bare.AddComponent( SpawnEntity( bare, {} ), DecalComponent{ .blueprint = hole } );
        bare.Update( 0.1f );
    }
    EXPECT_EQ( bare.GetEntityCount(), 2 );
    EXPECT_THAT( reports.TakeLines(), ElementsAre( HasSubstr( "no PhysicsSystem" ) ) );
}
