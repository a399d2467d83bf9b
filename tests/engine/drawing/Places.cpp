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

TEST_F( DrawingTest, WhatHasJumpedDoesNotSeemToComeFromTheFirstEntityOfTheWorld )
{
    Start();
    ASSERT_EQ( camera, Entity( 0 ) );
    world->AddComponent( camera, MakeCube( "blurred" ) );
    const Entity cube = Spawn( MakeCube( "blurred" ) );
    DrawFrame();
    world->GetComponent<MeshComponent>( cube )->RequestTeleport();
    for ( const Gpu::Work& draw : DrawFrame() )
        EXPECT_EQ( GetWorldX( draw, 1 ), GetWorldX( draw ) );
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

namespace
{

/// What the card makes of squares across the view, each in one colour.
struct Painted
    : DrawingTest
    , testing::WithParamInterface<const char*>
{
    Painted()
    {
        Write( "square.hlsl", "float4x4 world; float4x4 viewProjection; float4 tint;\n"
                              "float4 Place( float3 p : POSITION ) : SV_Position\n"
                              "{ return mul( viewProjection, mul( world, float4( p, 1 ) ) ); }\n"
                              "float4 Paint() : SV_Target { return tint; }\n" );
        std::string materials =
            "vertex_program PlaceSquare hlsl\n{\nsource square.hlsl\ntarget vs_5_0\nentry_point Place\n"
            "default_params\n{\nparam_named_auto world world_matrix\nparam_named_auto viewProjection "
            "viewproj_matrix\n}\n}\n"
            "fragment_program PaintSquare hlsl\n{\nsource square.hlsl\ntarget ps_5_0\nentry_point Paint\n}\n";
        for ( const auto& [name, more, tint] :
            { std::tuple( "wall", "", "0 1 0 1" ), { "decal", "depth_bias 16", "0 0 1 1" },
                { "near_pane", "scene_blend alpha_blend\ndepth_write off", "1 0 0 1" },
                { "far_pane", "scene_blend alpha_blend\ndepth_write off", "0 1 0 1" } } )
            materials += std::string( "material " ) + name + "\n{\ntechnique\n{\npass\n{\n" + more +
                         "\nvertex_program_ref PlaceSquare\n{\n}\nfragment_program_ref PaintSquare\n{\n"
                         "param_named tint float4 " +
                         tint + "\n}\n}\n}\n}\n";
        Write( "square.material", materials );
        Start( GetParam() );
        window = OpenWindow( 8, 8 );
        renderer->SetView( "main", { .target = window } );
    }

    ~Painted() override { machine.draws = m_drewBefore; }

    /// Its sides change places with `side`.
    Entity AddSquare( const char* material, float x, float side = 1 )
    {
        DynamicGeometryComponent square = MakeStrip( SYNC_ON_CHANGE, material );
        for ( int i = 0; i < 4; ++i )
            square.EditVertices<Vector3>()[i] = { x, i / 2 * 200.0f - 100, ( i % 2 * 200 - 100 ) * side };
        square.EditRegions()[0].aabb = { { x, 0, 0 }, { 1, 100, 100 } };
        return Spawn( std::move( square ), {} );
    }

    /// The colour of the last frame's first point.
    std::uint32_t GetColour()
    {
        for ( int buffer = 0; buffer < 4; ++buffer ) // whichever of them the window gives
            Step();
        std::vector<std::uint32_t> pixels( window->getWidth() * window->getHeight() );
        window->copyContentsToMemory(
            Ogre::PixelBox( window->getWidth(), window->getHeight(), 1, Ogre::PF_A8B8G8R8, pixels.data() ) );
        return pixels[0] & 0xFFFFFF;
    }

    static constexpr std::uint32_t cRed = 0xFF, cGreen = 0xFF00, cBlue = 0xFF0000;

private:
    Ogre::DrawWindow* window = nullptr;
    const bool m_drewBefore = machine.draws.exchange( true );
};

INSTANTIATE_TEST_SUITE_P( RenderSystems, Painted, testing::Values( "dx11", "dx12" ) );

} // namespace

TEST_P( Painted, AMirroredSquareIsSeenFromTheSameSide )
{
    int seen = 0;
    for ( const float side : { 1.0f, -1.0f } )
    {
        const Entity square = AddSquare( "wall", 10, side );
        const std::uint32_t colour = GetColour();
        seen += colour == cGreen;
        world->GetComponent<TransformComponent>( square )->world.scale.z = -1;
        EXPECT_EQ( GetColour(), colour );
        world->RemoveEntity( square );
        Step();
    }
    EXPECT_EQ( seen, 1 );
}

TEST_P( Painted, ADecalLiesOnItsWallAndTheNearestPaneOnTop )
{
    for ( const float side : { 1.0f, -1.0f } )
    {
        AddSquare( "decal", 10, side );
        AddSquare( "wall", 10, side );
    }
    EXPECT_EQ( GetColour(), cBlue );
    for ( const float side : { 1.0f, -1.0f } )
    {
        AddSquare( "near_pane", 5, side );
        AddSquare( "far_pane", 8, side );
    }
    EXPECT_EQ( GetColour(), cRed );
}
