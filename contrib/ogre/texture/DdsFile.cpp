#include <contrib/ogre/texture/DdsFile.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <stdexcept>

namespace Vorl
{

namespace
{

constexpr std::string_view cMagic = "DDS ";

constexpr std::uint32_t Code( const char ( &text )[5] )
{
    return std::uint32_t( text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24 );
}

enum PixelKind : std::uint32_t
{
    AlphaOnly = 0x2,
    Coded = 0x4,
    Colour = 0x40,
    Luminance = 0x20000
};

using Masks = std::array<std::uint32_t, 4>;

struct Header
{
    static constexpr std::uint32_t cVolume = 0x800000; ///< in flags
    static constexpr std::uint32_t cCube = 0x200;      ///< in caps2, as the next
    static constexpr std::uint32_t cAllFaces = 0xFC00;

    std::uint32_t size, flags, height, width, pitch, depth, levels, reserved[11];

    struct Pixels
    {
        std::uint32_t size, kind, code, bits;
        Masks masks;
    } pixels;

    std::uint32_t caps, caps2, unused[3];
};

/// Follows where the code is "DX10".
struct ExtendedHeader
{
    static constexpr std::uint32_t cCube = 0x4;

    enum Dimension : std::uint32_t
    {
        Line = 2,
        Plane,
        Volume
    };

