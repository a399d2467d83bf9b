#include <engine/scene/SceneTest.h>
#include <engine/world/SavedGame.h>

#include <future>

#include <vorl/blueprint/EntityTemplate.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/material/Material.h>
#include <vorl/platform/Thread.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/LightComponent.h>
#include <vorl/scene/OctreeSystem.h>
#include <vorl/world/TransformsSynchronizeSystem.h>

using namespace std::chrono_literals;
using HandOver = SceneTest;

TEST_F( HandOver, TheWorldWaitsForTheRenderSideUntilTheSceneStops )
{
    world.Update( cStep );
    world.Update( cStep );
    auto third = std::async( std::launch::async, [&] { world.Update( cStep ); } );
    EXPECT_EQ( third.wait_for( 50ms ), std::future_status::timeout );
    scene->Stop();
    third.get();

    EXPECT_FALSE( GetMesh( AddBox() ).GetRenderable() );
    world.Update( cStep );
    EXPECT_FALSE( driver.DrawFrame( cStep ) );
}

TEST_F( HandOver, ASuspendedSceneKeepsItsPictureAndHoldsNobodyUp )
{
    AddCamera();
    const Entity first = AddBox();
    Step();
    scene->SetSuspended( true );
    world.RemoveEntity( first );
    const Entity second = AddBox();
    for ( int i = 0; i < 5; ++i )
    {
        world.RemoveEntity( AddBox() );
        world.Update( cStep );
    }
    EXPECT_EQ( scene->GetFunctionTable( RT_MESH )->GetRenderableCount(), 1u );
    driver.DrawFrame( cStep );
    EXPECT_EQ( GetSeen( frame->cameras[0] ), std::vector{ first } );
    scene->SetSuspended( false );
    Step();
    EXPECT_EQ( GetSeen( frame->cameras[0] ), std::vector{ second } );
}

TEST_F( HandOver, CommandsThatMeetTheFlushRunOnceAndInOrder )
{
    struct Count
    {
        int* counter;
        int expected;

        void Execute( GraphicsScene& ) const { EXPECT_EQ( ( *counter )++, expected ); }
    };

    constexpr int cCount = 20'000;
    int counters[3] = {};
    std::atomic<int> running = 3;
    std::vector<std::jthread> threads;
    for ( int& counter : counters )
        threads.emplace_back(
            [&]
            {
                for ( int i = 0; i < cCount; ++i )
                    scene->GetCommandBuffer().Emplace<Count>( &counter, i );
                --running;
            } );
    while ( running > 0 )
        Step();
    Step();
    EXPECT_THAT( counters, testing::Each( cCount ) );
}

TEST_F( HandOver, PicturesBetweenTwoStatesTakeAQuarterOfTheTime )
{
    static constexpr auto cWork = 5ms;

    struct Worker final : RenderFrameListener
    {
        void FrameEnd( RenderFrame& ) override
        {
            for ( const auto before = GetThreadWorkTime(); GetThreadWorkTime() - before < cWork; )
                ;
            ++pictures;
        }

        std::atomic<int> pictures = 0;
    };

    Worker worker;
    const auto start = std::chrono::steady_clock::now();
    {
        GraphicsFrameDriver drawing( scene, worker );
        drawing.StartThread();
        EXPECT_TRUE( Eventually( [&] { return worker.pictures > 5; } ) );
    }
    EXPECT_LE( ( worker.pictures - 1 ) * 4 * cWork, std::chrono::steady_clock::now() - start );
}

namespace
{

/// Reads all that a frame points to, as a renderer would.
struct Reader final : RenderFrameListener
{
    void Read( const GraphicsCamera& view )
    {
        for ( const VisibleRecord& visible : view.visible )
            for ( const FlatMeshRenderable::Entry& entry :
                FlatMeshRenderable::Of( *visible.node ).GetEntries() )
                if ( entry.subMesh->GetParent().GetSubMeshCount() && entry.material->GetPasses().size() &&
                     entry.record->GetMatrices()[0].rows[3].w == 1 )
                    ++draws;
    }

