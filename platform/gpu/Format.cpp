#include <platform/gpu/Format.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>

namespace Gpu
{
namespace
{

/// The formats of one size stand together in their enumeration.
struct Family
{
    DXGI_FORMAT last;
    Block block;
};

constexpr Family cFamilies[] = { { DXGI_FORMAT_UNKNOWN, {} }, { DXGI_FORMAT_R32G32B32A32_SINT, { 16 } },
    { DXGI_FORMAT_R32G32B32_SINT, { 12 } }, { DXGI_FORMAT_X32_TYPELESS_G8X24_UINT, { 8 } },
    { DXGI_FORMAT_X24_TYPELESS_G8_UINT, { 4 } }, { DXGI_FORMAT_R16_SINT, { 2 } },
    { DXGI_FORMAT_A8_UNORM, { 1 } }, { DXGI_FORMAT_G8R8_G8B8_UNORM, {} },
    { DXGI_FORMAT_BC1_UNORM_SRGB, { 8, 4 } }, { DXGI_FORMAT_BC3_UNORM_SRGB, { 16, 4 } },
    { DXGI_FORMAT_BC4_SNORM, { 8, 4 } }, { DXGI_FORMAT_BC5_SNORM, { 16, 4 } },
    { DXGI_FORMAT_B5G5R5A1_UNORM, { 2 } }, { DXGI_FORMAT_B8G8R8X8_UNORM_SRGB, { 4 } },
    { DXGI_FORMAT_BC7_UNORM_SRGB, { 16, 4 } }, { DXGI_FORMAT_A8P8, {} },
    { DXGI_FORMAT_B4G4R4A4_UNORM, { 2 } } };

enum Number
{
    Fraction,
    Whole,
    Float
};

struct Channel
{
    unsigned first = 0; ///< bit
    unsigned bits = 0;
    Number number = Fraction;
};

struct Layout
{
    DXGI_FORMAT format;
    std::array<Channel, 4> channels;
};

/// Channels of one kind that follow each other.
constexpr std::array<Channel, 4> Even( unsigned count, unsigned bits, Number number )
{
    std::array<Channel, 4> channels;
    for ( unsigned index = 0; index < count; ++index )
        channels[index] = { index * bits, bits, number };
    return channels;
}

// clang-format off
constexpr Layout cLayouts[] = {
    { DXGI_FORMAT_R8G8B8A8_UNORM, Even( 4, 8, Fraction ) },
    { DXGI_FORMAT_R8G8B8A8_UNORM_SRGB, Even( 4, 8, Fraction ) },
    { DXGI_FORMAT_B8G8R8A8_UNORM, { { { 16, 8 }, { 8, 8 }, { 0, 8 }, { 24, 8 } } } },
    { DXGI_FORMAT_B8G8R8A8_UNORM_SRGB, { { { 16, 8 }, { 8, 8 }, { 0, 8 }, { 24, 8 } } } },
    { DXGI_FORMAT_B8G8R8X8_UNORM, { { { 16, 8 }, { 8, 8 }, { 0, 8 } } } },
    { DXGI_FORMAT_R32G32B32A32_FLOAT, Even( 4, 32, Float ) },
    { DXGI_FORMAT_R32G32B32_FLOAT, Even( 3, 32, Float ) },
    { DXGI_FORMAT_R32G32_FLOAT, Even( 2, 32, Float ) },
    { DXGI_FORMAT_R32_FLOAT, Even( 1, 32, Float ) },
    { DXGI_FORMAT_R32_UINT, Even( 1, 32, Whole ) },
    { DXGI_FORMAT_R16G16B16A16_FLOAT, Even( 4, 16, Float ) },
    { DXGI_FORMAT_R16G16B16A16_UNORM, Even( 4, 16, Fraction ) },
    { DXGI_FORMAT_R16G16_FLOAT, Even( 2, 16, Float ) },
    { DXGI_FORMAT_R16G16_UNORM, Even( 2, 16, Fraction ) },
    { DXGI_FORMAT_R16_FLOAT, Even( 1, 16, Float ) },
    { DXGI_FORMAT_R16_UNORM, Even( 1, 16, Fraction ) },
    { DXGI_FORMAT_R8G8_UNORM, Even( 2, 8, Fraction ) },
    { DXGI_FORMAT_R8_UNORM, Even( 1, 8, Fraction ) },
    { DXGI_FORMAT_R8_UINT, Even( 1, 8, Whole ) },
    { DXGI_FORMAT_A8_UNORM, { { {}, {}, {}, { 0, 8 } } } },
    { DXGI_FORMAT_R10G10B10A2_UNORM, { { { 0, 10 }, { 10, 10 }, { 20, 10 }, { 30, 2 } } } },
    { DXGI_FORMAT_R11G11B10_FLOAT, { { { 0, 11, Float }, { 11, 11, Float }, { 22, 10, Float } } } },
    { DXGI_FORMAT_B5G6R5_UNORM, { { { 11, 5 }, { 5, 6 }, { 0, 5 } } } },
    { DXGI_FORMAT_B5G5R5A1_UNORM, { { { 10, 5 }, { 5, 5 }, { 0, 5 }, { 15, 1 } } } },
    { DXGI_FORMAT_B4G4R4A4_UNORM, { { { 8, 4 }, { 4, 4 }, { 0, 4 }, { 12, 4 } } } },
    { DXGI_FORMAT_D16_UNORM, Even( 1, 16, Fraction ) },
    { DXGI_FORMAT_D32_FLOAT, Even( 1, 32, Float ) },
    { DXGI_FORMAT_D24_UNORM_S8_UINT, { { { 0, 24 }, { 24, 8, Whole } } } },
    { DXGI_FORMAT_D32_FLOAT_S8X24_UINT, { { { 0, 32, Float }, { 32, 8, Whole } } } },
};
// clang-format on

__extension__ using Bits = unsigned __int128;
__extension__ using Half = _Float16;

const Layout* FindLayout( DXGI_FORMAT format )
{
    const auto found = std::ranges::find( cLayouts, format, &Layout::format );
    return found == std::end( cLayouts ) ? nullptr : found;
}

std::uint32_t GetMask( const Channel& channel )
{
    return std::uint32_t( ( std::uint64_t( 1 ) << channel.bits ) - 1 );
}

// Floats of 10 and 11 bits are halves without a sign and without their last digits.
constexpr unsigned cUnsignedHalfBits = 15;

std::uint32_t Encode( const Channel& channel, float value )
{
    const double most = GetMask( channel );
    if ( channel.number != Float )
        return std::uint32_t(
            std::fmin( std::fmax( channel.number == Fraction ? value * most : value, 0.0 ), most ) + 0.5 );
    if ( channel.bits == 32 )
        return std::bit_cast<std::uint32_t>( value );
    if ( channel.bits == 16 )
        return std::bit_cast<std::uint16_t>( Half( value ) );
    return std::bit_cast<std::uint16_t>( Half( value > 0 ? value : 0 ) ) >>
           ( cUnsignedHalfBits - channel.bits );
}

float Decode( const Channel& channel, std::uint32_t bits )
{
    if ( channel.number != Float )
        return channel.number == Fraction ? float( double( bits ) / GetMask( channel ) ) : float( bits );
    if ( channel.bits == 32 )
        return std::bit_cast<float>( bits );
    return float( std::bit_cast<Half>(
        std::uint16_t( channel.bits == 16 ? bits : bits << ( cUnsignedHalfBits - channel.bits ) ) ) );
}

} // namespace

Block GetBlock( DXGI_FORMAT format )
{
    const auto family = std::ranges::lower_bound( cFamilies, format, {}, &Family::last );
    return family == std::end( cFamilies ) ? Block() : family->block;
}

bool HasColours( DXGI_FORMAT format )
{
    return FindLayout( format ) != nullptr;
}

void WriteTexel( DXGI_FORMAT format, const Colour& colour, std::byte* texel, unsigned channels )
{
    const unsigned size = GetBlock( format ).bytes;
    Bits bits = 0;
    std::memcpy( &bits, texel, size );
    for ( unsigned index = 0; const Channel& channel : FindLayout( format )->channels )
    {
        if ( channel.bits && channels >> index & 1 )
            bits = ( bits & ~( Bits( GetMask( channel ) ) << channel.first ) ) |
                   Bits( Encode( channel, colour[index] ) ) << channel.first;
        ++index;
    }
    std::memcpy( texel, &bits, size );
}

Colour ReadTexel( DXGI_FORMAT format, const std::byte* texel )
{
    Bits bits = 0;
    std::memcpy( &bits, texel, GetBlock( format ).bytes );
    Colour colour{ 0, 0, 0, 1 };
    for ( unsigned index = 0; const Channel& channel : FindLayout( format )->channels )
    {
        if ( channel.bits )
            colour[index] = Decode( channel, std::uint32_t( bits >> channel.first ) & GetMask( channel ) );
        ++index;
    }
    return colour;
}

} // namespace Gpu