    std::uint32_t format;
    Dimension dimension;
    std::uint32_t flags, arraySize, alphaMode;
};

static_assert( sizeof( Header ) == 124 && sizeof( ExtendedHeader ) == 20 );

constexpr std::pair<std::uint32_t, DXGI_FORMAT> cCodes[] = {
    { Code( "DXT1" ), DXGI_FORMAT_BC1_UNORM },
    { Code( "DXT2" ), DXGI_FORMAT_BC2_UNORM },
    { Code( "DXT3" ), DXGI_FORMAT_BC2_UNORM },
    { Code( "DXT4" ), DXGI_FORMAT_BC3_UNORM },
    { Code( "DXT5" ), DXGI_FORMAT_BC3_UNORM },
    { Code( "ATI1" ), DXGI_FORMAT_BC4_UNORM },
    { Code( "BC4U" ), DXGI_FORMAT_BC4_UNORM },
    { Code( "BC4S" ), DXGI_FORMAT_BC4_SNORM },
    { Code( "ATI2" ), DXGI_FORMAT_BC5_UNORM },
    { Code( "BC5U" ), DXGI_FORMAT_BC5_UNORM },
    { Code( "BC5S" ), DXGI_FORMAT_BC5_SNORM },
    // The numbers that Direct3D 9 had for them.
    { 36, DXGI_FORMAT_R16G16B16A16_UNORM },
    { 110, DXGI_FORMAT_R16G16B16A16_SNORM },
    { 111, DXGI_FORMAT_R16_FLOAT },
    { 112, DXGI_FORMAT_R16G16_FLOAT },
    { 113, DXGI_FORMAT_R16G16B16A16_FLOAT },
    { 114, DXGI_FORMAT_R32_FLOAT },
    { 115, DXGI_FORMAT_R32G32_FLOAT },
    { 116, DXGI_FORMAT_R32G32B32A32_FLOAT },
};

/// What files say that leave the meaning of their pixels open, and what it is taken for.
constexpr std::pair<std::uint32_t, DXGI_FORMAT> cTypeless[] = {
    { DXGI_FORMAT_R16G16B16A16_TYPELESS, DXGI_FORMAT_R16G16B16A16_UNORM },
    { DXGI_FORMAT_R10G10B10A2_TYPELESS, DXGI_FORMAT_R10G10B10A2_UNORM },
    { DXGI_FORMAT_R8G8B8A8_TYPELESS, DXGI_FORMAT_R8G8B8A8_UNORM },
    { DXGI_FORMAT_R16G16_TYPELESS, DXGI_FORMAT_R16G16_UNORM },
    { DXGI_FORMAT_R8G8_TYPELESS, DXGI_FORMAT_R8G8_UNORM },
    { DXGI_FORMAT_R16_TYPELESS, DXGI_FORMAT_R16_UNORM },
    { DXGI_FORMAT_R8_TYPELESS, DXGI_FORMAT_R8_UNORM },
    { DXGI_FORMAT_BC1_TYPELESS, DXGI_FORMAT_BC1_UNORM },
    { DXGI_FORMAT_BC2_TYPELESS, DXGI_FORMAT_BC2_UNORM },
    { DXGI_FORMAT_BC3_TYPELESS, DXGI_FORMAT_BC3_UNORM },
    { DXGI_FORMAT_BC4_TYPELESS, DXGI_FORMAT_BC4_UNORM },
    { DXGI_FORMAT_BC5_TYPELESS, DXGI_FORMAT_BC5_UNORM },
    { DXGI_FORMAT_B8G8R8A8_TYPELESS, DXGI_FORMAT_B8G8R8A8_UNORM },
    { DXGI_FORMAT_B8G8R8X8_TYPELESS, DXGI_FORMAT_B8G8R8X8_UNORM },
    { DXGI_FORMAT_BC7_TYPELESS, DXGI_FORMAT_BC7_UNORM },
};

constexpr struct
{
    PixelKind kind;
    std::uint32_t bits;
    Masks masks;
    DXGI_FORMAT format;
    Ogre::PixelFormat widenedFrom = Ogre::PF_UNKNOWN; ///< as cards lack 24 bits, and show one channel as red
} cMasks[] = {
    { Colour, 32, { 0xFF, 0xFF00, 0xFF0000, 0xFF000000 }, DXGI_FORMAT_R8G8B8A8_UNORM },
    { Colour, 32, { 0xFF0000, 0xFF00, 0xFF, 0xFF000000 }, DXGI_FORMAT_B8G8R8A8_UNORM },
    { Colour, 32, { 0xFF0000, 0xFF00, 0xFF, 0 }, DXGI_FORMAT_B8G8R8X8_UNORM },
    { Colour, 32, { 0x3FF, 0xFFC00, 0x3FF00000, 0xC0000000 }, DXGI_FORMAT_R10G10B10A2_UNORM },
    // Older tools write the masks of the same pixels the wrong way round.
    { Colour, 32, { 0x3FF00000, 0xFFC00, 0x3FF, 0xC0000000 }, DXGI_FORMAT_R10G10B10A2_UNORM },
    { Colour, 32, { 0xFFFF, 0xFFFF0000, 0, 0 }, DXGI_FORMAT_R16G16_UNORM },
    { Colour, 32, { 0xFFFFFFFF, 0, 0, 0 }, DXGI_FORMAT_R32_FLOAT },
    { Colour, 16, { 0x7C00, 0x3E0, 0x1F, 0x8000 }, DXGI_FORMAT_B5G5R5A1_UNORM },
    { Colour, 16, { 0xF800, 0x7E0, 0x1F, 0 }, DXGI_FORMAT_B5G6R5_UNORM },
    { Colour, 16, { 0xF00, 0xF0, 0xF, 0xF000 }, DXGI_FORMAT_B4G4R4A4_UNORM },
    { Colour, 24, { 0xFF0000, 0xFF00, 0xFF, 0 }, DXGI_FORMAT_R8G8B8A8_UNORM, Ogre::PF_R8G8B8 },
    { Colour, 24, { 0xFF, 0xFF00, 0xFF0000, 0 }, DXGI_FORMAT_R8G8B8A8_UNORM, Ogre::PF_B8G8R8 },
    { Luminance, 8, { 0xFF, 0, 0, 0 }, DXGI_FORMAT_R8G8B8A8_UNORM, Ogre::PF_L8 },
    { Luminance, 16, { 0xFFFF, 0, 0, 0 }, DXGI_FORMAT_R16G16B16A16_UNORM, Ogre::PF_L16 },
    { Luminance, 16, { 0xFF, 0, 0, 0xFF00 }, DXGI_FORMAT_R8G8B8A8_UNORM, Ogre::PF_BYTE_LA },
    { AlphaOnly, 8, { 0, 0, 0, 0xFF }, DXGI_FORMAT_A8_UNORM },
};

void Require( bool condition, const char* otherwise )
{
    if ( !condition )
        throw std::runtime_error( otherwise );
}

template<class Record>
Record Take( std::string_view& bytes )
{
    Require( bytes.size() >= sizeof( Record ), "it is cut off" );
    Record record;
    std::memcpy( &record, bytes.data(), sizeof( record ) );
    bytes.remove_prefix( sizeof( record ) );
    return record;
}

struct StoredFormat
{
    DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
    Ogre::PixelFormat widenedFrom = Ogre::PF_UNKNOWN;
};

StoredFormat FindFormat( const Header::Pixels& pixels )
{
    for ( const auto& [code, format] : cCodes )
        if ( pixels.kind & Coded && pixels.code == code )
            return { format };
    for ( const auto& row : cMasks )
        if ( pixels.kind & row.kind && pixels.bits == row.bits && pixels.masks == row.masks )
            return { row.format, row.widenedFrom };
    return {};
}

/// What an older file would say there.
ExtendedHeader Extend( const Header& header, DXGI_FORMAT format )
{
    const bool isCube = header.caps2 & Header::cCube;
    Require( !isCube || ( header.caps2 & Header::cAllFaces ) == Header::cAllFaces, "its cube lacks faces" );
    return { format, header.flags & Header::cVolume ? ExtendedHeader::Volume : ExtendedHeader::Plane,
        isCube ? ExtendedHeader::cCube : 0, 1, 0 };
}

struct StoredTexture
{
    TextureLayout layout;
    Ogre::PixelFormat widenedFrom;
};

StoredTexture ReadHeaders( std::string_view& bytes )
{
    const auto header = Take<Header>( bytes );
    Require( header.size == sizeof( Header ) && header.pixels.size == sizeof( Header::Pixels ),
        "its header is damaged" );
    const bool isExtended = header.pixels.kind & Coded && header.pixels.code == Code( "DX10" );
    const StoredFormat stored = isExtended ? StoredFormat() : FindFormat( header.pixels );
    const ExtendedHeader extended =
        isExtended ? Take<ExtendedHeader>( bytes ) : Extend( header, stored.format );
    Require( extended.dimension >= ExtendedHeader::Line && extended.dimension <= ExtendedHeader::Volume,
        "its header is damaged" );

    TextureLayout layout;
    if ( extended.format <= DXGI_FORMAT_B4G4R4A4_UNORM )
        layout.format = DXGI_FORMAT( extended.format );
    for ( const auto& [typeless, format] : cTypeless )
        if ( typeless == extended.format )
            layout.format = format;
    const bool isDepth = GetDepthTypelessFormat( layout.format ) != DXGI_FORMAT_UNKNOWN;
    Require( GetTexelBlock( layout.format ).bytes != 0 && !isDepth, "its format is not supported" );
    layout.width = header.width;
    layout.height = header.height;
    layout.levels = std::max( header.levels, 1u );
    layout.layers = std::min( extended.arraySize, TextureLayout::cMaxLayers + 1 );
    if ( extended.dimension == ExtendedHeader::Line )
    {
        layout.type = Ogre::TEX_TYPE_1D;
        layout.height = 1;
    }
    else if ( extended.dimension == ExtendedHeader::Volume )
    {
        layout.type = Ogre::TEX_TYPE_3D;
        layout.depth = header.depth;
    }
    else if ( extended.flags & ExtendedHeader::cCube )
    {
        layout.type = Ogre::TEX_TYPE_CUBE_MAP;
        layout.layers *= 6;
    }
    else if ( layout.layers > 1 )
        layout.type = Ogre::TEX_TYPE_2D_ARRAY;
    Require( layout.IsPossible(), "no texture can have its size" );
    return { layout, stored.widenedFrom };
}

std::vector<std::uint8_t> Widen( std::string_view bytes, const TextureLayout& layout, Ogre::PixelFormat from )
{
    const std::size_t texels = layout.GetBytes() / GetTexelBlock( layout.format ).bytes;
    Require( bytes.size() >= texels * Ogre::PixelUtil::getNumElemBytes( from ), "it is cut off" );
    std::vector<std::uint8_t> widened( layout.GetBytes() );
    Ogre::PixelUtil::bulkPixelConversion( const_cast<char*>( bytes.data() ), from, widened.data(),
        ToPixelFormat( layout.format ), unsigned( texels ) );
    return widened;
}

} // namespace

bool IsDdsFile( std::string_view bytes )
{
    return bytes.starts_with( cMagic );
}

TextureLevels DecodeDdsFile( std::string_view bytes )
{
    Require( IsDdsFile( bytes ), "it is no DDS file" );
    bytes.remove_prefix( cMagic.size() );
    const auto [layout, widenedFrom] = ReadHeaders( bytes );
    if ( widenedFrom != Ogre::PF_UNKNOWN )
        return { layout, Widen( bytes, layout, widenedFrom ) };
    Require( bytes.size() >= layout.GetBytes(), "it is cut off" );
    const auto* pixels = reinterpret_cast<const std::uint8_t*>( bytes.data() );
    return { layout, { pixels, pixels + layout.GetBytes() } };
}

} // namespace Vorl
