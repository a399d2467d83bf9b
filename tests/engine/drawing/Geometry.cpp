#include <engine/drawing/DrawingTest.h>

#include <thread>

#include <support/TextForm.h>

struct Strips
    : DrawingTest
    , testing::WithParamInterface<std::tuple<const char*, SyncType>>
{
    Strips() { Start( std::get<0>( GetParam() ) ); }

    const SyncType syncType = std::get<1>( GetParam() );
};

INSTANTIATE_TEST_SUITE_P( All, Strips,
    testing::Combine(
        testing::Values( "dx11", "dx12" ), testing::Values( SYNC_EVERY_FRAME, SYNC_ON_CHANGE ) ) );

TEST_P( Strips, WhatIsNotRewrittenStaysHoweverManyChangesAFrameTakesOver )
{
    const Entity strip = Spawn( MakeStrip( syncType ) );
    Floats expected{ 0, 1, 2, 3 };
    std::size_t change = 0;
    const auto rewrite = [&]
    { ++change, GetStrip( strip ).EditVertices<Vector3>()[change % 4].x = expected[change % 4] = change; };
    for ( const int changes : { 1, 1, 0, 2, 1, 2, 2, 0, 1 } )
    {
        if ( changes != 0 )
            rewrite();
        world->Update( cStep );
        // With two on their way the world waits for the frame.
        std::jthread second;
        if ( changes == 2 )
        {
            rewrite();
            second = std::jthread( [&] { world->Update( cStep ); } );
            std::this_thread::sleep_for( std::chrono::milliseconds( 30 ) );
            driver->DrawFrame( cStep );
            second.join();
        }
        driver->DrawFrame( cStep );
        const Gpu::Work draw = recorder->Take().back();
        EXPECT_EQ( GetXs( draw ), expected );
        EXPECT_THAT( draw.indices, ElementsAre( 3, 2, 1, 0 ) );
    }
    EXPECT_EQ( GetStrip( strip ).HasVertexBuffer(), syncType == SYNC_ON_CHANGE );
}

TEST_P( Strips, WhatIsCopiedSavedOrLoadedIntoAnotherIsShown )
{
    const Entity strip = Spawn( MakeStrip( syncType ) ), empty = Spawn( DynamicGeometryComponent() );
    for ( float frame = 1; frame <= 3; ++frame )
    {
        GetStrip( strip ).EditVertices<Vector3>()[0].x = frame;
        EXPECT_EQ( DrawFrame().size(), 1u );
    }
    GetStrip( empty ) = GetStrip( strip );
    Spawn( Reloaded( GetStrip( strip ) ) );
    EXPECT_TRUE( TextSerializer( ToTree( GetStrip( strip ) ) ).Serialize( "value", GetStrip( strip ) ) );
    const Works work = DrawFrame();
    ASSERT_EQ( work.size(), 3u );
    for ( const Gpu::Work& draw : work )
        EXPECT_THAT( GetXs( draw ), ElementsAre( 3, 1, 2, 3 ) );
    world->RemoveEntity( strip );
    for ( int frame = 0; frame < 4; ++frame )
        EXPECT_EQ( DrawFrame().size(), 2u );
}

TEST_P( Strips, WhatWasWrittenCanBeSavedWhenTheRendererHasGone )
{
    const Entity strip = Spawn( MakeStrip( syncType ) );
    for ( float frame = 1; frame <= 3; ++frame )
    {
        GetStrip( strip ).EditVertices<Vector3>()[0].x = frame;
        Step();
    }
    driver.reset();
    renderer.reset();
    DynamicGeometryComponent saved = Reloaded( GetStrip( strip ) );
    for ( DynamicGeometryComponent* const one : { &saved, &GetStrip( strip ) } )
    {
        const auto vertices = one->EditVertices<Vector3>();
        ASSERT_EQ( vertices.size(), 4u );
        EXPECT_EQ( vertices[0].x, 3 );
        EXPECT_EQ( vertices[3].x, 3 );
        EXPECT_THAT( one->EditIndices<std::uint16_t>(), ElementsAre( 3, 2, 1, 0 ) );
    }
}

TEST_P( Strips, WhatWasHandedOverBeforeAnybodyDrewIsShown )
{
    struct Relay : RenderFrameListener
    {
        void FrameStart() override
        {
            if ( renderer )
                renderer->FrameStart();
        }

        void FrameEnd( RenderFrame& frame ) override
        {
            if ( renderer )
                renderer->FrameEnd( frame );
        }

        SceneRenderer* renderer = nullptr;
    } relay;

    // Another scene, which begins without a render system.
    recorder.reset();
    driver.reset();
    renderer.reset();
    targets.clear();
    world.emplace();
    world->AddSystem<GraphicsSynchronizeSystem>( scene = MakeShared<GraphicsScene>() );
    Stop();
    driver.emplace( scene, relay );
    Spawn( CameraComponent( { .name = "main" } ), {} );
    const Entity strip = Spawn( MakeStrip( syncType, "sky" ) );
    Spawn( MakeFan( syncType ) );
    Step();
    GetStrip( strip ).SetRegionMaterial( 0, "plain" );
    Step();

    RenderRig::Start( std::get<0>( GetParam() ) );
    relay.renderer = &renderer.emplace( *backend, scene );
    renderer->SetView( "main", { .target = AddTarget( "main" ) } );
    recorder.emplace();
    const auto draw = [&]
    {
        std::vector<Floats> drawn;
        for ( const Gpu::Work& work : DrawFrame() )
            drawn.push_back( GetXs( work ) );
        return drawn;
    };
    EXPECT_THAT( draw(), UnorderedElementsAre( Floats{ 0, 1, 2, 3 }, Floats( 3, 1 ) ) );
    GetStrip( strip ).EditVertices<Vector3>()[0].x = 5;
    EXPECT_THAT( draw(), UnorderedElementsAre( Floats{ 5, 1, 2, 3 }, Floats( 3, 1 ) ) );
    driver.reset();
}

