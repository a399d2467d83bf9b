#include <contrib/ogre/render/BackendTexture.h>

#include <unordered_set>

#include <vorl/memory/Immortal.h>

#include <OgreResourceGroupManager.h>

namespace Ogre
{

namespace
{

/// The manager knows only those that nobody has removed from it.
struct LivingTextures
{
    BackendTexture* take()
    {
        const std::lock_guard lock( mutex );
        return textures.empty() ? nullptr : textures.extract( textures.begin() ).value();
    }

    std::mutex mutex;
    std::unordered_set<BackendTexture*> textures;
};

} // namespace

BackendTexture::BackendTexture( ResourceManager* creator, const String& name, ResourceHandle handle,
    const String& group, bool isManual, ManualResourceLoader* loader )
    : FileTexture( creator, name, handle, group, isManual, loader )
{
    LivingTextures& living = *Vorl::GetImmortal<LivingTextures>();
    const std::lock_guard lock( living.mutex );
    living.textures.insert( this );
}

BackendTexture::~BackendTexture()
{
    LivingTextures& living = *Vorl::GetImmortal<LivingTextures>();
    const std::lock_guard lock( living.mutex );
    living.textures.erase( this );
}

TextureDrawTarget* BackendTexture::getDrawTarget( std::uint32_t layer, std::uint32_t level )
{
    const Vorl::TextureLayout& layout = GetLayout();
    if ( !HasResource() || !IsRenderTarget() || level >= layout.levels ||
         layer >= layout.layers * layout.GetLevel( level ).depth )
        OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "The texture " + mName + " has no such target" );
    const std::lock_guard lock( m_targetMutex );
    std::unique_ptr<TextureDrawTarget>& target = m_targets[{ layer, level }];
    if ( !target )
        target = createDrawTarget( layer, level );
    return target.get();
}

void BackendTexture::createInternalResourcesImpl()
{
    if ( m_orphaned )
        OGRE_EXCEPT(
            Exception::ERR_INVALID_STATE, "The render system of the texture " + mName + " has shut down" );
    FileTexture::createInternalResourcesImpl();
}

void BackendTexture::freeInternalResourcesImpl()
{
    m_targets.clear();
    FileTexture::freeInternalResourcesImpl();
}

BackendTextureManager::BackendTextureManager()
{
    ResourceGroupManager::getSingleton()._registerResourceManager( mResourceType, this );
}

BackendTextureManager::~BackendTextureManager()
{
    // One at a time: a texture takes the depth textures of its targets along.
    while ( BackendTexture* texture = Vorl::GetImmortal<LivingTextures>()->take() )
    {
        texture->Release();
        texture->mCreator = nullptr;
        texture->m_orphaned = true;
    }
    ResourceGroupManager::getSingleton()._unregisterResourceManager( mResourceType );
}

PixelFormat BackendTextureManager::getNativeFormat( TextureType, PixelFormat format, int )
{
    return Vorl::GetClosestSupportedPixelFormat( format );
}

} // namespace Ogre
