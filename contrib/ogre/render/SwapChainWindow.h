#pragma once

#include <source_location>

#include <platform/dxgi/Dxgi.h>

#include <contrib/ogre/render/DrawTarget.h>

namespace Ogre
{

struct WindowDesc
{
    String name;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    bool fullScreen = false;
    bool borderless = false;
    Win32::HWND handle = nullptr;
    String preferredOutput;
};

/// What the windows of both render systems share: the display, size and mode, the place on the desktop, and gamma.
/// A derived class makes the swap chain, of getWidth by getHeight, with its views, and then calls applyWindowMode.
class SwapChainWindow : public DrawWindow
{
public:
    static constexpr DXGI_FORMAT cFormat = DXGI_FORMAT_R8G8B8A8_UNORM;

    /// Gives the display back.
    ~SwapChainWindow() override;

    void resize( std::uint32_t width, std::uint32_t height, bool fullScreen, bool borderless ) override;
    void setSize( std::uint32_t width, std::uint32_t height ) override;
    void notifyFocusGained() override;
    bool isVisible() const override;
    void setGamma( float gamma ) override;

protected:
    SwapChainWindow( const WindowDesc& desc, IDXGIAdapter& adapter );

    /// Brings the swap chain and its views to the window's size. The depth buffer of another size is gone by then.
    virtual void resizeSwapChainBuffers() = 0;

    /// Gives the system's window its style and place, and takes the display if that is wanted.
    virtual void applyWindowMode();

    /// Logs the mode and the size that resize has come to.
    virtual void logResize() const = 0;
    void logMode( const char* heading, bool tellWindowed ) const;

    bool isInFullscreenState() const;
    /// A failure is only logged.
    void setFullscreenState( bool fullScreen, std::source_location place = std::source_location::current() );
    void leaveFullscreenState( std::source_location place = std::source_location::current() );

    const Win32::HWND m_handle;
    const ComPtr<IDXGIOutput> m_output; ///< null on a card without any
    ComPtr<IDXGISwapChain> m_swapChain;

private:
    Win32::RECT getDesktop() const;
    /// Whether the size has changed.
    bool storeSize( std::uint32_t width, std::uint32_t height );
    bool storeMode( std::uint32_t width, std::uint32_t height, bool fullScreen, bool borderless );
    void postDisplaySize() const;
};

} // namespace Ogre
