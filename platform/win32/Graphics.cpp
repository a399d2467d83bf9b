#include <platform/win32/Graphics.h>

#include <algorithm>
#include <cstdlib>

#include <platform/win32/Host.h>

namespace Win32
{

struct DeviceContext
{
    Bitmap* bitmap = nullptr; ///< null in a context in memory until one is selected
    RECT area;                ///< the part of it that the context covers
};

namespace
{

/// The mean of the pixels of a rectangle.
std::uint32_t GetMean( Bitmap& bitmap, const RECT& area )
{
    std::uint64_t sums[3] = {};
    for ( int y = area.top; y < area.bottom; ++y )
        for ( int x = area.left; x < area.right; ++x )
            for ( int channel = 0; channel < 3; ++channel )
                sums[channel] += bitmap.At( x, y ) >> ( 8 * channel ) & 0xFF;
    const std::uint64_t count =
        std::uint64_t( area.right - area.left ) * std::uint64_t( area.bottom - area.top );
    return std::uint32_t( sums[0] / count | sums[1] / count << 8 | sums[2] / count << 16 );
}

/// Part `index` of `count` of a length that is cut as evenly as whole numbers allow; at least 1 long.
std::pair<int, int> GetPart( int length, int index, int count )
{
    const int start = int( std::int64_t( length ) * index / count );
    return { start, std::max( int( std::int64_t( length ) * ( index + 1 ) / count ), start + 1 ) };
}

/// The rectangle on the context's bitmap; empty when it does not lie in the context.
RECT Place( HDC context, int x, int y, int width, int height )
{
    const RECT& area = context->area;
    const RECT placed{ area.left + x, area.top + y, area.left + x + width, area.top + y + height };
    const bool inside = context->bitmap && x >= 0 && y >= 0 && width > 0 && height > 0 &&
                        placed.right <= area.right && placed.bottom <= area.bottom;
    return inside ? placed : RECT();
}

/// Calls a function with every pixel of the bitmap and its bytes in memory.
template<class Byte, class Function>
int ForEachPixel( Bitmap& bitmap, Byte* bits, const BITMAPINFOHEADER& header, Function&& function )
{
    if ( header.biWidth != bitmap.width || std::abs( header.biHeight ) != bitmap.height )
        return 0;
    const std::size_t bytes = header.biBitCount / 8;
    const std::size_t pitch = ( std::size_t( bitmap.width ) * bytes + 3 ) / 4 * 4;
    for ( int y = 0; y < bitmap.height; ++y )
    {
        Byte* row = bits + pitch * std::size_t( header.biHeight > 0 ? bitmap.height - 1 - y : y );
        for ( int x = 0; x < bitmap.width; ++x )
            function( bitmap.At( x, y ), row + std::size_t( x ) * bytes );
    }
    return bitmap.height;
}

} // namespace

HDC GetDC( HWND window )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    const auto found = host.windows.find( window );
    if ( window && found == host.windows.end() )
        return nullptr;
    return new DeviceContext{ &host.screen,
        window ? found->second.GetClientArea() : RECT{ 0, 0, host.screen.width, host.screen.height } };
}

bool ReleaseDC( HWND, HDC context )
{
    return DeleteDC( context );
}

HDC CreateCompatibleDC( HDC )
{
    return new DeviceContext;
}

bool DeleteDC( HDC context )
{
    delete context;
    return true;
}

HBITMAP CreateCompatibleBitmap( HDC, int width, int height )
{
    return new Bitmap( width, height );
}

bool DeleteObject( HBITMAP bitmap )
{
    delete bitmap;
    return true;
}

HBITMAP SelectObject( HDC context, HBITMAP bitmap )
{
    context->area = bitmap ? RECT{ 0, 0, bitmap->width, bitmap->height } : RECT();
    return std::exchange( context->bitmap, bitmap );
}

bool StretchBlt( HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
    int sourceWidth, int sourceHeight, unsigned )
{
    const std::lock_guard lock( GetHost().mutex );
    const RECT to = Place( target, x, y, width, height );
    const RECT from = Place( source, sourceX, sourceY, sourceWidth, sourceHeight );
    if ( to == RECT() || from == RECT() )
        return false;

    Bitmap result( width, height ); // the two may overlap
    for ( int row = 0; row < height; ++row )
    {
        const auto [top, bottom] = GetPart( sourceHeight, row, height );
        for ( int column = 0; column < width; ++column )
        {
            const auto [left, right] = GetPart( sourceWidth, column, width );
            result.At( column, row ) = GetMean(
                *source->bitmap, { from.left + left, from.top + top, from.left + right, from.top + bottom } );
        }
    }
    for ( int row = 0; row < height; ++row )
        std::copy_n( &result.At( 0, row ), width, &target->bitmap->At( to.left, to.top + row ) );
    return true;
}

bool BitBlt( HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
    unsigned operation )
{
    return StretchBlt( target, x, y, width, height, source, sourceX, sourceY, width, height, operation );
}

int GetDIBits( HBITMAP bitmap, void* bits, const BITMAPINFOHEADER& header )
{
    return ForEachPixel( *bitmap, static_cast<std::uint8_t*>( bits ), header,
        []( std::uint32_t pixel, std::uint8_t* bytes )
        {
            for ( int channel = 0; channel < 3; ++channel )
                bytes[channel] = std::uint8_t( pixel >> ( 8 * channel ) );
        } );
}

int SetDIBits( HBITMAP bitmap, const void* bits, const BITMAPINFOHEADER& header )
{
    return ForEachPixel( *bitmap, static_cast<const std::uint8_t*>( bits ), header,
        []( std::uint32_t& pixel, const std::uint8_t* bytes )
        { pixel = std::uint32_t( bytes[0] | bytes[1] << 8 | bytes[2] << 16 ); } );
}

} // namespace Win32
