#include <contrib/ogre/d3d12/D3D12Targets.h>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/d3d12/D3D12Memory.h>
#include <contrib/ogre/lock/OgreLock.h>

namespace Ogre
{

D3D12RenderTexture::D3D12RenderTexture( D3D12Texture& texture, std::uint32_t layer, std::uint32_t level )
    : TextureDrawTarget( texture, layer, level )
    , m_surface{ .resource = texture.getResource(),
          .subresource = texture.GetLayout().GetSubresource( layer, level ) }
{
    D3D12Resource& resource = *m_surface.resource;
    ID3D12Device& device = resource.getGpu()->getD3D12Device();
    const DXGI_FORMAT format = texture.GetLayout().format;
    const bool oneOfMany = texture.GetLayout().layers > 1;

    const D3D12_RENDER_TARGET_VIEW_DESC drawn{
        format, D3D12_RTV_DIMENSION_TEXTURE2DARRAY, { .Texture2DArray = { level, layer, 1 } } };
    m_surface.renderTargetView = resource.allocateView( D3D12_DESCRIPTOR_HEAP_TYPE_RTV );
    device.CreateRenderTargetView( resource.get(), oneOfMany ? &drawn : nullptr, m_surface.renderTargetView );
    if ( texture.getUsage() & TU_UAV )
    {
        const D3D12_UNORDERED_ACCESS_VIEW_DESC written{
            format, D3D12_UAV_DIMENSION_TEXTURE2DARRAY, { .Texture2DArray = { level, layer, 1 } } };
        m_surface.unorderedAccessView = resource.allocateView( D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV );
        device.CreateUnorderedAccessView(
            resource.get(), nullptr, oneOfMany ? &written : nullptr, m_surface.unorderedAccessView );
    }
}

D3D12DepthBuffer::D3D12DepthBuffer(
    D3D12Gpu& gpu, const String& name, const DrawExtent& extent, DXGI_FORMAT format )
    : DrawDepthBuffer( extent, format )
{
    const D3D12_CLEAR_VALUE farthest{ format, { .DepthStencil = { 1, 0 } } };
    m_resource = gpu.createResource( D3D12_HEAP_TYPE_DEFAULT,
        describeTexture2D( Vorl::GetDepthTypelessFormat( format ), extent.width, extent.height,
            D3D12_RESOURCE_FLAG_ALLOW_DEPTH_STENCIL ),
        D3D12_RESOURCE_STATE_DEPTH_WRITE, name, &farthest );
    for ( const bool readOnly : { false, true } )
    {
        const D3D12_DEPTH_STENCIL_VIEW_DESC view{ format, D3D12_DSV_DIMENSION_TEXTURE2D,
            readOnly ? D3D12_DSV_FLAG_READ_ONLY_DEPTH : D3D12_DSV_FLAG_NONE };
        m_views[readOnly] = m_resource->allocateView( D3D12_DESCRIPTOR_HEAP_TYPE_DSV );
        gpu.getD3D12Device().CreateDepthStencilView( m_resource->get(), &view, m_views[readOnly] );
    }
    m_texture = std::shared_ptr<Texture>( Vorl::MakeOgre<D3D12Texture>( m_resource, format, extent ) );
}

} // namespace Ogre
