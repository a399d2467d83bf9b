#include <platform/gpu/Resource.h>

#include <algorithm>
#include <bit>

#include <platform/gpu/vulkan/Memory.h>

namespace Gpu
{
namespace
{

constexpr std::uint64_t cAlignment = 256;
constexpr unsigned cMaxEdge = 16384;
constexpr unsigned cMaxLayers = 2048;
constexpr std::uint64_t cMaxBufferSize = std::uint64_t( 1 ) << 32;

std::vector<Subresource> LayOut( const ResourceDesc& description )
{
    std::vector<Subresource> subresources;
    std::uint64_t offset = 0;
    for ( unsigned index = 0; index < description.slices * description.levels; ++index )
    {
        subresources.push_back( DescribeSubresource( description, index ) );
        subresources.back().offset = offset;
        offset += subresources.back().GetSize();
    }
    return subresources;
}

} // namespace

bool ResourceDesc::IsValid() const
{
    if ( width == 0 || height == 0 || depth == 0 || slices == 0 || levels == 0 )
        return false;
    if ( shape == Shape::Buffer )
        return width <= cMaxBufferSize && height == 1 && depth == 1 && slices == 1 && levels == 1;
    const std::uint64_t longest = std::max<std::uint64_t>( { width, height, depth } );
    return GetBlock( format ).bytes != 0 && longest <= cMaxEdge &&
           depth * std::uint64_t( slices ) <= cMaxLayers && levels <= std::bit_width( longest ) &&
           ( shape != Shape::Texture1D || height == 1 );
}

Subresource DescribeSubresource( const ResourceDesc& description, unsigned index )
{
    if ( description.shape == Shape::Buffer )
        return { 0, description.width, description.width, 1, unsigned( description.width ), 1, 1 };
    const auto shrink = [level = index % description.levels]( std::uint64_t edge )
    { return std::max( unsigned( edge >> level ), 1u ); };
    const Block block = GetBlock( description.format );
    Subresource result{ .width = shrink( description.width ),
        .height = shrink( description.height ),
        .depth = shrink( description.depth ) };
    result.rows = unsigned( AlignUp( result.height, block.edge ) / block.edge );
    result.rowBytes = AlignUp( result.width, block.edge ) / block.edge * block.bytes;
    result.rowPitch =
        description.heap == Heap::Card ? result.rowBytes : AlignUp( result.rowBytes, cAlignment );
    return result;
}

Resource::Resource( ResourceId id, const ResourceDesc& description, std::uint32_t state )
    : id( id )
    , description( description )
    , subresources( LayOut( description ) )
    , state( state )
    , contents{ std::make_shared<Vulkan::Memory>( GetSize() ) }
    , m_place( IsBuffer() ? contents.memory : nullptr )
    , m_address( reinterpret_cast<Address>( contents.memory->GetBytes() ) )
{
}

std::byte* Resource::GetBytes() const
{
    if ( contents.image )
        Vulkan::FetchBytes( *this );
    return contents.memory->GetBytes();
}

} // namespace Gpu
