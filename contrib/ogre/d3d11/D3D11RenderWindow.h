#pragma once

#include <contrib/ogre/d3d11/D3D11Image.h>
#include <contrib/ogre/render/SwapChainWindow.h>

namespace Ogre
{

/// A swap chain with its back buffer, and a depth buffer that is the window's alone.
class D3D11RenderWindow final : public SwapChainWindow
{
public:
    D3D11RenderWindow( D3D11Device& device, const WindowDesc& desc, DXGI_FORMAT depthFormat );

    const D3D11TargetViews& getViews() const { return m_views; }

    void swapBuffers( std::uint8_t syncInterval ) override;

    void waitForGpu() override { swapBuffers( 0 ); }

    void copyContentsToMemory( const PixelBox& destination ) override;

private:
    void createSwapChain();
    void logSwapChain() const;
    void createSizeDependentResources();
    void resizeSwapChainBuffers() override;
    void applyFocusLost() override;

    bool isMinimisedWithoutFocus() const override { return true; }

    void logResize() const override { logMode( "ResizeFunc report:", false ); }

    D3D11Device& m_device;
    const DXGI_FORMAT m_depthFormat;
    D3D11Image m_backBuffer;
    D3D11TargetViews m_views;
};

} // namespace Ogre
