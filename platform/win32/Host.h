#pragma once

#include <array>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include <platform/win32/Message.h>
#include <platform/win32/Mouse.h>
#include <platform/win32/Window.h>

namespace Win32
{

struct Bitmap
{
    int width = 0;
    int height = 0;
    std::vector<std::uint32_t> pixels; ///< from the top row down, each 0xRRGGBB

    Bitmap( int width, int height );

    std::uint32_t& At( int x, int y )
    {
        return pixels[std::size_t( y ) * std::size_t( width ) + std::size_t( x )];
    }
};

/// Where a cursor comes from: the system, a file or an image.
struct Cursor
{
    unsigned name = 0;
    std::string path;
    POINT hotSpot;
    std::optional<Bitmap> mask;
    std::optional<Bitmap> image;
};

/// A message that waits, and the key whose state it changes when the program takes it.
struct QueuedMessage : MSG
{
    unsigned key = 0;
    bool down = false;
};

/// The desktop behind the calls. Its user is a test, or a person at a real one that platform/desktop ties to it.
/// Both act through the functions, and set and read the members:
///
///     Host& host = GetHost();
///     host.Reset();
///     ...
///     host.PressKey( 'A' );
///     EXPECT_EQ( host.cursor, nullptr );
struct Host
{
    struct Window
    {
        WNDPROC procedure = nullptr;
        std::u16string title;
        unsigned style = 0;
        unsigned exStyle = 0;
        RECT outside; ///< in screen pixels
        bool minimized = false;

        /// In screen pixels; empty while minimized.
        RECT GetClientArea() const;
    };

    struct Monitor
    {
        std::wstring deviceName = L"\\\\.\\DISPLAY1";
        std::optional<std::wstring> friendlyName = L"Plain Monitor"; ///< none: no active path leads to it
        RECT area{ 0, 0, 1920, 1080 };
        unsigned frequency = 60;
        bool primary = true;
    };

    /// Press or release a key or a mouse button. The message goes to the window with the focus, that of a
    /// button to the one under the mouse.
    void PressKey( unsigned key );
    void ReleaseKey( unsigned key );

    /// Moves the mouse to a place of the screen; the window there gets the message.
    void MoveMouse( int x, int y );

    /// Forgets everything that happened on the desktop.
    void Reset();

    /// The window that gets the mouse's messages, or null.
    HWND FindWindowUnderMouse() const;

    /// Held by every call while it works on the members, never while a window's procedure runs.
    std::recursive_mutex mutex;

    std::map<HWND, Window> windows;
    HWND focus = nullptr;
    Bitmap screen{ 1920, 1080 };
    std::vector<Monitor> monitors = std::vector<Monitor>( 1 ); ///< their handles come from GetMonitorHandle

    std::deque<QueuedMessage> messages;
    std::optional<int> exitCode; ///< of the WM_QUIT to come
    std::array<bool, 256> keysDown{};
    std::array<bool, 256> keysSeen{}; ///< as of the last message taken
    unsigned processedKey = 0;        ///< what ImmGetVirtualKey answers

    POINT mouse;
    HWND capture = nullptr;
    HWND leaveWatcher = nullptr; ///< wants to hear when the mouse leaves it
    HCURSOR cursor = nullptr;
    std::optional<RECT> cursorClip;

    std::optional<std::string> clipboardText;
    bool clipboardTaken = false; ///< by this program or another

    /// Called whenever the program looks for a message and none waits: now what a real user has done can be brought
    /// here, and what the program has done there. Keeps its place in a reset.
    void ( *follow )() = nullptr;
    bool typesText = true; ///< pressed keys type what stands on a plain keyboard; else somebody posts WM_CHAR
};

Host& GetHost();

} // namespace Win32
