#include <contrib/ogre/texture/TextureFormats.h>

#include <algorithm>

namespace Vorl
{

namespace
{

using namespace Ogre;

enum Trait
{
    Made = 1, ///< textures that ask for the library's format get this one
    Drawable = 2,
    Writable = 4 ///< also by programs, without being drawn
};

struct Row
{
    DXGI_FORMAT card = DXGI_FORMAT_UNKNOWN;
    PixelFormat library = PF_UNKNOWN;
    TexelBlock block;
    int traits = 0;
    DXGI_FORMAT depthTypeless = DXGI_FORMAT_UNKNOWN;
    DXGI_FORMAT depthReadAs = DXGI_FORMAT_UNKNOWN;
};

/// Of several rows for one format of the card, the first gives its name in the library.
constexpr Row cFormats[] = {
    { DXGI_FORMAT_R32G32B32A32_FLOAT, PF_FLOAT32_RGBA, { 16 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R32G32B32_FLOAT, PF_FLOAT32_RGB, { 12 } },
    { DXGI_FORMAT_R32G32_FLOAT, PF_FLOAT32_GR, { 8 }, Drawable | Writable },
    { DXGI_FORMAT_R32_FLOAT, PF_FLOAT32_R, { 4 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R32_UINT, PF_R32_UINT, { 4 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R16G16B16A16_FLOAT, PF_FLOAT16_RGBA, { 8 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R16G16B16A16_UNORM, PF_SHORT_RGBA, { 8 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R16G16B16A16_SNORM, PF_UNKNOWN, { 8 }, Drawable | Writable },
    { DXGI_FORMAT_R16G16_FLOAT, PF_FLOAT16_GR, { 4 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R16G16_UNORM, PF_SHORT_GR, { 4 }, Drawable | Writable },
    { DXGI_FORMAT_R16_FLOAT, PF_FLOAT16_R, { 2 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R16_UNORM, PF_L16, { 2 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R11G11B10_FLOAT, PF_R11G11B10_FLOAT, { 4 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R10G10B10A2_UNORM, PF_A2B10G10R10, { 4 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R8G8B8A8_UNORM, PF_A8B8G8R8, { 4 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R8G8B8A8_UNORM_SRGB, PF_A8B8G8R8, { 4 }, Drawable },
    { DXGI_FORMAT_B8G8R8A8_UNORM, PF_A8R8G8B8, { 4 }, Made | Drawable },
    { DXGI_FORMAT_B8G8R8A8_UNORM_SRGB, PF_A8R8G8B8, { 4 }, Drawable },
    { DXGI_FORMAT_B8G8R8X8_UNORM, PF_X8R8G8B8, { 4 }, Made | Drawable },
    { DXGI_FORMAT_B8G8R8X8_UNORM_SRGB, PF_X8R8G8B8, { 4 }, Drawable },
    { DXGI_FORMAT_R8G8_UNORM, PF_UNKNOWN, { 2 }, Drawable | Writable },
    { DXGI_FORMAT_R8_UNORM, PF_L8, { 1 }, Made | Drawable | Writable },
    { DXGI_FORMAT_R8_UINT, PF_R8_UINT, { 1 }, Made | Drawable | Writable },
    { DXGI_FORMAT_A8_UNORM, PF_A8, { 1 }, Made | Drawable | Writable },
    { DXGI_FORMAT_B5G6R5_UNORM, PF_R5G6B5, { 2 }, Drawable },
    { DXGI_FORMAT_B5G5R5A1_UNORM, PF_A1R5G5B5, { 2 }, Drawable },
    { DXGI_FORMAT_B4G4R4A4_UNORM, PF_A4R4G4B4, { 2 }, Drawable },

    { DXGI_FORMAT_BC1_UNORM, PF_DXT1, { 8, 4 }, Made },
    { DXGI_FORMAT_BC1_UNORM_SRGB, PF_DXT1, { 8, 4 } },
    { DXGI_FORMAT_BC1_TYPELESS, PF_DXT1, { 8, 4 } },
    { DXGI_FORMAT_BC2_UNORM, PF_DXT3, { 16, 4 }, Made },
    { DXGI_FORMAT_BC2_UNORM, PF_DXT2, { 16, 4 }, Made },
    { DXGI_FORMAT_BC2_UNORM_SRGB, PF_DXT3, { 16, 4 } },
    { DXGI_FORMAT_BC2_TYPELESS, PF_DXT3, { 16, 4 } },
    { DXGI_FORMAT_BC3_UNORM, PF_DXT5, { 16, 4 }, Made },
    { DXGI_FORMAT_BC3_UNORM, PF_DXT4, { 16, 4 }, Made },
    { DXGI_FORMAT_BC3_UNORM_SRGB, PF_DXT5, { 16, 4 } },
    { DXGI_FORMAT_BC3_TYPELESS, PF_DXT5, { 16, 4 } },
    { DXGI_FORMAT_BC4_UNORM, PF_UNKNOWN, { 8, 4 } },
    { DXGI_FORMAT_BC4_SNORM, PF_UNKNOWN, { 8, 4 } },
    { DXGI_FORMAT_BC5_UNORM, PF_BC5_UNORM, { 16, 4 }, Made },
    { DXGI_FORMAT_BC5_TYPELESS, PF_BC5_UNORM, { 16, 4 } },
    { DXGI_FORMAT_BC5_SNORM, PF_BC5_SNORM, { 16, 4 }, Made },
    { DXGI_FORMAT_BC6H_UF16, PF_UNKNOWN, { 16, 4 } },
    { DXGI_FORMAT_BC6H_SF16, PF_UNKNOWN, { 16, 4 } },
    { DXGI_FORMAT_BC7_UNORM, PF_UNKNOWN, { 16, 4 } },
    { DXGI_FORMAT_BC7_UNORM_SRGB, PF_UNKNOWN, { 16, 4 } },

    { DXGI_FORMAT_D32_FLOAT_S8X24_UINT, PF_DEPTH, { 8 }, 0, DXGI_FORMAT_R32G8X24_TYPELESS,
        DXGI_FORMAT_R32_FLOAT_X8X24_TYPELESS },
    { DXGI_FORMAT_D32_FLOAT, PF_DEPTH, { 4 }, 0, DXGI_FORMAT_R32_TYPELESS, DXGI_FORMAT_R32_FLOAT },
    { DXGI_FORMAT_D24_UNORM_S8_UINT, PF_DEPTH, { 4 }, 0, DXGI_FORMAT_R24G8_TYPELESS,
        DXGI_FORMAT_R24_UNORM_X8_TYPELESS },
    { DXGI_FORMAT_D16_UNORM, PF_DEPTH, { 2 }, 0, DXGI_FORMAT_R16_TYPELESS, DXGI_FORMAT_R16_UNORM },
};

Row Find( DXGI_FORMAT format )
{
    const Row* row = std::ranges::find( cFormats, format, &Row::card );
    return row != std::end( cFormats ) ? *row : Row();
}

} // namespace

DXGI_FORMAT ToDxgiFormat( Ogre::PixelFormat format )
{
    for ( const Row& row : cFormats )
        if ( row.library == format && row.traits & Made )
            return row.card;
    return DXGI_FORMAT_UNKNOWN;
}

Ogre::PixelFormat ToPixelFormat( DXGI_FORMAT format )
{
    return Find( format ).library;
}

Ogre::PixelFormat GetClosestSupportedPixelFormat( Ogre::PixelFormat format )
{
    if ( ToDxgiFormat( format ) != DXGI_FORMAT_UNKNOWN )
        return format;
    if ( format == PF_FLOAT16_RGB )
        return PF_FLOAT16_RGBA;
    return format == PF_FLOAT32_RGB ? PF_FLOAT32_RGBA : PF_A8B8G8R8;
}

Ogre::PixelFormat GetFourChannelFormat( Ogre::PixelFormat format )
{
    switch ( PixelUtil::getComponentType( format ) )
    {
    case PCT_SHORT:
        return PF_SHORT_RGBA;
    case PCT_FLOAT16:
        return PF_FLOAT16_RGBA;
    case PCT_FLOAT32:
        return PF_FLOAT32_RGBA;
    default:
        return PF_A8B8G8R8;
    }
}

TexelBlock GetTexelBlock( DXGI_FORMAT format )
{
    return Find( format ).block;
}

bool CanBeDrawnInto( DXGI_FORMAT format )
{
    return Find( format ).traits & Drawable;
}

bool CanBeWrittenByPrograms( DXGI_FORMAT format )
{
    return Find( format ).traits & Writable;
}

DXGI_FORMAT GetDepthTypelessFormat( DXGI_FORMAT format )
{
    return Find( format ).depthTypeless;
}

DXGI_FORMAT GetDepthShaderResourceFormat( DXGI_FORMAT format )
{
    return Find( format ).depthReadAs;
}

} // namespace Vorl
