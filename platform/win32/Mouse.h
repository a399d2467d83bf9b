#pragma once

#include <platform/win32/Graphics.h>

namespace Win32
{

/// The system's cursors.
enum CursorName : unsigned
{
    IDC_ARROW = 32512,
    IDC_IBEAM = 32513,
    IDC_SIZENWSE = 32642,
    IDC_SIZENESW = 32643,
    IDC_SIZEWE = 32644,
    IDC_SIZENS = 32645,
    IDC_SIZEALL = 32646,
    IDC_HAND = 32649
};

enum TrackMouseFlag : unsigned
{
    TME_HOVER = 0x01,
    TME_LEAVE = 0x02,
    TME_NONCLIENT = 0x10
};

inline constexpr unsigned HOVER_DEFAULT = 0xFFFFFFFF;

/// The high half of the first parameter of WM_XBUTTONDOWN and WM_XBUTTONUP.
enum ExtraButton : unsigned
{
    XBUTTON1 = 1,
    XBUTTON2 = 2
};

struct TRACKMOUSEEVENT
{
    unsigned dwFlags = 0;
    HWND hwndTrack = nullptr;
    unsigned dwHoverTime = HOVER_DEFAULT;
};

struct ICONINFO
{
    bool fIcon = false; ///< false makes a cursor
    int xHotspot = 0;
    int yHotspot = 0;
    HBITMAP hbmMask = nullptr;
    HBITMAP hbmColor = nullptr;
};

HCURSOR LoadCursorW( CursorName name );

/// Null when the file cannot be read.
HCURSOR LoadCursorFromFileA( const char* path );
HCURSOR CreateIconIndirect( const ICONINFO* info );

/// Shows a cursor, or none for null; answers the one before.
HCURSOR SetCursor( HCURSOR cursor );

/// Moves the cursor, which the window below it hears of as of any other move.
bool SetCursorPos( int x, int y );

/// Keeps the cursor inside a rectangle of the screen; null lets it go.
bool ClipCursor( const RECT* rectangle );

/// Sends all mouse messages to one window.
HWND SetCapture( HWND window );
bool ReleaseCapture();

/// Asks for one WM_MOUSELEAVE when the cursor leaves the window.
bool TrackMouseEvent( TRACKMOUSEEVENT* request );

} // namespace Win32
