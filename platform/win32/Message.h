#pragma once

#include <platform/win32/Types.h>

namespace Win32
{

enum MessageNumber : unsigned
{
    WM_CREATE = 0x0001,
    WM_DESTROY = 0x0002,
    WM_SIZE = 0x0005,
    WM_SETFOCUS = 0x0007,
    WM_KILLFOCUS = 0x0008,
    WM_CLOSE = 0x0010,
    WM_QUIT = 0x0012,
    WM_SETCURSOR = 0x0020,
    WM_WINDOWPOSCHANGED = 0x0047,
    WM_KEYDOWN = 0x0100,
    WM_KEYUP = 0x0101,
    WM_CHAR = 0x0102,
    WM_DEADCHAR = 0x0103,
    WM_SYSKEYDOWN = 0x0104,
    WM_SYSKEYUP = 0x0105,
    WM_SYSCHAR = 0x0106,
    WM_SYSCOMMAND = 0x0112,
    WM_MOUSEMOVE = 0x0200,
    WM_LBUTTONDOWN = 0x0201,
    WM_LBUTTONUP = 0x0202,
    WM_LBUTTONDBLCLK = 0x0203,
    WM_RBUTTONDOWN = 0x0204,
    WM_RBUTTONUP = 0x0205,
    WM_MBUTTONDOWN = 0x0207,
    WM_MBUTTONUP = 0x0208,
    WM_MOUSEWHEEL = 0x020A,
    WM_XBUTTONDOWN = 0x020B,
    WM_XBUTTONUP = 0x020C,
    WM_MOVING = 0x0216,
    WM_DEVICECHANGE = 0x0219,
    WM_EXITSIZEMOVE = 0x0232,
    WM_NCMOUSEHOVER = 0x02A0,
    WM_MOUSEHOVER = 0x02A1,
    WM_NCMOUSELEAVE = 0x02A2,
    WM_MOUSELEAVE = 0x02A3,
    WM_USER = 0x0400 ///< from here on the numbers are the program's own
};

/// What WM_SYSCOMMAND asks for.
enum SystemCommand : unsigned
{
    SC_KEYMENU = 0xF100,
    SC_SCREENSAVE = 0xF140,
    SC_MONITORPOWER = 0xF170
};

struct MSG
{
    HWND hwnd = nullptr;
    unsigned message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
};

/// Two 16-bit numbers as one message parameter, and back, with their signs.
constexpr LPARAM MAKELPARAM( int low, int high )
{
    return LPARAM( std::uint32_t( std::uint16_t( low ) ) | std::uint32_t( std::uint16_t( high ) ) << 16 );
}

constexpr int GET_X_LPARAM( LPARAM value )
{
    return std::int16_t( value & 0xFFFF );
}

constexpr int GET_Y_LPARAM( LPARAM value )
{
    return std::int16_t( value >> 16 & 0xFFFF );
}

/// Appends a message to the queue, from any thread. Answers false when there is no such window.
bool PostMessageW( HWND window, unsigned message, WPARAM wParam, LPARAM lParam );

/// Asks the message loop to end, once it has seen all other messages.
void PostQuitMessage( int exitCode );

/// Takes the next message from the queue; answers false when there is none.
bool PeekMessageW( MSG* message );

/// Hands a message to its window and answers what the window does.
LRESULT DispatchMessageW( const MSG* message );

/// Lets the character of a pressed key follow as a message of its own.
bool TranslateMessage( const MSG* message );

/// What a window does with the messages that it leaves.
LRESULT DefWindowProcW( HWND window, unsigned message, WPARAM wParam, LPARAM lParam );

} // namespace Win32
