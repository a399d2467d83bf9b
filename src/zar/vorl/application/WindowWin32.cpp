#include <vorl/application/WindowWin32.h>

#include <utility>

#include <platform/win32/Window.h>

#include <vorl/base/WideText.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

using namespace Win32;

WindowWin32::Style WindowWin32::GetStyle( bool coversScreen )
{
    if ( coversScreen )
        return { WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN, WS_EX_APPWINDOW };
    return { WS_VISIBLE | WS_CLIPCHILDREN | WS_CAPTION | WS_SYSMENU | WS_MINIMIZEBOX,
        WS_EX_APPWINDOW | WS_EX_WINDOWEDGE };
}

void WindowWin32::PostDisplaySize( HWND window, const DisplaySize& size )
{
    UniquePtr<DisplaySize> record = MakeUnique<DisplaySize>( size );
    if ( PostMessageW( window, cDisplaySizeMessage, 0, reinterpret_cast<LPARAM>( record.get() ) ) )
        record.release();
}

void WindowWin32::Create( UtfStringView title, const DisplaySize& size, WNDPROC procedure )
{
    const auto [style, exStyle] = GetStyle( size.fullscreen || size.borderless );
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
