#include <contrib/ogre/d3d12/D3D12Texture.h>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/d3d12/D3D12HardwarePixelBuffer.h>
#include <contrib/ogre/d3d12/D3D12Memory.h>
#include <contrib/ogre/d3d12/D3D12Targets.h>
#include <vorl/report/Report.h>

namespace Ogre
{

D3D12Texture::D3D12Texture( D3D12Gpu& gpu, ResourceManager* creator, const String& name,
    ResourceHandle handle, const String& group, bool isManual, ManualResourceLoader* loader )
    : BackendTexture( creator, name, handle, group, isManual, loader )
    , m_gpu( gpu )
{
}

D3D12Texture::D3D12Texture( D3D12ResourcePtr depth, DXGI_FORMAT format, const DrawExtent& extent )
    : BackendTexture( nullptr, "", 0, "", true, nullptr )
    , m_gpu( *depth->getGpu() )
    , m_resource( std::move( depth ) )
{
    SetLayout( { .format = format, .width = extent.width, .height = extent.height } );
    publish( Vorl::GetDepthShaderResourceFormat( format ) );
    mInternalResourcesCreated = true;
    mLoadingState.store( LOADSTATE_LOADED );
}

D3D12Texture::~D3D12Texture()
{
    Release();
}

const HardwarePixelBufferSharedPtr& D3D12Texture::getBuffer( std::size_t face, std::size_t level )
{
    static const HardwarePixelBufferSharedPtr cNone;
    const bool exists = !mSurfaceList.empty() && face < getNumFaces() && level < GetLayout().levels;
    return exists ? BackendTexture::getBuffer( face, level ) : cNone;
}

std::uint32_t D3D12Texture::GetMaxLevels( const Vorl::TextureLayout& layout ) const
{
    return IsRenderTarget() ? 1 : BackendTexture::GetMaxLevels( layout );
}

D3D12_RESOURCE_DESC D3D12Texture::describeResource() const
{
    const Vorl::TextureLayout& layout = GetLayout();
    D3D12_RESOURCE_DESC description =
        describeTexture2D( layout.format, layout.width, layout.height, D3D12_RESOURCE_FLAG_NONE );
    description.DepthOrArraySize = UINT16( layout.type == TEX_TYPE_3D ? layout.depth : layout.layers );
    description.MipLevels = UINT16( layout.levels );
    if ( layout.type == TEX_TYPE_1D || layout.type == TEX_TYPE_3D )
        description.Dimension = layout.type == TEX_TYPE_1D ? D3D12_RESOURCE_DIMENSION_TEXTURE1D
                                                           : D3D12_RESOURCE_DIMENSION_TEXTURE3D;
    if ( IsRenderTarget() )
        description.Flags =
            D3D12_RESOURCE_FLAG_ALLOW_RENDER_TARGET |
            ( mUsage & TU_UAV ? D3D12_RESOURCE_FLAG_ALLOW_UNORDERED_ACCESS : D3D12_RESOURCE_FLAG_NONE );
    return description;
}

void D3D12Texture::CreateResource( const Vorl::TextureLevels* pixels )
{
    const Vorl::TextureLayout& layout = GetLayout();
    if ( IsRenderTarget() && layout.type != TEX_TYPE_2D && layout.type != TEX_TYPE_CUBE_MAP )
        VORL_ABORT( "mTextureType == TEX_TYPE_2D || mTextureType == TEX_TYPE_CUBE_MAP" );

    const D3D12_CLEAR_VALUE black{ layout.format };
    m_resource = m_gpu.createResource( D3D12_HEAP_TYPE_DEFAULT, describeResource(),
        D3D12_RESOURCE_STATE_COMMON, mName, IsRenderTarget() ? &black : nullptr );
    m_generatesMips = !pixels && layout.levels > 1 && Vorl::CanBeDrawnInto( layout.format );
    if ( pixels )
    {
        Vorl::Vector<D3D12_SUBRESOURCE_DATA> subresources;
        for ( std::uint32_t layer = 0; layer < layout.layers; ++layer )
            for ( std::uint32_t level = 0; level < layout.levels; ++level )
            {
                const Vorl::TextureLevelSize size = layout.GetLevel( level );
                subresources.push_back(
                    { pixels->Get( layer, level ).data(), size.rowPitch, LONG_PTR( size.GetSlicePitch() ) } );
            }
        m_gpu.getUploadQueue().uploadTextureSubresources(
            *m_resource->get(), { subresources.data(), subresources.size() } );
    }
    publish( layout.format );
}

void D3D12Texture::publish( DXGI_FORMAT viewFormat )
{
    const Vorl::TextureLayout& layout = GetLayout();
    D3D12_SHADER_RESOURCE_VIEW_DESC view{ viewFormat, D3D12_SRV_DIMENSION_TEXTURE2D,
        D3D12_DEFAULT_SHADER_4_COMPONENT_MAPPING, { .Texture2DArray = {} } };
    switch ( layout.type )
    {
    case TEX_TYPE_1D:
        view.ViewDimension = D3D12_SRV_DIMENSION_TEXTURE1D;
        view.Texture1D = { .MipLevels = layout.levels };
        break;
    case TEX_TYPE_3D:
        view.ViewDimension = D3D12_SRV_DIMENSION_TEXTURE3D;
        view.Texture3D = { .MipLevels = layout.levels };
        break;
    case TEX_TYPE_CUBE_MAP:
        view.ViewDimension = D3D12_SRV_DIMENSION_TEXTURECUBE;
        view.TextureCube = { .MipLevels = layout.levels };
        break;
    case TEX_TYPE_2D_ARRAY:
        view.ViewDimension = D3D12_SRV_DIMENSION_TEXTURE2DARRAY;
        view.Texture2DArray = { .MipLevels = layout.levels, .ArraySize = layout.layers };
        break;
    default:
        view.Texture2D = { .MipLevels = layout.levels };
    }

    m_view = m_resource->allocateView( D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV );
    m_gpu.getD3D12Device().CreateShaderResourceView( m_resource->get(), &view, m_view );
    m_gpu.getResidencyManager().addResource( *m_resource );
}

HardwarePixelBufferSharedPtr D3D12Texture::CreateSurface( std::uint32_t face, std::uint32_t level )
{
    return std::make_shared<D3D12HardwarePixelBuffer>(
        *this, GetSurfaceExtent( level ), GetLayout().GetSubresource( face, level ) );
}

std::unique_ptr<TextureDrawTarget> D3D12Texture::createDrawTarget( std::uint32_t layer, std::uint32_t level )
{
    return std::make_unique<D3D12RenderTexture>( *this, layer, level );
}

} // namespace Ogre
