#include <contrib/ogre/texture/TextureLevels.h>

#include <algorithm>
#include <bit>

namespace Vorl
{

namespace
{

/// Of one layer's levels above that one.
std::size_t GetBytesBefore( const TextureLayout& layout, std::uint32_t level )
{
    std::size_t bytes = 0;
    for ( std::uint32_t above = 0; above < level; ++above )
        bytes += layout.GetLevel( above ).GetBytes();
    return bytes;
}

std::size_t GetOffset( const TextureLayout& layout, std::uint32_t layer, std::uint32_t level )
{
    return layer * GetBytesBefore( layout, layout.levels ) + GetBytesBefore( layout, level );
}

} // namespace

TextureLevelSize TextureLayout::GetLevel( std::uint32_t level ) const
{
    const TexelBlock block = GetTexelBlock( format );
    const auto shrink = [&]( std::uint32_t edge ) { return std::max( edge >> level, 1u ); };
    const auto countBlocks = [&]( std::uint32_t edge )
    { return ( shrink( edge ) + block.edge - 1 ) / block.edge; };
    return { shrink( width ), shrink( height ), shrink( depth ), countBlocks( width ) * block.bytes,
        countBlocks( height ) };
}

std::size_t TextureLayout::GetBytes() const
{
    return GetOffset( *this, layers, 0 );
}

bool TextureLayout::IsPossible() const
{
    const std::uint32_t longest = std::max( { width, height, depth } );
    return GetTexelBlock( format ).bytes != 0 && std::min( { width, height, depth, layers, levels } ) > 0 &&
           longest <= cMaxEdge && std::uint64_t( depth ) * layers <= cMaxLayers &&
           levels <= std::uint32_t( std::bit_width( longest ) ) &&
           ( type != Ogre::TEX_TYPE_1D || height == 1 ) &&
           ( type != Ogre::TEX_TYPE_3D || ( layers == 1 && longest <= cMaxLayers ) ) &&
           ( type != Ogre::TEX_TYPE_CUBE_MAP || width == height );
}

std::span<const std::uint8_t> TextureLevels::Get( std::uint32_t layer, std::uint32_t level ) const
{
    return { bytes.data() + GetOffset( *this, layer, level ), GetLevel( level ).GetBytes() };
}

std::span<std::uint8_t> TextureLevels::Get( std::uint32_t layer, std::uint32_t level )
{
    return { bytes.data() + GetOffset( *this, layer, level ), GetLevel( level ).GetBytes() };
}

Ogre::PixelBox TextureLevels::GetPixelBox( std::uint32_t layer, std::uint32_t level )
{
    const TextureLevelSize size = GetLevel( level );
    return { size.width, size.height, size.depth, ToPixelFormat( format ), Get( layer, level ).data() };
}

} // namespace Vorl
