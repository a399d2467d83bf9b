#include <vorl/application/ZizirApplication.h>

#include <optional>

#include <OgreDefaultHardwareBufferManager.h>
#include <OgreLogManager.h>
#include <OgreMaterialManager.h>
#include <OgreRoot.h>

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
        imageCodecs.emplace();
    }

    OgreLogDispatcher logDispatcher;
    Ogre::LogManager logManager;
    std::optional<Ogre::DefaultHardwareBufferManager> bufferManager;
    std::optional<Ogre::Root> root;
    std::optional<ImageCodecs> imageCodecs;
};

ZizirApplication::ZizirApplication( ApplicationDesc desc )
    : ApplicationWin32( std::move( desc ) )
{
}

ZizirApplication::~ZizirApplication() = default;

void ZizirApplication::PreRun()
{
    m_renderingLibrary = MakeUnique<RenderingLibrary>();
    if ( !InitRenderSystem( *m_renderingLibrary->root ) )
        m_renderingLibrary->bufferManager.emplace();
    Ogre::MaterialManager::getSingleton().initialise();
    Work();
}

void ZizirApplication::Shutdown()
{
    // What the modules hold of the library goes before it.
    ApplicationWin32::Shutdown();
    m_renderingLibrary.reset();
}

} // namespace Vorl
