#pragma once

#include <platform/win32/Types.h>

namespace Win32
{

enum WindowStyle : unsigned
{
    WS_POPUP = 0x80000000,
    WS_VISIBLE = 0x10000000,
    WS_CLIPCHILDREN = 0x02000000,
    WS_CAPTION = 0x00C00000,
    WS_SYSMENU = 0x00080000,
    WS_MINIMIZEBOX = 0x00020000
};

enum ExtendedWindowStyle : unsigned
{
    WS_EX_WINDOWEDGE = 0x00000100,
    WS_EX_APPWINDOW = 0x00040000
};

/// How ShowWindow shows it.
enum ShowCommand
{
    SW_RESTORE = 9,
    SW_FORCEMINIMIZE = 11
};

/// The first parameter of WM_SIZE.
enum SizeKind : unsigned
{
    SIZE_RESTORED = 0,
    SIZE_MINIMIZED = 1
};

/// What SetWindowLongW changes.
enum WindowLong
{
    GWL_EXSTYLE = -20,
    GWL_STYLE = -16
};

enum WindowPositionFlag : unsigned
{
    SWP_FRAMECHANGED = 0x0020
};

enum SystemMetric
{
    SM_CXSCREEN = 0,
    SM_CYSCREEN = 1
};

struct WINDOWINFO
{
    RECT rcWindow; ///< in screen pixels, as the next
    RECT rcClient;
    unsigned dwStyle = 0;
    unsigned dwExStyle = 0;
};

/// The second parameter of WM_WINDOWPOSCHANGED points to it.
struct WINDOWPOS
{
    int x = 0;
    int y = 0;
    int cx = 0;
    int cy = 0;
};

using WNDPROC = LRESULT ( * )( HWND window, unsigned message, WPARAM wParam, LPARAM lParam );

/// Makes a window of the given outer size. The procedure gets WM_CREATE first, and for a visible window its
/// size and the focus.
HWND CreateWindowExW( unsigned exStyle, WNDPROC procedure, const char16_t* title, unsigned style, int x,
    int y, int width, int height );
bool DestroyWindow( HWND window );

bool ShowWindow( HWND window, ShowCommand command );
bool IsIconic( HWND window );
HWND SetFocus( HWND window );

unsigned SetWindowLongW( HWND window, WindowLong index, unsigned value );
bool SetWindowPos( HWND window, HWND insertAfter, int x, int y, int width, int height, unsigned flags );

/// Grows a client rectangle to the window around it.
bool AdjustWindowRectEx( RECT* rectangle, unsigned style, bool menu, unsigned exStyle );

/// The client area; its corner is always (0, 0).
bool GetClientRect( HWND window, RECT* rectangle );
bool ClientToScreen( HWND window, POINT* point );
bool GetWindowInfo( HWND window, WINDOWINFO* info );

int GetSystemMetrics( SystemMetric index );

} // namespace Win32
