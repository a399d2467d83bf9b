#pragma once

#include <platform/win32/Types.h>

namespace Win32
{

/// The keys that the engine knows by name; letters and digits have the codes of their capitals.
enum VirtualKey : unsigned
{
    VK_LBUTTON = 0x01,
    VK_RBUTTON = 0x02,
    VK_MBUTTON = 0x04,
    VK_XBUTTON1 = 0x05,
    VK_XBUTTON2 = 0x06,
    VK_BACK = 0x08,
    VK_TAB = 0x09,
    VK_RETURN = 0x0D,
    VK_SHIFT = 0x10,
    VK_CONTROL = 0x11,
    VK_MENU = 0x12,
    VK_ESCAPE = 0x1B,
    VK_SPACE = 0x20,
    VK_PRIOR = 0x21,
    VK_NEXT = 0x22,
    VK_END = 0x23,
    VK_HOME = 0x24,
    VK_LEFT = 0x25,
    VK_UP = 0x26,
    VK_RIGHT = 0x27,
    VK_DOWN = 0x28,
    VK_DELETE = 0x2E,
    VK_F10 = 0x79,
    VK_LSHIFT = 0xA0,
    VK_RSHIFT = 0xA1,
    VK_LCONTROL = 0xA2,
    VK_RCONTROL = 0xA3,
    VK_LMENU = 0xA4,
    VK_RMENU = 0xA5,
    VK_PROCESSKEY = 0xE5
};

/// The top bit tells whether the key was down when the last message was taken from the queue.
std::int16_t GetKeyState( int key );

/// The top bit tells whether the key is down now.
std::int16_t GetAsyncKeyState( int key );

/// The key behind the last VK_PROCESSKEY.
unsigned ImmGetVirtualKey( HWND window );

} // namespace Win32
