#pragma once

#include <cstdint>

/// The part of the window system that the engine calls, under the names it has there. Everything works on a
/// desktop in memory, which tests and tools drive through GetHost (Host.h). It stands in a namespace because
/// other packaged headers define some of the same names in their own way.
namespace Win32
{

/// A window's handle is a number that fits into 32 bits, so that it can be passed on as text.
using HWND = struct WindowHandle*;
using HCURSOR = const struct Cursor*;

using WPARAM = std::uint64_t;
using LPARAM = std::int64_t;
using LRESULT = std::int64_t;

struct POINT
{
    int x = 0;
    int y = 0;

    bool operator==( const POINT& ) const = default;
};

struct RECT
{
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;

    bool operator==( const RECT& ) const = default;
};

} // namespace Win32
