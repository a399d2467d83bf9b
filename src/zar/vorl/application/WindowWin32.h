#pragma once

#include <platform/win32/Message.h>

#include <vorl/application/DisplaySize.h>
#include <vorl/base/StringHash.h>

namespace Vorl
{

/// The application's window.
struct WindowWin32
{
    struct Style
    {
        unsigned style;
        unsigned exStyle;
    };

    /// The window of the render system has a new size; the second parameter is a DisplaySize of the receiver's.
    static constexpr unsigned cDisplaySizeMessage = Win32::WM_USER + 1;
    /// The window of the render system wants the window placed, which only this thread may do.
    static constexpr unsigned cPlaceMessage = Win32::WM_USER + 2;
    /// A developer's box has opened or is gone, on another thread.
    static constexpr unsigned cBoxMessage = Win32::WM_USER + 3;

    static Style GetStyle( bool coversScreen );
    static void PostDisplaySize( Win32::HWND window, const DisplaySize& size );

    Win32::HWND handle = nullptr; ///< null until it is made
    bool hasFocus = false;

    /// Makes it with a client area of that size, in the middle of the screen. One that covers the screen has
    /// no frame.
    void Create( UtfStringView title, const DisplaySize& size,
        Win32::LRESULT ( *procedure )( Win32::HWND, unsigned, Win32::WPARAM, Win32::LPARAM ) );
    void Destroy();
};

} // namespace Vorl
