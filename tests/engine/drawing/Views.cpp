#include <engine/drawing/DrawingTest.h>

#include <thread>

#include <support/Eventually.h>
#include <vorl/drawing/FrameRecorder.h>
#include <vorl/drawing/GraphicsSettings.h>
#include <vorl/drawing/ParticleTechniqueGenerator.h>
#include <vorl/material/Material.h>
#include <vorl/material/Texture.h>
#include <vorl/platform/Thread.h>
#include <vorl/scene/LightComponent.h>

struct Views
    : DrawingTest
    , testing::WithParamInterface<const char*>
{
};

INSTANTIATE_TEST_SUITE_P( RenderSystems, Views, testing::Values( "dx11", "dx12" ) );

TEST_P( Views, AReedAStripAndAFanAreSeenThroughTwoCamerasAndTheirShadows )
{
    WriteReed();
    Start( GetParam() );
    AddCamera( "other", { -1, 0, 0 } );
    Ogre::MultiDrawTarget* const maps = backend->createMultiRenderTarget( "maps" );
    maps->bindSurface( 0, *AddTarget( "map0" ) );
    maps->bindSurface( 1, *AddTarget( "map1" ) );
    renderer->SetView( "shadow_main", { .target = maps } );
    for ( int light = 0; light < 3; ++light ) // the third finds no surface
        Spawn( LightComponent{ { .isShadowCaster = true } } );
    AddReed( 0 );
    const Entity strip = Spawn( MakeStrip( SYNC_EVERY_FRAME ), { 12, 0, 0 } );
    Spawn( MakeFan( SYNC_ON_CHANGE ), { 14, 0, 0 } );

    for ( float frame = 0; frame < 5; ++frame )
    {
        GetStrip( strip ).EditVertices<Vector3>()[0].x = frame;
        const Works work = DrawFrame();
        std::map<std::string, Floats> places;
        Texts order;
        for ( const Gpu::Work& draw : work )
        {
            ASSERT_EQ( draw.targets.size(), 1u );
            const std::string& target = order.emplace_back( draw.targets[0].resource );
            const float x = places[target].emplace_back( GetWorldX( draw ) );
            if ( x == 10 && !target.starts_with( "map" ) )
            {
                EXPECT_EQ( draw.Get( "second" ).resource == "map0", target == "main" );
            }
            if ( x != 10 )
            {
                EXPECT_EQ( GetXs( draw ), x == 12 ? Floats( { frame, 1, 2, 3 } ) : Floats( 3, 1 ) );
            }
        }
        EXPECT_THAT(
            order, ElementsAre( "map0", "map1", "main", "main", "main", "other", "other", "other" ) );
        EXPECT_THAT( places["map1"], ElementsAre( 10 ) );
        EXPECT_THAT( places["other"], UnorderedElementsAre( 10, 12, 14 ) );
    }
}

TEST_P( Views, WhatHasParametersOfItsOwnSharesNoDraw )
{
    Start( GetParam() );
    Spawn( MakeCube( "stone" ), { 10, 0, 0 } );
    MeshComponent glowing = MakeCube( "stone" );
    glowing.SetCustomParameter( "glow", std::array{ 9.0f } );
    Spawn( glowing, { 11, 0, 0 } );
    Spawn( MakeCube( "stone" ), { 12, 0, 0 } );
    for ( int frame = 0; frame < 3; ++frame )
    {
        const Works work = DrawFrame();
        ASSERT_EQ( work.size(), 2u );
        EXPECT_EQ( work[0].draw.instances, 2u );
        const Floats shared = work[0].Get( "instances" ).As<float>(),
                     own = work[1].Get( "instances" ).As<float>();
        EXPECT_THAT( Floats( { shared[7], shared[23] } ), UnorderedElementsAre( 10, 12 ) );
        EXPECT_THAT( Floats( own.begin(), own.begin() + 8 ), ElementsAre( 9, 2, 3, 4, 1, 0, 0, 11 ) );
        EXPECT_EQ( work[1].Get( "Constants" ).As<float>().at( 49 ), 4 ); // the registers of an instance
    }
}

TEST_P( Views, AMaterialThatDoesNotGoWithItsMeshIsNamedOnceAndTheRestIsDrawn )
{
    Write( "bent.hlsl", "float4 main( float4 bend : TANGENT ) : SV_Position { return bend; }" );
    Write( "bent.material", "vertex_program Bend hlsl\n{\nsource bent.hlsl\ntarget vs_5_0\n}\n"
                            "material bent\n{\ntechnique\n{\npass\n{\nvertex_program_ref Bend\n{\n}\n"
                            "fragment_program_ref Paint\n{\n}\n}\n}\n}\n" );
    Start( GetParam() );
    for ( const float x : { 10.0f, 11.0f } )
        Spawn( MakeCube( "bent" ), { x, 0, 0 } );
    Spawn( MakeCube( "plain" ), { 12, 0, 0 } );
    for ( int frame = 0; frame < 3; ++frame )
        EXPECT_THAT( GetWorldXs( DrawFrame() ), ElementsAre( 12 ) );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( HasSubstr( "TANGENT" ), HasSubstr( "A pass of the material bent is left out" ) ) );
}

