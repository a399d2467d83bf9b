#pragma once

#include <support/RenderRig.h>
#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>
#include <vorl/drawing/SceneRenderer.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/CameraComponent.h>
#include <vorl/scene/GraphicsFrameDriver.h>
#include <vorl/scene/GraphicsSynchronizeSystem.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

/// A world that is drawn on the software GPU, through the camera "main", which looks along X from the origin.
///
///     Write( "spark.material", ... );
///     Start();
///     Spawn( MeshComponent( "rock.mesh" ), { 10, 0, 0 } );
///     const std::vector<Gpu::Work> work = DrawFrame();
///
/// Each rig has its own resources. The program links engine_drawing, engine_material, platform_gpu and a render system.
struct DrawingRig : RenderRig
{
    static constexpr float cStep = 0.125f;

    ~DrawingRig()
    {
        recorder.reset();
        driver.reset();
        renderer.reset();
        world.reset();
        scene = nullptr;
        targets.clear();
        Vorl::ResourceManager::Instance()->Clear();
    }

    void Write( const std::string& path, const std::string& bytes )
    {
        WriteWholeFile( folder / path, bytes );
    }

    /// `addSystems` adds those that come before the synchronisation.
    void Start(
        std::string_view renderSystem = "dx12", const std::function<void( Vorl::World& )>& addSystems = {} )
    {
        using namespace Vorl;
        [[maybe_unused]] static const bool s_isSetUp = ( GetTypeRegistrar().RunAll( GetTypeRegistry() ),
            InitTaskScheduler(), std::atexit( ShutdownTaskScheduler ) );
        RenderRig::Start( renderSystem );
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
        ResourceManager::Instance()->Initialize( &vfs );
        scene = MakeShared<GraphicsScene>();
        world.emplace();
        if ( addSystems )
            addSystems( *world );
        world->AddSystem<GraphicsSynchronizeSystem>( scene );
        renderer.emplace( *backend, scene );
        driver.emplace( scene, *renderer );
        camera = AddCamera( "main" );
        recorder.emplace();
    }

    /// A texture of that name to draw into.
    Ogre::TextureDrawTarget* AddTarget( const std::string& name )
    {
        return backend->getDrawTarget( *targets.emplace_back( MakeTexture( name, Ogre::TU_RENDERTARGET ) ) );
    }

    /// With a target of its name.
    Vorl::Entity AddCamera( const char* name, const Vorl::Math::Vector3& position = {} )
    {
        renderer->SetView( name, { .target = AddTarget( name ) } );
        return Spawn( Vorl::CameraComponent( { .name = name } ), position );
    }

    template<class Component>
    Vorl::Entity Spawn( Component component, const Vorl::Math::Vector3& position = { 10, 0, 0 } )
    {
        const Vorl::Entity ent = world->CreateEntity();
        world->AddComponent(
            ent, Vorl::TransformComponent{ { .position = position }, { .position = position } } );
        world->AddComponent( ent, std::move( component ) );
        return ent;
    }

    /// One update and one frame; the card does not hurry.
    void Step( float seconds = cStep )
    {
        world->Update( seconds );
        driver->DrawFrame( seconds );
    }

    /// The same, and all that the card has been given since the last call.
    std::vector<Gpu::Work> DrawFrame( float seconds = cStep )
    {
        Step( seconds );
        return recorder->Take();
    }

    TemporaryFolder folder;
    Vorl::Vfs vfs;
    std::vector<Ogre::TexturePtr> targets;
    Vorl::SharedPtr<Vorl::GraphicsScene> scene;
    std::optional<Vorl::World> world;
    std::optional<Vorl::SceneRenderer> renderer;
    std::optional<Vorl::GraphicsFrameDriver> driver;
    std::optional<Gpu::Recorder> recorder;
    Vorl::Entity camera;
};
