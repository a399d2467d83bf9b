#include <contrib/ogre/d3d11/D3D11DepthBuffer.h>

#include <contrib/ogre/d3d11/D3D11Texture.h>

namespace Ogre
{

D3D11DepthBuffer::D3D11DepthBuffer( D3D11Device& device, const DrawTarget& target, DXGI_FORMAT format )
    : DrawDepthBuffer( target.getExtent(), format )
    , D3D11DeviceChild( device )
{
    const auto [width, height, samples, quality] = getExtent();
    const String name = target.getName() + "_depth";
    D3D11Image image{
        { TEX_TYPE_2D, Vorl::GetDepthTypelessFormat( format ), width, height, 1, 1, 1, samples, quality },
        D3D11_USAGE_DEFAULT, D3D11_BIND_DEPTH_STENCIL | D3D11_BIND_SHADER_RESOURCE };
    device.check( image.create( device ), "Unable to create depth texture" + cErrorDescription );
    setDebugName( *image.resource.Get(), name );

    for ( const bool readOnly : { false, true } )
    {
        const D3D11_DEPTH_STENCIL_VIEW_DESC view{ format,
            samples > 1 ? D3D11_DSV_DIMENSION_TEXTURE2DMS : D3D11_DSV_DIMENSION_TEXTURE2D,
            readOnly ? D3D11_DSV_READ_ONLY_DEPTH : 0 };
        device.check(
            device.getDevice()->CreateDepthStencilView( image.resource.Get(), &view, &m_views[readOnly] ),
            "Unable to create depth stencil view" + cErrorDescription );
    }
    device.check( image.createShaderResourceView( device, Vorl::GetDepthShaderResourceFormat( format ) ),
        "Unable to create shader resource view" + cErrorDescription );
    m_texture = TexturePtr( new D3D11Texture( device, name, image, format ) );
}

} // namespace Ogre