TEST_P( Views, AWindowIsShownFrameAfterFrame )
{
    Start( GetParam() );
    Ogre::DrawWindow* const window = OpenWindow( 8, 8 );
    renderer->SetView( "main", { .target = window } );
    Spawn( MakeCube( "plain" ) );
    for ( int frame = 0; frame < 4; ++frame )
        Step();
    const Works work = recorder->Take();
    ASSERT_EQ( work.size(), 4u );
    EXPECT_EQ( work[3].viewport.width, 8 );
}

TEST_F( DrawingTest, SeventyThousandStonesTakeTwoDraws )
{
    Start();
    const MeshComponent stone = MakeCube( "stone" );
    for ( int i = 0; i < 70'000; ++i )
        Spawn( stone, { 10 + i * 0.001f, 0, 0 } );
    const Works work = DrawFrame();
    ASSERT_EQ( work.size(), 2u );
    EXPECT_EQ( work[0].draw.instances + work[1].draw.instances, 70'000u );
}

TEST_P( Views, ALargeViewIsDrawnInOneOrderByAnyNumberOfThreads )
{
    Start( GetParam() );
    Gpu::GetMachine().draws = false;
    const char* const materials[] = { "plain", "glass", "shaded", "stone", "layered", "sky" };
    for ( int i = 0; i < 2000; ++i )
        Spawn( MakeCube( materials[i % 7 % 6] ), { 10 + i * 37 % 1000 * 0.05f, 0, 0 } );

    struct Listener final : RenderFrameListener
    {
        void FrameEnd( RenderFrame& frame ) override { record( frame ); }

        std::function<void( RenderFrame& )> record;
    };

    DrawingSetup setup;
    backend->setDepthBufferFor( *( setup.views["main"].target = AddTarget( "picture" ) ) );
    FrameRecorder frameRecorder( *backend );
    std::vector<std::vector<std::tuple<const Gpu::Pipeline*, unsigned, float>>> orders;
    Listener listener;
    listener.record = [&]( RenderFrame& frame )
    {
        FramePlan plan;
        plan.Make( frame, setup );
        for ( const unsigned threads : { 1, 3, 8 } )
        {
            backend->beginFrame();
            ForEachFrameAllocator( []( auto& allocator ) { allocator.MapAll(); } );
            frameRecorder.Record( plan, int( threads ) );
            ForEachFrameAllocator( []( auto& allocator ) { allocator.UnmapAll(); } );
            std::vector<Ogre::RenderContext*> contexts;
            frameRecorder.AddContextsTo( contexts );
            EXPECT_EQ( contexts.size(), std::min( threads, GetHardwareThreadCount() ) );
            ExecuteContexts( *backend, contexts );
            auto& order = orders.emplace_back();
            for ( const Gpu::Work& draw : recorder->Take() )
                order.emplace_back( draw.pipeline.get(), draw.draw.instances, GetWorldX( draw ) );
        }
    };
    world->Update( cStep );
    GraphicsFrameDriver( scene, listener ).DrawFrame( cStep );
    ASSERT_EQ( orders.size(), 3u );
    EXPECT_GT( orders[0].size(), 1500u );
    EXPECT_EQ( orders[0], orders[1] );
    EXPECT_EQ( orders[0], orders[2] );
}

TEST_F( DrawingTest, GroupsRiseAndWhatIsTransparentComesLastFromBackToFront )
{
    Start();
    const std::pair<const char*, float> things[] = {
        { "sky", 5 }, { "glass", 20 }, { "layered", 7 }, { "glass", 30 }, { "glass", 9 } };
    for ( const auto& [material, x] : things )
        Spawn( MakeCube( material ), { x, 0, 0 } );
    const Works work = DrawFrame();
    EXPECT_THAT( GetWorldXs( work ), ElementsAre( 7, 7, 30, 20, 9, 5 ) );
    EXPECT_NE( work.at( 0 ).pipeline, work.at( 1 ).pipeline );

    renderer->SetView( "main", { .target = AddTarget( "late" ), .groups = { 60, 90 } } );
    EXPECT_THAT( GetWorldXs( DrawFrame() ), ElementsAre( 5 ) );
    renderer->RemoveView( "main" );
    EXPECT_THAT( DrawFrame(), IsEmpty() );
}

TEST_F( DrawingTest, AUnitWithoutTextureTakesTheViewsThenTheCommonOneThenTheErrorTexture )
{
    Start();
    Spawn( MakeCube( "sky" ) );
    const auto getTextures = [&]
    {
        const Gpu::Work draw = DrawFrame().at( 0 );
        return Texts{ draw.Get( "map" ).resource, draw.Get( "second" ).resource };
    };
    EXPECT_THAT( getTextures(), testing::Each( HasSubstr( "error.dds" ) ) );
    getTextures();
    EXPECT_THAT( reports.TakeLines(), testing::Contains( HasSubstr( "sky reads texture unit" ) ).Times( 1 ) );
    renderer->SetCommonTexture( 0, MakeTexture( "common" ) );
    scene->SetGlobalTexture( "sky", ResourceManager::Instance()->Load<Texture>( Texture::cErrorName ) );
    renderer->SetCommonTexture( 1, MakeTexture( "passed over" ) );
    EXPECT_THAT( getTextures(), ElementsAre( "common", HasSubstr( "error.dds" ) ) );
    renderer->SetView( "main", { .target = AddTarget( "picture" ), .textures = { MakeTexture( "own" ) } } );
    EXPECT_EQ( getTextures()[0], "own" );
}

TEST_F( DrawingTest, AConstantOfABlueprintThatNoProgramHasIsToldOnce )
{
    Start();
    MeshDesc description{ .material = "stone", .mesh = cErrorMeshName };
    for ( const char* name :
        { "tint", "glow", "before", "glwo" } ) // its own, of each instance, unused, and a slip
        description.customParameters.Set( { name }, std::array{ 1.0f } );
    for ( int i = 0; i < 3; ++i )
        MeshComponent().Unpack( description );
    Texts told = reports.TakeLines();
    std::erase_if(
        told, []( const std::string& line ) { return line.find( "means nothing" ) == line.npos; } );
    EXPECT_EQ( told, Texts{ std::string( "`glwo` means nothing to the programs of " ) + cErrorMeshName } );
}

TEST_F( DrawingTest, AViewThatNoCameraHasIsToldOnce )
{
    Start();
    for ( const char* name : { "mian", "shadow_main" } )
        renderer->SetView( name, { .target = AddTarget( name ) } );
    DrawFrame();
    DrawFrame();
    EXPECT_THAT( reports.TakeLines(), testing::Contains( HasSubstr( "waits for a camera" ) ).Times( 1 ) );
}

TEST_F( DrawingTest, WithoutAShadowMapNothingLiesInTheShadow )
{
    Start();
    Spawn( MakeCube( "shaded" ) );
    EXPECT_THAT( DrawFrame().at( 0 ).Get( "second" ).resource, HasSubstr( "white.dds" ) );
}

TEST_F( DrawingTest, ATextureThatIsReadWithoutAUnitIsNotThatOfTheDrawBefore )
{
    Write( "bare.material", "material bare\n{\nrender_group 95\ntechnique\n{\npass\n{\nvertex_program_ref "
                            "Place\n{\n}\nfragment_program_ref Paint\n{\n}\n}\n}\n}\n" );
    Start();
    scene->SetGlobalTexture( "sky", ResourceManager::Instance()->Load<Texture>( Texture::cErrorCubeName ) );
    Spawn( MakeCube( "sky" ) );
    Spawn( MakeCube( "bare" ) );
    const Works draws = DrawFrame();
    EXPECT_THAT( draws.at( 0 ).Get( "second" ).resource, HasSubstr( "error_cube.dds" ) );
    EXPECT_THAT( draws.at( 1 ).Get( "second" ).resource, HasSubstr( "error.dds" ) );
}

TEST_F( DrawingTest, AnEditThatTheCardCannotDrawLeavesTheLookThatWasThere )
{
    const auto write = [&]( const std::string& program )
    {
        Write( "edited.material",
            "fragment_program Trace hlsl\n{\nsource test.hlsl\ntarget ps_5_0\nentry_point Paint\n"
            "required_capabilities RSC_RAYTRACING\n}\nmaterial edited\n{\ntechnique\n{\npass\n{\n"
            "vertex_program_ref Place\n{\n}\nfragment_program_ref " +
                program + "\n{\n}\n}\n}\n}\n" );
    };
    write( "Paint" );
    Start( "dx11" );
    Spawn( MakeCube( "edited" ) );
    EXPECT_EQ( DrawFrame().size(), 1u );
    write( "Trace" );
    Texts told;
    EXPECT_TRUE( Eventually( [&] { return !( told = reports.TakeAssertions() ).empty(); } ) );
    EXPECT_THAT( told,
        ElementsAre(
            HasSubstr( "no technique of \"edited\" can be drawn, as these programs cannot run: Trace" ) ) );
    EXPECT_EQ( DrawFrame().size(), 1u );
}

TEST_F( DrawingTest, EachThingHasItsOwnLastFrameAlsoWithSeparateConstants )
{
    g_disableConstantOffset.SetValue( 1 );
    Start();
    g_disableConstantOffset.ResetToDefault();
    const Entity things[] = { Spawn( MakeCube( "blurred" ), { 10, 0, 0 } ),
        Spawn( MakeStrip( SYNC_ON_CHANGE, "blurred" ), { 20, 0, 0 } ) };
    for ( int frame = 0; frame < 4; ++frame )
    {
        const Works work = DrawFrame();
        ASSERT_EQ( work.size(), 2u );
        for ( const Gpu::Work& draw : work )
            EXPECT_EQ( GetWorldX( draw, 1 ), GetWorldX( draw ) - ( frame > 0 ) );
        for ( const Entity ent : things )
            ++GetPosition( ent ).x;
    }
}

namespace
{

struct RingData final : SelfAware<RingData, CustomRenderableData>
{
    static void Describe( TypeBuilder<RingData>& type ) { type.Base<CustomRenderableData>(); }
};

/// Can read no data but its own.
struct RingGenerator final : SelfAware<RingGenerator, CustomRenderableGeometryGenerator>
{
    static inline std::atomic<int> s_runs;

    void Generate( CustomRenderable&, const CustomRenderableData* older, const CustomRenderableData* newer,
        float ) override
    {
        ++s_runs;
        EXPECT_TRUE( dynamic_cast<const RingData*>( older ) );
        EXPECT_TRUE( dynamic_cast<const RingData*>( newer ) );
    }

    static void Describe( TypeBuilder<RingGenerator>& type )
    {
        type.Base<CustomRenderableGeometryGenerator>();
    }
};

const bool s_filed = FileTypes<RingData, RingGenerator>();

} // namespace

TEST_F( DrawingTest, BetweenTwoStatesMatricesAndGeneratedGeometryAreBlended )
{
    Start();
    auto other = MakeShared<GraphicsScene>(); // a driver's pace is fixed, and its scene stops with it
    driver.reset();
    renderer.emplace( *backend, scene = other );
    renderer->SetView( "main", { .target = AddTarget( "blended" ) } );
    driver.emplace( scene, *renderer, GraphicsFrameDriver::Pace::OneStepBehind );
    world.emplace().AddSystem<GraphicsSynchronizeSystem>( scene );
    Spawn( CameraComponent( { .name = "main" } ), {} );
    const Entity cube = Spawn( MakeCube( "plain" ) ), fan = Spawn( MakeFan( SYNC_EVERY_FRAME ) );
    Step( 1 );
    recorder->Take();
    GetPosition( cube ).x = 20;
    EditFan( fan ).size = 3;
    world->Update( 1 );
    driver->DrawFrame( 0.5f );
    const Works work = recorder->Take();
    ASSERT_THAT( GetWorldXs( work ), UnorderedElementsAre( 15, 0 ) );
    EXPECT_THAT( GetXs( work[GetWorldX( work[0] ) != 0] ), ElementsAre( 2, 2, 2 ) );

    auto& component = *world->GetComponent<CustomRenderableComponent>( fan );
    component.SetBuilder( MakeUnique<RingGenerator>() );
    component.SetData( MakeUnique<RingData>() );
    std::jthread next( [&] { world->Update( 1 ); } ); // which waits for the frame
    EXPECT_TRUE( Eventually( [&] { return driver->DrawFrame( 0.01f ) && RingGenerator::s_runs > 0; } ) );
}

TEST_F( DrawingTest, OnlyMaterialsOfParticlesHaveATechniqueForThem )
{
    Start();
    const SharedPtr<Material> material = ResourceManager::Instance()->Load<Material>( "layered" );
    EXPECT_THAT( ParticleTechniqueGenerator::GetTechnique( material.get(), 0 ), IsEmpty() );
    material->GetRecord().isParticleGenerator = true;
    EXPECT_EQ( ParticleTechniqueGenerator::GetTechnique( material.get(), 0 ).size(), 2u );
    EXPECT_THAT( ParticleTechniqueGenerator::GetTechnique( material.get(), 7 ), IsEmpty() );
    EXPECT_THAT(
        reports.TakeAssertions(), ElementsAre( HasSubstr( "isParticle" ), HasSubstr( "ms_techniqueIdx" ) ) );
}
