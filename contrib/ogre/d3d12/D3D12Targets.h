#pragma once

#include <contrib/ogre/d3d12/D3D12Texture.h>

namespace Ogre
{

/// A picture that can be drawn into, with its views. They live as long as the resource.
struct D3D12Surface
{
    D3D12Resource* resource = nullptr;
    D3D12_CPU_DESCRIPTOR_HANDLE renderTargetView{};
    D3D12_CPU_DESCRIPTOR_HANDLE unorderedAccessView{}; ///< only for TU_UAV
    UINT subresource = 0;
};

class D3D12RenderTexture final : public TextureDrawTarget
{
public:
    D3D12RenderTexture( D3D12Texture& texture, std::uint32_t layer, std::uint32_t level );

    const D3D12Surface& getSurface() const { return m_surface; }

private:
    D3D12Surface m_surface;
};

class D3D12DepthBuffer final : public DrawDepthBuffer
{
public:
    D3D12DepthBuffer( D3D12Gpu& gpu, const String& name, const DrawExtent& extent, DXGI_FORMAT format );

    const TexturePtr& getTexture() const override { return m_texture; }

    D3D12Resource& getResource() const { return *m_resource; }

    D3D12_CPU_DESCRIPTOR_HANDLE getView( bool readOnly ) const { return m_views[readOnly]; }

private:
    D3D12ResourcePtr m_resource;
    D3D12_CPU_DESCRIPTOR_HANDLE m_views[2];
    TexturePtr m_texture;
};

} // namespace Ogre
