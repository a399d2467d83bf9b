#pragma once

#include <filesystem>

#include <OgreLogManager.h>
#include <OgreRoot.h>
#include <OgreTextureManager.h>

#include <contrib/ogre/render/DrawTarget.h>
#include <contrib/ogre/render/RenderBackend.h>
#include <support/TemporaryFolder.h>
#include <vorl/base/LogicTimer.h>
#include <vorl/drawing/SceneRenderer.h>
#include <vorl/particle/ParticleComponent.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/CameraComponent.h>
#include <vorl/scene/GraphicsFrameDriver.h>
#include <vorl/scene/GraphicsSynchronizeSystem.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// A render system on the software GPU, and the resources of a copy of the sample fountain. The resource manager is
/// the process's own and keeps what it has loaded, so there is one of these, which stays.
struct ParticleStudio
{
    static ParticleStudio& Get()
    {
        static ParticleStudio* volatile const s_studio = new ParticleStudio;
        return *s_studio;
    }

    ParticleStudio()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        logs.createLog( "", true, false, true );
        root.emplace( "", "", "" );
        backend = Ogre::RenderBackend::create( "dx12" );
        backend->initialise();
        picture = Ogre::TextureManager::getSingleton().createManual( "picture", Ogre::RGN_DEFAULT,
            Ogre::TEX_TYPE_2D, 16, 9, 0, Ogre::PF_A8B8G8R8, Ogre::TU_RENDERTARGET );
        std::filesystem::copy( SAMPLES "fountain", *folder / "" );
        vfs->AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( *folder / "" ) } } } );
        ResourceManager::Instance()->Initialize( &*vfs );
    }

    void Close()
    {
        ResourceManager::Instance()->Shutdown();
        vfs.reset();
        folder.reset();
    }

    Ogre::LogManager logs;
    std::optional<Ogre::Root> root;
    std::unique_ptr<Ogre::RenderBackend> backend;
    Ogre::TexturePtr picture;
    std::optional<TemporaryFolder> folder{ std::in_place };
    std::optional<Vfs> vfs{ std::in_place };
};

/// A world with a camera at the origin that looks along X, and all that draws it.
struct ParticleStage
{
    static constexpr float cStep = 0.02f;

    ParticleStage()
    {
        renderer.SetView( "camera", { .target = studio.backend->getDrawTarget( *studio.picture, 0 ) } );
        world.AddSystem<GraphicsSynchronizeSystem>( scene );
        world.AddComponent( world.CreateEntity(), CameraComponent( CameraDesc() ) );
    }

    Entity Spawn( IdString particle, const Math::Transform& place = { .position = { 20, 0, 0 } } )
    {
        const Entity ent = world.CreateEntity();
        world.AddComponent( ent, TransformComponent{ place, place } );
        world.AddComponent( ent, ParticleComponent( particle ) );
        return ent;
    }

    void Run( int frames, float seconds = cStep )
    {
        while ( frames-- )
        {
            LogicTimer::Advance( std::llround( seconds * 1e6 ) );
            world.Update( seconds );
            driver.DrawFrame( seconds );
        }
    }

    ParticleStudio& studio = ParticleStudio::Get();
    const SharedPtr<GraphicsScene> scene = MakeShared<GraphicsScene>();
    World world;
    SceneRenderer renderer{ *studio.backend, scene };
    GraphicsFrameDriver driver{ scene, renderer };
};

} // namespace Vorl
