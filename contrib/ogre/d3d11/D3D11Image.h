#pragma once

#include <contrib/ogre/d3d11/D3D11Device.h>
#include <contrib/ogre/texture/TextureLevels.h>

namespace Ogre
{

/// A texture on the device, of any kind: the one description that it is made of, and its views.
///
///     D3D11Image image{ layout, D3D11_USAGE_DEFAULT, D3D11_BIND_SHADER_RESOURCE };
///     device.check( image.create( device, &levels ), "..." );
struct D3D11Image
{
    /// Makes the resource, with all its pixels or with none.
    HRESULT create( D3D11Device& device, const Vorl::TextureLevels* pixels = nullptr );

    /// Of all of it; `format` is the layout's unless that is typeless.
    HRESULT createShaderResourceView( D3D11Device& device, DXGI_FORMAT format );

    Vorl::TextureLayout layout;
    D3D11_USAGE usage = D3D11_USAGE_DEFAULT;
    UINT bindFlags = 0;
    bool generatesMips = false;

    ComPtr<ID3D11Resource> resource;
    ComPtr<ID3D11ShaderResourceView> shaderResourceView;
};

/// One level of one face or slice, for draws and for compute programs. The latter's view may be null.
struct D3D11TargetViews
{
    D3D11TargetViews() = default;
    D3D11TargetViews(
        D3D11Device& device, const D3D11Image& image, std::uint32_t layer, std::uint32_t level );

    ComPtr<ID3D11RenderTargetView> renderTarget;
    ComPtr<ID3D11UnorderedAccessView> unorderedAccess;
};

/// For messages.
String getTypeName( TextureType type );

} // namespace Ogre
