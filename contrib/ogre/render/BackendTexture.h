#pragma once

#include <map>
#include <mutex>

#include <contrib/ogre/render/DrawTarget.h>
#include <contrib/ogre/texture/FileTexture.h>

#include <OgreTextureManager.h>

namespace Ogre
{

/// The texture of a render system: one that can be drawn into. Its targets are made when they are first asked
/// for, and end before its resource does.
class BackendTexture : public Vorl::FileTexture
{
public:
    BackendTexture( ResourceManager* creator, const String& name, ResourceHandle handle, const String& group,
        bool isManual = false, ManualResourceLoader* loader = nullptr );
    ~BackendTexture() override;

    /// The layer is the face of a cube, or the slice of an array or a volume. Throws for what cannot be drawn into.
    TextureDrawTarget* getDrawTarget( std::uint32_t layer, std::uint32_t level );

protected:
    virtual std::unique_ptr<TextureDrawTarget> createDrawTarget(
        std::uint32_t layer, std::uint32_t level ) = 0;

    void createInternalResourcesImpl() override;
    void freeInternalResourcesImpl() override;

private:
    friend class BackendTextureManager;

    bool m_orphaned = false; ///< it has outlived its render system
    std::mutex m_targetMutex;
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::unique_ptr<TextureDrawTarget>> m_targets;
};

/// The library's texture manager while a render system runs. Textures that outlive it are unloaded for good.
class BackendTextureManager : public TextureManager
{
public:
    BackendTextureManager();
    ~BackendTextureManager() override;

    PixelFormat getNativeFormat( TextureType type, PixelFormat format, int usage ) override;
};

/// The one of a render system, whose textures are made with its device.
template<class RenderSystemTexture, class Device>
class TextureManagerOf final : public BackendTextureManager
{
public:
    explicit TextureManagerOf( Device& device )
        : m_device( device )
    {
    }

private:
    Resource* createImpl( const String& name, ResourceHandle handle, const String& group, bool isManual,
        ManualResourceLoader* loader, const NameValuePairList* ) override
    {
        return new RenderSystemTexture( m_device, this, name, handle, group, isManual, loader );
    }

    Device& m_device;
};

} // namespace Ogre
