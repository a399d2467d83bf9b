#include <vorl/application/WindowWin32.h>

#include <utility>

#include <platform/win32/Window.h>

#include <vorl/base/WideText.h>

namespace Vorl
{

using namespace Win32;

namespace
{
struct Style
{
    unsigned style;
    unsigned exStyle;
};

constexpr Style cPopup = { WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN, WS_EX_APPWINDOW };
constexpr Style cFramed = { WS_VISIBLE | WS_CLIPCHILDREN | WS_CAPTION | WS_SYSMENU | WS_MINIMIZEBOX,
    WS_EX_APPWINDOW | WS_EX_WINDOWEDGE };
} // namespace

void WindowWin32::Create( UtfStringView title, const DisplaySize& size, WNDPROC procedure )
{
    const auto [style, exStyle] = size.fullscreen || size.borderless ? cPopup : cFramed;
    RECT area{ 0, 0, size.width, size.height };
    AdjustWindowRectEx( &area, style, false, exStyle );
    const int width = area.right - area.left;
    const int height = area.bottom - area.top;
    handle = CreateWindowExW( exStyle, procedure, Utf8ToWide( title ).c_str(), style,
        ( GetSystemMetrics( SM_CXSCREEN ) - width ) / 2, ( GetSystemMetrics( SM_CYSCREEN ) - height ) / 2,
        width, height );
}

void WindowWin32::Destroy()
{
    if ( handle )
        DestroyWindow( std::exchange( handle, nullptr ) );
}

} // namespace Vorl
