#include <vorl/platform/WindowScreenshot.h>

#include <memory>

#include <platform/win32/Graphics.h>
#include <platform/win32/Window.h>

#include <vorl/base/Vector.h>
#include <vorl/io/NativeFilePosix.h>

namespace Vorl
{

using namespace Win32;

namespace
{

/// Gives a handle back when it ends.
template<auto release>
struct Release
{
    template<class T>
    void operator()( T* handle ) const
    {
        release( handle );
    }
};

using Context = std::unique_ptr<DeviceContext, Release<&DeleteDC>>;
using BitmapHolder = std::unique_ptr<Bitmap, Release<&DeleteObject>>;

bool SaveBitmap( HBITMAP bitmap, int width, int height, UtfStringView path )
{
    BITMAPINFOHEADER header;
    header.biWidth = width;
    header.biHeight = height;
    Vector<char> pixels( std::size_t( width ) * std::size_t( height ) * 4 );
    if ( GetDIBits( bitmap, pixels.data(), header ) != height )
        return false;

    // The type "BM", the file's size, four bytes of nothing and where the pixels start.
    constexpr std::uint16_t cPixelStart = 54;
    const std::uint32_t size = std::uint32_t( pixels.size() ) + cPixelStart;
    const std::uint16_t fileHeader[] = {
        0x4D42, std::uint16_t( size ), std::uint16_t( size >> 16 ), 0, 0, cPixelStart, 0 };

    NativeFilePosix file;
    const auto write = [&file]( const void* data, std::size_t count )
    { return file.Write( data, std::int64_t( count ) ) == std::int64_t( count ); };
    return file.Open( path, FileMode::Create ) == 1 && write( fileHeader, sizeof( fileHeader ) ) &&
           write( &header, sizeof( header ) ) && write( pixels.data(), pixels.size() ) && file.Close() == 1;
}

} // namespace

bool SaveWindowScreenshot( HWND window, bool hasFocus, UtfStringView path )
{
    RECT client;
    if ( !hasFocus || IsIconic( window ) || !GetClientRect( window, &client ) )
        return false;
    const Context screenContext( GetDC( nullptr ) );
    const Context windowContext( GetDC( window ) );
    const Context memoryContext( CreateCompatibleDC( windowContext.get() ) );
    if ( !StretchBlt( windowContext.get(), 0, 0, client.right, client.bottom, screenContext.get(), 0, 0,
             GetSystemMetrics( SM_CXSCREEN ), GetSystemMetrics( SM_CYSCREEN ), SRCCOPY ) )
        return false;
    const BitmapHolder bitmap( CreateCompatibleBitmap( windowContext.get(), client.right, client.bottom ) );
    SelectObject( memoryContext.get(), bitmap.get() );
    return BitBlt(
               memoryContext.get(), 0, 0, client.right, client.bottom, windowContext.get(), 0, 0, SRCCOPY ) &&
           SaveBitmap( bitmap.get(), client.right, client.bottom, path );
}

} // namespace Vorl
