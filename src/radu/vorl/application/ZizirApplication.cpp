#include <vorl/application/ZizirApplication.h>

#include <optional>

#include <OgreDefaultHardwareBufferManager.h>
#include <OgreLogManager.h>
#include <OgreMaterialManager.h>
#include <OgreRoot.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/ogre/HeadlessManagers.h>
#include <vorl/ogre/ImageCodecs.h>
#include <vorl/ogre/OgreLogDispatcher.h>

namespace Vorl
{

/// The library's parts in the order in which they are made. What they have made must not outlive them.
struct ZizirApplication::RenderingLibrary
{
    RenderingLibrary()
    {
        // Without a file of its own, everything goes to the listener.
        logManager.createLog( "", true, false, true )->addListener( &logDispatcher );
        root.emplace( "", "", "" );
    }

    OgreLogDispatcher logDispatcher;
    Ogre::LogManager logManager;
    std::optional<Ogre::DefaultHardwareBufferManager> bufferManager;
    std::optional<Ogre::Root> root;
    std::optional<HeadlessManagers> headlessManagers;
};

ZizirApplication::ZizirApplication( ApplicationDesc desc )
    : ApplicationWin32( std::move( desc ) )
{
}

ZizirApplication::~ZizirApplication() = default;

void ZizirApplication::PreRun()
{
    {
        const OgreLock lock;
        m_renderingLibrary = MakeUnique<RenderingLibrary>();
    }
    if ( UsesImages() )
        ImageCodecs::Load();
    const bool hasRenderSystem = InitRenderSystem( *m_renderingLibrary->root );
    {
        const OgreLock lock;
        if ( !hasRenderSystem )
        {
            m_renderingLibrary->bufferManager.emplace();
            m_renderingLibrary->headlessManagers.emplace();
        }
        Ogre::MaterialManager::getSingleton().initialise();
    }
    if ( hasRenderSystem )
        StartModules( ApplicationStart::Work, ApplicationStart::WorkOrFirstFrame );
    Work();
}

void ZizirApplication::Shutdown()
{
    // What the modules hold of the library goes before it.
    ApplicationWin32::Shutdown();
    ShutdownRenderSystem();
    const OgreLock lock;
    m_renderingLibrary.reset();
}

} // namespace Vorl
