#include <engine/drawing/DrawingTest.h>

#include <random>

#include <vorl/drawing/GraphicsSettings.h>

/// A record of the instance buffer.
struct Instance
{
    float rows[3][4];
    std::uint32_t id : 24, mask : 8, hitGroup : 24, flags : 8;
    std::uint64_t structure;
};

struct Rays : DrawingTest
{
    static constexpr std::uint32_t cOpaque = 4, cNotOpaque = 8;

    static std::vector<Instance> GetInstances( const Works& work )
    {
        return Gpu::Bound{ .bytes = Only( work, Gpu::Work::TopLevelBuild ).at( 0 ).buildInput }
            .As<Instance>();
    }

    static Instance FindAt( const Works& work, float x )
    {
        for ( const Instance& instance : GetInstances( work ) )
            if ( instance.rows[0][3] == x )
                return instance;
        throw std::runtime_error( "no instance is there" );
    }
};

TEST_F( Rays, EachVisibleThingIsAnInstanceOfItsStructure )
{
    Start();
    Spawn( MakeCube( "plain" ), { 10, 0, 0 } );
    MeshComponent fading = MakeCube( "plain" );
    fading.SetCustomParameter( "cDissolveAmount", std::array{ 0.5f } );
    Spawn( fading, { -10, 0, 0 } );           // behind the camera
    Spawn( MakeCube( "sky" ), { 30, 0, 0 } ); // in a group that rays do not see
    const Entity fan = Spawn( MakeFan( SYNC_EVERY_FRAME ) );
    Spawn( MakeFan( SYNC_ON_CHANGE ), { 14, 0, 0 } );
    EXPECT_EQ( DrawFrame().size(), 4u );
    ASSERT_TRUE( renderer->SetFunctionality( "raytracing" ) );
    DrawFrame(); // its state was extracted before the switch

    Works work = DrawFrame();
    EXPECT_EQ( GetInstances( work ).size(), 4u );
    EXPECT_EQ( Only( work, Gpu::Work::BottomLevelBuild ).size(), 3u );
    EXPECT_EQ( work.at( 3 ).kind, Gpu::Work::TopLevelBuild ); // before the views
    EXPECT_EQ( FindAt( work, 10 ).structure, FindAt( work, -10 ).structure );
    EXPECT_EQ( FindAt( work, 10 ).flags, cOpaque );
    EXPECT_EQ( FindAt( work, -10 ).flags, cNotOpaque );
    EXPECT_EQ( FindAt( work, 14 ).mask, 50u );
    EXPECT_NE( renderer->GetTopLevelStructure(), nullptr );

    EditFan( fan ).size = 7;
    work = DrawFrame();
    const Works builds = Only( work, Gpu::Work::BottomLevelBuild );
    ASSERT_EQ( builds.size(), 1u );
    EXPECT_EQ( builds[0].build.result, FindAt( work, 0 ).structure );
    EXPECT_EQ( Gpu::Bound{ .bytes = builds[0].buildInput }.As<float>().at( 0 ), 7 );

    EditFan( fan ).blades = 250; // three jobs
    EXPECT_EQ( Only( DrawFrame(), Gpu::Work::BottomLevelBuild ).size(), 250u );
    world->RemoveEntity( fan );
    for ( int frame = 0; frame < 4; ++frame )
        Step();
    renderer->SetFunctionality( "default" );
    DrawFrame();
    EXPECT_EQ( DrawFrame().size(), 3u );
}