TEST_F( DrawingTest, ARegionBeyondItsBuffersAndAMissingMaterialAreReportedOnce )
{
    Start();
    const Entity strip = Spawn( MakeStrip( SYNC_EVERY_FRAME, "nowhere" ) );
    GetStrip( strip ).EditRegions().push_back(
        { .vertexStart = 1, .vertexCount = ~0ull, .materialId = "sky" } );
    for ( int frame = 0; frame < 3; ++frame )
    {
        GetStrip( strip ).EditVertices<Vector3>();
        const Works work = DrawFrame();
        ASSERT_EQ( work.size(), 2u );
        EXPECT_THAT( GetXs( work[1] ), ElementsAre( 1, 2, 3 ) );
    }
    EXPECT_THAT(
        reports.TakeAssertions(), ElementsAre( HasSubstr( "beyond its buffers" ), HasSubstr( "nowhere" ) ) );

    GetStrip( strip ).SetRegionMaterial( 0, "plain" );
    EXPECT_NO_THROW( DrawFrame().at( 0 ).Get( "map" ) );
    GetStrip( strip ).SetDisabled( true );
    GetStrip( strip ).EditRegions().clear();
    EXPECT_EQ( DrawFrame().size(), 2u );
    GetStrip( strip ).SetDisabled( false );
    EXPECT_THAT( DrawFrame(), IsEmpty() );
}

TEST_F( DrawingTest, AThrowingGeneratorCostsOnlyItsOwnGeometry )
{
    Start();
    for ( const SyncType syncType : { SYNC_EVERY_FRAME, SYNC_ON_CHANGE } )
    {
        const Entity fans[] = { Spawn( MakeFan( syncType ) ), Spawn( MakeFan( syncType ) ) };
        EditFan( fans[0] ).size = -1;
        EXPECT_EQ( DrawFrame().size(), 1u );
        EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "the fan is broken" ) ) );
        EditFan( fans[0] ) = {};
        EditFan( fans[0] ).blades = 2;
        Floats firsts;
        for ( const Gpu::Work& draw : DrawFrame() )
            firsts.push_back( GetXs( draw ).at( 0 ) );
        EXPECT_THAT( firsts, UnorderedElementsAre( 1, 1, 2 ) );
        for ( const Entity fan : fans )
            world->RemoveEntity( fan );
    }
}

TEST_F( DrawingTest, GeometryOnChangeIsMadeOnceForEachChangeAndSurvivesSaving )
{
    Start();
    const Entity fan = Spawn( CustomRenderableComponent() );
    EXPECT_THAT( DrawFrame(), IsEmpty() );
    CustomRenderableComponent made = MakeFan( SYNC_ON_CHANGE );
    made.EditData<FanData>()->size = 4;
    *world->GetComponent<CustomRenderableComponent>( fan ) = Reloaded( made );
    FanGenerator::s_runs = 0;
    for ( const float size : { 4, 5 } )
    {
        for ( int frame = 0; frame < 4; ++frame )
        {
            ++GetPosition( fan ).x;
            const Gpu::Work draw = DrawFrame().at( 0 );
            EXPECT_EQ( GetXs( draw ), Floats( 3, size ) );
            EXPECT_EQ( GetWorldX( draw ), GetPosition( fan ).x );
        }
        EditFan( fan ).size = 5;
    }
    EXPECT_EQ( FanGenerator::s_runs, 2 );
}

TEST( SystemMemoryBuffers, TheyAreCopiedEmptyOrNotAndRefuseWhatLiesBeyond )
{
    ReportRecorder reports;
    const SystemMemoryVertexBuffer empty;
    EXPECT_EQ( SystemMemoryVertexBuffer( empty ).getSizeInBytes(), 0u );

    const std::uint16_t values[] = { 1, 2, 3 };
    SystemMemoryIndexBuffer indices( Ogre::HardwareIndexBuffer::IT_16BIT, 3, Ogre::HBU_CPU_TO_GPU, values );
    indices.writeData( 4, 2, values, true );
    indices.writeData( 4, 3, values );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( "(offset + length) <= mSizeInBytes" ) );
    EXPECT_THAT( SystemMemoryIndexBuffer( indices ).GetBytes(), ElementsAre( 1, 0, 2, 0, 1, 0 ) );
    EXPECT_EQ( SystemMemoryBufferManager::Instance()
                   .createVertexBuffer( 12, 10, Ogre::HBU_CPU_TO_GPU )
                   ->getSizeInBytes(),
        120u );
}
