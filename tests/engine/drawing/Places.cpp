#include <engine/drawing/DrawingTest.h>

#include <support/Eventually.h>

// What follows from where a thing is, how it is placed, and what becomes of its files.

static std::string MakeMaterial( const std::string& name, const std::string& ofPass )
{
    return "material " + name + "\n{\ntechnique\n{\npass\n{\n" + ofPass +
           "\nfragment_program_ref Paint\n{\n}\ntexture_unit\n{\n}\ntexture_unit\n{\n}\n}\n}\n}\n";
}

static const std::string cPlaced = "\nvertex_program_ref Place\n{\n}";

TEST_F( DrawingTest, AMirroredThingShowsTheOtherSideOfItsTriangles )
{
    Start();
    const Entity cubes[] = { Spawn( MakeCube( "stone" ), { 10, 0, 0 } ),
        Spawn( MakeCube( "stone" ), { 20, 0, 0 } ), Spawn( MakeStrip( SYNC_ON_CHANGE ), { 30, 0, 0 } ),
        Spawn( MakeStrip( SYNC_ON_CHANGE ), { 40, 0, 0 } ) };
    EXPECT_EQ( DrawFrame().size(), 3u );
    for ( const int mirrored : { 1, 3 } )
        world->GetComponent<TransformComponent>( cubes[mirrored] )->world.scale = { -1, 1, 1 };
    const Works work = DrawFrame();
    ASSERT_EQ( work.size(), 4u );
    std::multiset<int> modes;
    for ( const Gpu::Work& draw : work )
        modes.insert( draw.pipeline->fixed.cullMode );
    EXPECT_EQ( modes.count( *modes.begin() ), 2u );
    EXPECT_EQ( modes.count( *modes.rbegin() ), 2u );
}

TEST_F( DrawingTest, ADepthBiasAboveZeroBringsNearer )
{
    Write( "decal.material", MakeMaterial( "decal", "depth_bias 4 2" + cPlaced ) );
    Start();
    Spawn( MakeCube( "decal" ) );
    const Gpu::FixedState& state = DrawFrame().at( 0 ).pipeline->fixed;
    EXPECT_EQ( state.depthBias, -4 );
    EXPECT_EQ( state.slopeScaledDepthBias, -2 );
}

TEST_F( DrawingTest, PanesThatWereModelledAtTheirPlaceAreDrawnFromBackToFront )
{
    Start();
    for ( const float x : { 10, 30, 20 } )
    {
        DynamicGeometryComponent pane = MakeStrip( SYNC_ON_CHANGE, "glass" );
        for ( Vector3& vertex : pane.EditVertices<Vector3>() )
            vertex.x = x;
        pane.EditRegions()[0].aabb = { { x, 0, 0 }, { 1, 1, 1 } };
        Spawn( std::move( pane ), {} );
    }
    Floats places;
    for ( const Gpu::Work& draw : DrawFrame() )
        places.push_back( GetXs( draw ).at( 0 ) );
    EXPECT_THAT( places, ElementsAre( 30, 20, 10 ) );
}

TEST_F( DrawingTest, WhatHasJumpedOrIsSeenAfterACutHasNoLastFrame )
{
    Write( "seen.material",
        MakeMaterial( "seen",
            "vertex_program_ref Place_blurred\n{\nparam_named_auto before prev_viewproj_matrix\n"
            "param_named_auto viewProjection viewproj_matrix\n}" ) );
    Start();
    const Entity cube = Spawn( MakeCube( "blurred" ) );
    for ( const bool isTeleported : { false, false, true, false } )
    {
        GetPosition( cube ).x += 5;
        if ( isTeleported )
            world->GetComponent<MeshComponent>( cube )->RequestTeleport();
        const Gpu::Work draw = DrawFrame().at( 0 );
        const bool isNew = GetPosition( cube ).x == 15;
        EXPECT_EQ( GetWorldX( draw, 1 ), GetPosition( cube ).x - ( isTeleported || isNew ? 0 : 5 ) );
    }

    world->GetComponent<MeshComponent>( cube )->SetMaterial( "seen" );
    DrawFrame();
    for ( const bool isCut : { false, true, false } )
    {
        GetPosition( camera ).x -= 1;
        if ( isCut )
            world->GetComponent<CameraComponent>( camera )->MarkChanged();
        const Floats values = DrawFrame().at( 0 ).Get( "Constants", Gpu::Stage::Vertex ).As<float>();
        EXPECT_EQ( std::equal( &values[16], &values[32], &values[32] ), isCut );
    }
}

TEST_F( DrawingTest, WithoutASkeletonAllBonesOfAMeshAreWhereItsEntityIs )
{
    WriteReed();
    Start();
    MeshComponent reed;
    reed.Unpack( { .material = "stone", .mesh = "reed.mesh" } );
    Spawn( std::move( reed ) );
    const Floats values = DrawFrame().at( 0 ).Get( "instances" ).As<float>();
    ASSERT_GE( values.size(), 4u + 2 * 12 );
    EXPECT_EQ( values[4 + 3], 10 );
    EXPECT_EQ( values[4 + 12 + 3], 10 );
}

TEST_F( DrawingTest, AStripFollowsItsMaterialThatComesLateAndIsEdited )
{
    Start();
    Spawn( MakeStrip( SYNC_ON_CHANGE, "paint" ) );
    EXPECT_EQ( DrawFrame().size(), 1u );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "paint" ) ) );
    for ( const int bias : { 3, 5 } )
    {
        Write( "paint.material", MakeMaterial( "paint", "depth_bias " + std::to_string( bias ) + cPlaced ) );
        EXPECT_TRUE( Eventually( [&] { return DrawFrame().at( 0 ).pipeline->fixed.depthBias == -bias; } ) );
    }
}
