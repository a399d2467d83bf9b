#pragma once

#include <thread>

#include <vorl/application/ApplicationAbstract.h>
#include <vorl/application/WindowWin32.h>

namespace Vorl
{

class CrashHandler;

/// The application with a window, the messages of the system and reports of its crashes.
class ApplicationWin32 : public ApplicationAbstract
{
public:
    explicit ApplicationWin32( ApplicationDesc desc );
    ~ApplicationWin32() override;

    bool Initialize( Vector<UtfString> arguments ) override;

    /// First starts the platform: the game runtime in a package, otherwise Steam unless `disable_steam` is set.
    /// When Steam does not start, the application exits with a failure.
    void InitPlatformServices() override;

    const WindowWin32& GetWindow() const { return m_window; }

protected:
    /// Makes the window; a program without one never calls it.
    void CreateAppWindow( UtfStringView title );

    /// The window has another size, or covers the screen in another way.
    virtual void OnDisplaySize( const DisplaySize& size );

    bool HandleMessage() override;
    virtual Win32::LRESULT HandleWindowMessage(
        Win32::HWND window, unsigned message, Win32::WPARAM wParam, Win32::LPARAM lParam );

private:
    static Win32::LRESULT WindowProcedure(
        Win32::HWND window, unsigned message, Win32::WPARAM wParam, Win32::LPARAM lParam );

    static const char* OwnDeveloperBox( bool isOpen );

    /// Minimises a full-screen window while any developer's box is open.
    void MakeRoomForBoxes();

    UniquePtr<CrashHandler> m_crashHandler;
    WindowWin32 m_window;
    const std::thread::id m_thread = std::this_thread::get_id(); ///< the only one that changes the window
    bool m_hasMadeRoom = false;
};

} // namespace Vorl