    void FrameEnd( RenderFrame& frame ) override
    {
        for ( const CameraSceneInfo& camera : frame.cameras )
        {
            Read( camera );
            for ( const ShadowCameraSceneInfo& shadow : camera.shadowViews )
                Read( shadow );
        }
    }

    std::atomic<int> draws = 0;
};

/// A busy world with reeds, lamps and two cameras.
struct Meadow
{
    Meadow( bool hasThread, const std::string& editedFile )
        : hasThread( hasThread )
        , editedFile( editedFile )
    {
        world->AddSystem<TransformsSynchronizeSystem>();
        world->AddSystem<OctreeSystem>( scene );
        world->AddSystem<GraphicsSynchronizeSystem>( scene );
        for ( const char* name : { "left", "right" } )
            world->AddComponent( SpawnEntity( *world, {} ), CameraComponent( { .name = name } ) );
        for ( const LightType type : { LightType::Spot, LightType::Directional } )
            world->AddComponent( SpawnEntity( *world, {} ),
                LightComponent{ { .type = type, .range = 50, .isShadowCaster = true } } );
        if ( hasThread )
            driver->StartThread();
    }

    void Step()
    {
        world->Update( 0.01f );
        if ( !hasThread )
            driver->DrawFrame( 0.01f );
    }

    void Live( int frames )
    {
        for ( int frame = 0; frame < frames; ++frame )
        {
            for ( ; things.size() > 200; things.pop_front() )
                world->RemoveEntity( things.front() );
            for ( int i = 0; i < 200; ++i )
            {
                EntityTemplate source;
                MeshDesc& mesh = *source.GetOrAddComponent<MeshDesc>();
                mesh.material = "moss";
                mesh.mesh = i % 2 ? "reed.mesh" : editedFile.c_str();
                things.push_back(
                    SpawnFromTemplate( *world, source, { .position = { float( i - 50 ), 0, 0 } } ) );
            }
            if ( frame % 4 == 1 )
                WriteData( editedFile, MakeMeshFile( Texts( 1 + frame % 3, "stone" ), float( frame ) ) );
            if ( SavedGame game{ false }; frame % 8 == 5 )
            {
                EXPECT_TRUE( game.Save( *world ) && game.Load( *world ) );
            }
            Step();
        }
    }

    const bool hasThread;
    const std::string editedFile;
    std::deque<Entity> things;
    Reader reader;
    SharedPtr<GraphicsScene> scene = MakeShared<GraphicsScene>();
    std::optional<World> world{ std::in_place };
    std::optional<GraphicsFrameDriver> driver{ std::in_place, scene, reader };
};

struct BusyWorld : testing::TestWithParam<bool>
{
    BusyWorld()
    {
        AddMeshFile( "reed.mesh", GetReedFile() );
        AddMeshFile( "busy.mesh", MakeMeshFile( { "stone" } ) );
    }

    ReportRecorder reports;
};

} // namespace

TEST_P( BusyWorld, LeavesNoRenderableBehind )
{
    Meadow meadow( GetParam(), "busy.mesh" );
    meadow.Live( 16 );
    EXPECT_GT( meadow.reader.draws, 1000 );
    for ( const Entity ent : meadow.things )
        meadow.world->RemoveEntity( ent );
    for ( int i = 0; i < cLogicStateCount; ++i )
        meadow.Step();
    EXPECT_EQ( meadow.scene->GetFunctionTable( RT_MESH )->GetRenderableCount(), 0u );
}

TEST_P( BusyWorld, MayEndAtAnyMomentFromEitherSide )
{
    for ( int frames = 0; frames < 6; ++frames )
    {
        Meadow meadow( GetParam(), "busy.mesh" );
        meadow.Live( frames / 2 + 1 );
        if ( frames % 2 )
            meadow.world.reset();
        else
        {
            meadow.driver.reset();
            for ( int i = 0; i < cLogicStateCount; ++i )
                meadow.world->Update( 0.01f );
        }
        EXPECT_TRUE( meadow.scene->IsStopped() );
    }
}

INSTANTIATE_TEST_SUITE_P( WithAThreadOrNot, BusyWorld, testing::Bool() );
