#include <vorl/ogre/HeadlessManagers.h>

#include <OgreGpuProgramManager.h>
#include <OgreTextureManager.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/ogre/MemoryTexture.h>

namespace Vorl
{

namespace
{

class MemoryTextureManager final : public Ogre::TextureManager
{
public:
    MemoryTextureManager()
    {
        Ogre::ResourceGroupManager::getSingleton()._registerResourceManager( mResourceType, this );
    }

    ~MemoryTextureManager() override
    {
        unloadAll( false ); // those that outlive it will not call it
        Ogre::ResourceGroupManager::getSingleton()._unregisterResourceManager( mResourceType );
    }

    /// The library's own asks the render system.
    Ogre::TexturePtr createManual( const Ogre::String& name, const Ogre::String& group,
        Ogre::TextureType type, Ogre::uint width, Ogre::uint height, Ogre::uint depth, int mipmaps,
        Ogre::PixelFormat format, int usage, Ogre::ManualResourceLoader* loader, bool hardwareGamma,
        Ogre::uint, const Ogre::String& ) override
    {
        const Ogre::TexturePtr texture = create( name, group, true, loader );
        texture->setTextureType( type );
        texture->setWidth( width );
        texture->setHeight( height );
        texture->setDepth( depth );
        texture->setUsage( usage );
        texture->setNumMipmaps( mipmaps == Ogre::MIP_DEFAULT ? mDefaultNumMipmaps : mipmaps );
        texture->setFormat( format );
        texture->setHardwareGammaEnabled( hardwareGamma );
        texture->createInternalResources();
        return texture;
    }

    Ogre::PixelFormat getNativeFormat( Ogre::TextureType, Ogre::PixelFormat format, int ) override
    {
        return GetClosestSupportedPixelFormat( format );
    }

    bool isHardwareFilteringSupported( Ogre::TextureType, Ogre::PixelFormat, int, bool ) override
    {
        return false;
    }

private:
    Ogre::Resource* createImpl( const Ogre::String& name, Ogre::ResourceHandle handle,
        const Ogre::String& group, bool isManual, Ogre::ManualResourceLoader* loader,
        const Ogre::NameValuePairList* ) override
    {
        return new MemoryTexture( this, name, handle, group, isManual, loader );
    }
};

} // namespace

struct HeadlessManagers::Managers
{
    Ogre::GpuProgramManager programs;
    MemoryTextureManager textures;
};

HeadlessManagers::HeadlessManagers()
{
    const OgreLock lock;
    m_managers = MakeUnique<Managers>();
}

HeadlessManagers::~HeadlessManagers()
{
    const OgreLock lock;
    m_managers.reset();
}

} // namespace Vorl
