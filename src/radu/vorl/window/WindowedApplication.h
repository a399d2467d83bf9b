#pragma once

#include <vorl/application/ZizirApplication.h>

namespace Ogre
{
class DrawWindow;
class RenderBackend;
} // namespace Ogre

namespace Vorl
{

/// What a program draws with, and where.
struct RenderSettings
{
    UtfString renderSystem; ///< "dx12"; anything else is Direct3D 11
    int adapterIndex =
        -1; ///< counts only with the name; a card that does not fit both gives way to the default
    UtfString adapterName;
    UtfString display; ///< a part of its device name; empty for the first
};

/// The application with a window, a render system and whatever modules are linked: resources, sound, user
/// services, videos, the interface. All are there from Work to Shutdown. It tells the render window of focus and
/// size.
///
///     struct Game : WindowedApplication
///     {
///         void OnFrame( float ) override
///         {
///             GetRenderBackend().beginFrame();
///             ... record and execute ...
///             GetRenderWindow().swapBuffers( 1 );
///         }
///     };
class WindowedApplication : public ZizirApplication
{
public:
    explicit WindowedApplication( ApplicationDesc desc, RenderSettings settings = {} );
    ~WindowedApplication() override;

    /// Changes count until the application runs.
    RenderSettings& GetRenderSettings() { return m_settings; }

    Ogre::RenderBackend& GetRenderBackend() const { return *m_backend; }

    Ogre::DrawWindow& GetRenderWindow() const { return *m_renderWindow; }

protected:
    bool InitRenderSystem( Ogre::Root& root ) override;
    /// A program that holds contexts lets go of them first.
    void ShutdownRenderSystem() override;

    Win32::LRESULT HandleWindowMessage(
        Win32::HWND window, unsigned message, Win32::WPARAM wParam, Win32::LPARAM lParam ) override;

private:
    RenderSettings m_settings;
    std::unique_ptr<Ogre::RenderBackend> m_backend;
    Ogre::DrawWindow* m_renderWindow = nullptr;
};

} // namespace Vorl
