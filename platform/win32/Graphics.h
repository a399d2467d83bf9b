#pragma once

#include <platform/win32/Types.h>

namespace Win32
{

/// What can be drawn on and copied from: the screen, a window's client area, or the bitmap selected into a
/// context in memory.
using HDC = struct DeviceContext*;
using HBITMAP = struct Bitmap*;

inline constexpr unsigned SRCCOPY = 0x00CC0020;
inline constexpr unsigned BI_RGB = 0;

/// How pixels lie in memory: rows of blue, green, red and, with 32 bits, a fourth byte, each row padded to a
/// multiple of four bytes; from the bottom row up, or with a negative height from the top down.
struct BITMAPINFOHEADER
{
    std::uint32_t biSize = 40;
    std::int32_t biWidth = 0;
    std::int32_t biHeight = 0;
    std::uint16_t biPlanes = 1;
    std::uint16_t biBitCount = 32; ///< 24 or 32
    std::uint32_t biCompression = BI_RGB;
    std::uint32_t biSizeImage = 0;
    std::int32_t biXPelsPerMeter = 0;
    std::int32_t biYPelsPerMeter = 0;
    std::uint32_t biClrUsed = 0;
    std::uint32_t biClrImportant = 0;
};

static_assert( sizeof( BITMAPINFOHEADER ) == 40 );

/// The context of a window's client area, or of the whole screen for null.
HDC GetDC( HWND window );
bool ReleaseDC( HWND window, HDC context );

HDC CreateCompatibleDC( HDC context );
bool DeleteDC( HDC context );

HBITMAP CreateCompatibleBitmap( HDC context, int width, int height );
bool DeleteObject( HBITMAP bitmap );

/// Lets a context in memory draw on a bitmap; answers the one before.
HBITMAP SelectObject( HDC context, HBITMAP bitmap );

/// Copies a rectangle and fits it to the size of the other; where it shrinks, a pixel is the mean of those it
/// stands for. False when a rectangle is empty or leaves its context.
bool StretchBlt( HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
    int sourceWidth, int sourceHeight, unsigned operation );
bool BitBlt( HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
    unsigned operation );

/// Copy all rows of a bitmap to memory, or from there; the header tells how they lie there. They answer the
/// number of rows, 0 when the sizes differ.
int GetDIBits( HBITMAP bitmap, void* bits, const BITMAPINFOHEADER& header );
int SetDIBits( HBITMAP bitmap, const void* bits, const BITMAPINFOHEADER& header );

} // namespace Win32
