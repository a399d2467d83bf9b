#pragma once

#include <contrib/ogre/d3d11/D3D11Device.h>
#include <contrib/ogre/render/DrawTarget.h>

namespace Ogre
{

/// A texture of depth with its three views: to write it, to test against it while programs read it, and to read it.
class D3D11DepthBuffer final
    : public DrawDepthBuffer
    , D3D11DeviceChild
{
public:
    D3D11DepthBuffer( D3D11Device& device, const DrawTarget& target, DXGI_FORMAT format );

    const TexturePtr& getTexture() const override { return m_texture; }

    ID3D11DepthStencilView* getDepthStencilView( bool readOnly ) const { return m_views[readOnly].Get(); }

private:
    void releaseDeviceObjects() override { m_views = {}; }

    std::array<ComPtr<ID3D11DepthStencilView>, 2> m_views;
    TexturePtr m_texture;
};

} // namespace Ogre
