#pragma once

#include <mutex>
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
/// A derived class makes the swap chain, of getWidth by getHeight, with its views, and then calls placeOnDesktop and
/// applyWindowMode.
class SwapChainWindow : public DrawWindow
{
public:
    static constexpr DXGI_FORMAT cFormat = DXGI_FORMAT_R8G8B8A8_UNORM;

    /// Gives the display back.
    ~SwapChainWindow() override;

    void resize( std::uint32_t width, std::uint32_t height, bool fullScreen, bool borderless ) override;
    void setSize( std::uint32_t width, std::uint32_t height ) override;
    void notifyFocusLost() override;
    void notifyFocusGained() override;
    void placeOnDesktop() override;
    void applyWishes() override;
    bool isVisible() const override;
    void setGamma( float gamma ) override;

protected:
    SwapChainWindow( const WindowDesc& desc, IDXGIAdapter& adapter );

    /// Brings the swap chain and its views to the window's size. The depth buffer of another size is gone by then.
    virtual void resizeSwapChainBuffers() = 0;

    /// Takes the display or gives it back, as the mode wants it.
    virtual void applyWindowMode();

    virtual void applyFocusLost() = 0;
    virtual void applyFocusGained();

    /// What placeOnDesktop does for a window that has lost the focus, and with it the display.
    virtual bool isMinimisedWithoutFocus() const { return false; }

    /// Tells the thread that handles the window's messages.
    void requestPlacement();

    /// Goes on without the display, unless the focus has changed since: it may be back already.
    void noteLostDisplay();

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
    struct Mode
    {
        std::uint32_t width = 0;
        std::uint32_t height = 0;
        bool fullScreen = false;
        bool borderless = false;
    };

    /// The latest, and which of them have come since the last frame began.
    struct Wishes
    {
        Mode mode;
        bool focused = true;
        bool hasNewMode = false;
        bool hasNewSize = false;
        bool hasNewFocus = false;
    };

    void noteFocus( bool focused );

    Mode getMode() const { return { getWidth(), getHeight(), m_fullScreen, m_borderless }; }

    Win32::RECT getDesktop() const;
    /// Whether the size has changed.
    bool storeSize( std::uint32_t width, std::uint32_t height );
    bool storeMode( const Mode& mode );

    std::mutex m_wishMutex;
    Wishes m_wishes;
    Mode m_placedMode; ///< for placeOnDesktop
};

} // namespace Ogre
