#include <platform/gpu/Presentation.h>

#include <algorithm>
#include <cstring>
#include <span>

#include <platform/gpu/vulkan/Memory.h>

namespace Gpu
{
namespace
{

constexpr std::uint32_t cColours = 0xFFFFFF;

std::uint32_t SwapRedAndBlue( std::uint32_t texel )
{
    return ( texel & 0xFF00 ) | ( texel & 0xFF ) << 16 | ( texel >> 16 & 0xFF );
}

/// A row of texels as those of the screen. Back buffers mostly have one of the first two kinds.
void Convert( DXGI_FORMAT format, const std::byte* row, std::span<std::uint32_t> pixels )
{
    const auto load = [row]( std::size_t index )
    {
        std::uint32_t texel;
        std::memcpy( &texel, row + index * sizeof( texel ), sizeof( texel ) );
        return texel;
    };
    switch ( format )
    {
    case DXGI_FORMAT_B8G8R8A8_UNORM:
    case DXGI_FORMAT_B8G8R8A8_UNORM_SRGB:
    case DXGI_FORMAT_B8G8R8X8_UNORM:
        for ( std::size_t index = 0; index < pixels.size(); ++index )
            pixels[index] = load( index ) & cColours;
        break;
    case DXGI_FORMAT_R8G8B8A8_UNORM:
    case DXGI_FORMAT_R8G8B8A8_UNORM_SRGB:
        for ( std::size_t index = 0; index < pixels.size(); ++index )
            pixels[index] = SwapRedAndBlue( load( index ) );
        break;
    default:
        for ( std::size_t index = 0; index < pixels.size(); ++index )
            WriteTexel( DXGI_FORMAT_B8G8R8X8_UNORM,
                ReadTexel( format, row + index * GetBlock( format ).bytes ),
                reinterpret_cast<std::byte*>( &( pixels[index] = 0 ) ) );
    }
}

} // namespace

void Show( Win32::HWND handle, const Picture& picture )
{
    Win32::Host& host = Win32::GetHost();
    const std::lock_guard lock( host.mutex );
    const auto window = host.windows.find( handle );
    if ( window == host.windows.end() )
        return;
    const Win32::RECT area = window->second.GetClientArea();
    const int left = std::max( area.left, 0 );
    const int right = std::min( area.right, host.screen.width );
    const std::uint64_t pitch = std::uint64_t( picture.width ) * GetBlock( picture.format ).bytes;
    std::vector<std::uint32_t> texels( picture.width );
    std::int64_t converted = -1;
    for ( int y = std::max( area.top, 0 ); y < std::min( area.bottom, host.screen.height ) && left < right;
          ++y )
    {
        const std::int64_t row =
            std::int64_t( y - area.top ) * picture.height / unsigned( area.bottom - area.top );
        if ( std::exchange( converted, row ) != row )
            Convert( picture.format, picture.memory->GetBytes() + std::uint64_t( row ) * pitch, texels );
        std::uint32_t* const pixels = &host.screen.At( 0, y );
        if ( unsigned( area.right - area.left ) == picture.width )
            std::copy_n( texels.begin() + ( left - area.left ), right - left, pixels + left );
        else
            for ( int x = left; x < right; ++x )
                pixels[x] = texels[std::uint64_t( x - area.left ) * picture.width /
                                   unsigned( area.right - area.left )];
    }
}

Win32::Bitmap ReadWindow( Win32::HWND handle )
{
    Win32::Host& host = Win32::GetHost();
    const std::lock_guard lock( host.mutex );
    const auto window = host.windows.find( handle );
    if ( window == host.windows.end() )
        return { 0, 0 };
    const Win32::RECT area = window->second.GetClientArea();
    const int left = std::clamp( area.left, 0, host.screen.width );
    const int top = std::clamp( area.top, 0, host.screen.height );
    Win32::Bitmap picture( std::clamp( area.right, left, host.screen.width ) - left,
        std::clamp( area.bottom, top, host.screen.height ) - top );
    for ( int y = 0; y < picture.height && picture.width > 0; ++y )
        std::copy_n( &host.screen.At( left, top + y ), picture.width, &picture.At( 0, y ) );
    return picture;
}

} // namespace Gpu
