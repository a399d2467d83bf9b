#include <contrib/ogre/d3d11/D3D11Texture.h>

#include <contrib/ogre/d3d11/D3D11HardwarePixelBuffer.h>

#include <OgreLogManager.h>

namespace Ogre
{

namespace
{

/// How the log tells of a texture of each type. Plain pictures are too many for it.
constexpr struct
{
    TextureType type;
    const char* asTarget;
    const char* asPicture;
} cLogLines[] = {
    { TEX_TYPE_1D, "Creating 1D RenderTarget, name", "Loading 1D Texture, image name" },
    { TEX_TYPE_2D, "Creating 2D RenderTarget, name", nullptr },
    { TEX_TYPE_3D, "Creating 3D RenderTarget, name", "Loading 3D Texture, image name" },
    { TEX_TYPE_CUBE_MAP, "Creating Cube map RenderTarget, name", "Loading Cube Texture, base image name" },
    { TEX_TYPE_2D_ARRAY, "Creating 2D array RenderTarget, name", "Loading 2D Texture array, image name" },
};

} // namespace

D3D11Texture::D3D11Texture( D3D11Device& device, ResourceManager* creator, const String& name,
    ResourceHandle handle, const String& group, bool isManual, ManualResourceLoader* loader )
    : BackendTexture( creator, name, handle, group, isManual, loader )
    , m_device( device )
{
}

D3D11Texture::D3D11Texture(
    D3D11Device& device, const String& name, const D3D11Image& depth, DXGI_FORMAT format )
    : BackendTexture( nullptr, name, 0, {}, true )
    , m_device( device )
    , m_image( depth )
{
    Vorl::TextureLayout layout = depth.layout;
    layout.format = format;
    SetLayout( layout );
    mFSAA = layout.sampleCount;
    mInternalResourcesCreated = true;
    mLoadingState = LOADSTATE_LOADED;
}

D3D11Texture::~D3D11Texture()
{
    Release();
}

void D3D11Texture::copyToTexture( TexturePtr& target )
{
    const auto* other = dynamic_cast<const D3D11Texture*>( target.get() );
    if ( !other || other->getUsage() != getUsage() || other->getTextureType() != getTextureType() )
        OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS,
            "Src. and dest. textures must be of same type and must have the same usage !!!" );
    if ( !HasResource() || !other->HasResource() )
        OGRE_EXCEPT( Exception::ERR_INVALID_STATE, "Src. and dest. textures must be loaded" );
    m_device.lockContext()->CopyResource( other->m_image.resource.Get(), m_image.resource.Get() );
    m_device.check( S_OK, "D3D11 device cannot copy resource" + cErrorDescription );
}

std::uint32_t D3D11Texture::GetMaxLevels( const Vorl::TextureLayout& layout ) const
{
    return IsDynamic() ? 1 : BackendTexture::GetMaxLevels( layout );
}

void D3D11Texture::CreateResource( const Vorl::TextureLevels* pixels )
{
    const Vorl::TextureLayout& layout = GetLayout();
    const bool dynamic = IsDynamic() && layout.levels * layout.layers == 1;
    D3D11Image image{
        layout, dynamic ? D3D11_USAGE_DYNAMIC : D3D11_USAGE_DEFAULT, D3D11_BIND_SHADER_RESOURCE };
    // What is written later gets its smaller levels from the card, which draws them.
    image.generatesMips = !dynamic && !pixels && layout.levels > 1 && Vorl::CanBeDrawnInto( layout.format );
    if ( image.generatesMips || IsRenderTarget() )
        image.bindFlags |= D3D11_BIND_RENDER_TARGET;
    if ( IsRenderTarget() && layout.sampleCount == 1 && Vorl::CanBeWrittenByPrograms( layout.format ) )
        image.bindFlags |= D3D11_BIND_UNORDERED_ACCESS;

    m_device.check( image.create( m_device, pixels ), "Error creating texture" + cErrorDescription );
    m_device.check( image.createShaderResourceView( m_device, layout.format ),
        "D3D11 device can't create shader resource view." + cErrorDescription );
    setDebugName( *image.resource.Get(), mName );
    m_image = std::move( image );
    mMipmapsHardwareGenerated = m_image.generatesMips;
    if ( pixels || IsRenderTarget() )
        logLoaded();
}

void D3D11Texture::logLoaded() const
{
    for ( const auto& [type, asTarget, asPicture] : cLogLines )
        if ( const char* opening = IsRenderTarget() ? asTarget : asPicture; opening && type == mTextureType )
            LogManager::getSingleton().stream()
                << "D3D11 : " << opening << " : '" << mName << "' with " << mNumMipmaps << " mip map levels";
}

void D3D11Texture::FreeResource()
{
    if ( mCreator && mCreator->getVerbose() )
        LogManager::getSingleton().logMessage(
            ( IsRenderTarget() ? "RenderTarget: " : "Texture: " ) + mName + " unloaded." );
    m_image = {};
}

HardwarePixelBufferSharedPtr D3D11Texture::CreateSurface( std::uint32_t face, std::uint32_t level )
{
    const int usage =
        ( m_image.usage == D3D11_USAGE_DYNAMIC ? TU_DYNAMIC : TU_STATIC ) | ( mUsage & TU_RENDERTARGET );
    return HardwarePixelBufferSharedPtr(
        new D3D11HardwarePixelBuffer( m_device, m_image, face, level, GetSurfaceExtent( level ), usage ) );
}

std::unique_ptr<TextureDrawTarget> D3D11Texture::createDrawTarget( std::uint32_t layer, std::uint32_t level )
{
    return std::make_unique<D3D11RenderTexture>(
        *this, layer, level, D3D11TargetViews( m_device, m_image, layer, level ) );
}

} // namespace Ogre
