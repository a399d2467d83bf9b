#pragma once

#include <contrib/ogre/d3d12/D3D12Targets.h>
#include <contrib/ogre/render/SwapChainWindow.h>

namespace Ogre
{

class RenderBackend;

/// A window with two back buffers. Showing one waits until the card is done with the other, so the program is at most
/// one frame ahead.
class D3D12RenderWindow final : public SwapChainWindow
{
public:
    D3D12RenderWindow( RenderBackend& backend, D3D12Gpu& gpu, const WindowDesc& desc );
    ~D3D12RenderWindow() override;

    /// The back buffer that is shown next.
    const D3D12Surface& getSurface() const { return m_buffers[m_frameIndex].surface; }

    void swapBuffers( std::uint8_t syncInterval ) override;
    void waitForGpu() override;
    void copyContentsToMemory( const PixelBox& destination ) override;

private:
    struct BackBuffer
    {
        D3D12ResourcePtr resource;
        D3D12Surface surface;
        UINT64 fenceValue = 0; ///< after it was last shown
    };

    void applyWindowMode() override;
    void applyFocusLost() override;
    void applyFocusGained() override;
    void resizeSwapChainBuffers() override;

    void logResize() const override { logMode( "RenderWindow resize:", true ); }

    void releaseBackBuffers();
    UINT getSwapChainFlags() const;

    RenderBackend& m_backend;
    D3D12Gpu& m_gpu;
    ComPtr<IDXGISwapChain3> m_flipChain;
    std::array<BackBuffer, 2> m_buffers;
    UINT m_frameIndex = 0;
    bool m_focusLost = false;
};

} // namespace Ogre