TEST_F( Rays, BonesAndBendingPlantsAreBakedIntoStructuresOfTheirOwn )
{
    WriteReed();
    Start();
    g_bakeRcPoolSize.SetValue( 0 );
    renderer->SetFunctionality( "raytracing" );
    DrawFrame();
    g_bakeRcPoolSize.ResetToDefault();
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "BakeRcPool" ) ) );
    AddReed( 8 );
    AddReed( 8 );
    MeshComponent grass = MakeCube( "grass" );
    grass.SetCustomParameter( "cBendingInfo", std::array{ 1.0f } );
    Spawn( grass, { 12, 0, 0 } );
    Spawn( grass, { -12, 0, 0 } ); // out of view, and so not simulated

    std::set<std::uint64_t> structures;
    for ( int frame = 0; frame < 3; ++frame )
    {
        const Works work = DrawFrame();
        Floats xs;
        for ( const Gpu::Work& bake : Only( work, Gpu::Work::Dispatch ) )
        {
            const Gpu::Bound& constants = bake.Get( "Constants" );
            const auto header = constants.As<std::uint32_t>();
            EXPECT_EQ( bake.size[0], ( header[3] + 63 ) / 64 );
            xs.push_back( constants.As<float>()[header[1] != 0 ? 8 + 3 : 8 + 12] );
        }
        EXPECT_THAT( xs, UnorderedElementsAre( 20, 20, 12 ) );
        EXPECT_EQ( Only( work, Gpu::Work::BottomLevelBuild ).size(), frame == 0 ? 4u : 3u );
        EXPECT_EQ( FindAt( work, -12 ).flags, cNotOpaque );
        for ( const Instance& instance : GetInstances( work ) )
            structures.insert( instance.structure );
    }
    EXPECT_EQ( structures.size(), 4u );

    world->RemoveEntity( camera ); // then all is in view
    EXPECT_EQ( Only( DrawFrame(), Gpu::Work::Dispatch ).size(), 4u );
}

TEST_F( Rays, ACardThatCannotTraceSaysSoAndDrawsAsBefore )
{
    card.rayTracing = false;
    Start();
    Spawn( MakeCube( "plain" ) );
    EXPECT_FALSE( renderer->SetFunctionality( "raytracing" ) );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "cannot trace rays" ) ) );
    EXPECT_THAT( GetWorldXs( DrawFrame() ), ElementsAre( 10 ) );
}

TEST_F( Rays, TheirInstancesOutgrowTheFirstBuffer )
{
    Start();
    renderer->SetFunctionality( "raytracing" );
    DrawFrame();
    const MeshComponent stone = MakeCube( "stone" );
    for ( int i = 0; i < 10'001; ++i )
        Spawn( stone, { 10 + i * 0.001f, 0, 0 } );
    EXPECT_EQ( GetInstances( DrawFrame() ).size(), 10'001u );
}

TEST_F( Rays, ThingsComeAndGoWhileAThreadDrawsAndTheFunctionalityChanges )
{
    WriteReed();
    Start();
    driver->StartThread( 1000 );
    std::minstd_rand random;
    std::vector<Entity> things;
    for ( int frame = 0; frame < 200; ++frame )
    {
        const SyncType syncType = random() % 2 ? SYNC_EVERY_FRAME : SYNC_ON_CHANGE;
        things.push_back( AddReed( std::array{ 0, 2, 30, 300 }[random() % 4] ) );
        things.push_back( Spawn( MakeStrip( syncType ) ) );
        things.push_back( Spawn( MakeFan( syncType ) ) );
        std::ranges::shuffle( things, random );
        for ( ; things.size() > 12; things.pop_back() )
            world->RemoveEntity( things.back() );
        for ( const Entity ent : things )
            if ( world->GetComponent<DynamicGeometryComponent>( ent ) )
                GetStrip( ent ).EditVertices<Vector3>()[0].x = frame;
            else if ( world->GetComponent<CustomRenderableComponent>( ent ) )
                EditFan( ent ).blades = random() % 4;
        if ( frame % 10 == 0 )
            renderer->SetFunctionality( frame % 20 ? "default" : "raytracing" );
        world->Update( 0.002f );
    }
    driver.reset();
    EXPECT_THAT( Only( recorder->Take(), Gpu::Work::TopLevelBuild ), testing::Not( IsEmpty() ) );
}
