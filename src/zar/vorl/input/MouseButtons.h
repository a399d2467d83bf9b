#pragma once

#include <platform/win32/Keyboard.h>
#include <platform/win32/Message.h>
#include <platform/win32/Mouse.h>

#include <vorl/input/InputCodes.h>

namespace Vorl
{

/// How the window system tells of a button of the mouse.
struct MouseButton
{
    InputCode code;
    Win32::VirtualKey virtualKey;
    unsigned down;
    unsigned up;
};

inline constexpr MouseButton cMouseButtons[] = {
    { MOUSE_RIGHT, Win32::VK_RBUTTON, Win32::WM_RBUTTONDOWN, Win32::WM_RBUTTONUP },
    { MOUSE_LEFT, Win32::VK_LBUTTON, Win32::WM_LBUTTONDOWN, Win32::WM_LBUTTONUP },
    { MOUSE_MIDDLE, Win32::VK_MBUTTON, Win32::WM_MBUTTONDOWN, Win32::WM_MBUTTONUP },
    { MOUSE_EXTRA1, Win32::VK_XBUTTON1, Win32::WM_XBUTTONDOWN, Win32::WM_XBUTTONUP },
    { MOUSE_EXTRA2, Win32::VK_XBUTTON2, Win32::WM_XBUTTONDOWN, Win32::WM_XBUTTONUP },
};

/// The button that a message presses or releases, or null.
constexpr const MouseButton* FindMouseButton( unsigned message, Win32::WPARAM wParam )
{
    const bool isFirstExtra = std::uint16_t( wParam >> 16 ) == Win32::XBUTTON1;
    for ( const MouseButton& button : cMouseButtons )
        if ( ( message == button.down || message == button.up ) &&
             ( button.code != MOUSE_EXTRA1 || isFirstExtra ) )
            return &button;
    return nullptr;
}

} // namespace Vorl
