#include <platform/gpu/vulkan/Contents.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include <platform/gpu/vulkan/Image.h>
#include <platform/gpu/vulkan/Memory.h>

namespace Gpu::Vulkan
{
namespace
{

constexpr VkImageAspectFlags cBothAspects = VK_IMAGE_ASPECT_DEPTH_BIT | VK_IMAGE_ASPECT_STENCIL_BIT;
constexpr std::uint64_t cPlaneTexel = 4;

// Vulkan copies depth and stencil apart: first all of the one, with four bytes for each texel, then as much room for
// the other, where each subresource begins as the depth does and goes on byte by byte. In a texture they fill 32 bits
// together, or are a float and a byte in 64 bits.

// Where a card has no 24 bits, Vulkan's depth is a float in any case.

constexpr double cMost24Bits = 0xFFFFFF;

bool Is24BitsAsFloat( const Image& image, unsigned size )
{
    return size == cPlaneTexel && image.format == VK_FORMAT_D32_SFLOAT_S8_UINT;
}

void Separate( const std::byte* texels, unsigned size, std::uint64_t count, const Image& image,
    std::byte* depth, std::byte* stencil )
{
    const bool converts = Is24BitsAsFloat( image, size );
    for ( std::uint64_t texel = 0; texel < count; ++texel )
    {
        std::uint32_t value = 0;
        std::memcpy( &value, texels + texel * size, size == cPlaneTexel ? 3 : cPlaneTexel );
        if ( converts )
            value = std::bit_cast<std::uint32_t>( float( value / cMost24Bits ) );
        std::memcpy( depth + texel * cPlaneTexel, &value, cPlaneTexel );
        stencil[texel] = texels[texel * size + ( size == cPlaneTexel ? 3 : 4 )];
    }
}

void Join( const std::byte* depth, const std::byte* stencil, std::uint64_t count, const Image& image,
    unsigned size, std::byte* texels )
{
    const bool converts = Is24BitsAsFloat( image, size );
    for ( std::uint64_t texel = 0; texel < count; ++texel )
    {
        std::uint32_t value = 0;
        std::memcpy( &value, depth + texel * cPlaneTexel, cPlaneTexel );
        if ( converts )
            value = std::uint32_t( std::lround( std::bit_cast<float>( value ) * cMost24Bits ) );
        std::memcpy( texels + texel * size, &value, cPlaneTexel );
        texels[texel * size + ( size == cPlaneTexel ? 3 : 4 )] = stencil[texel];
    }
}

/// Where all subresources lie in a buffer of Vulkan's, from the texture's start there on.
std::vector<VkBufferImageCopy> DescribeCopy( const Resource& texture, const Image& image, VkDeviceSize start )
{
    const unsigned size = GetBlock( texture.description.format ).bytes;
    const bool apart = image.aspects == cBothAspects;
    std::vector<VkBufferImageCopy> regions;
    for ( unsigned index = 0; const Subresource& part : texture.subresources )
    {
        const VkExtent3D extent{ part.width, part.height, part.depth };
        if ( !apart )
            regions.push_back( { .bufferOffset = start + part.offset,
                .imageSubresource = image.GetPart( index, image.aspects ),
                .imageExtent = extent } );
        else
            for ( const VkImageAspectFlags aspect :
                { VK_IMAGE_ASPECT_DEPTH_BIT, VK_IMAGE_ASPECT_STENCIL_BIT } )
                regions.push_back( { .bufferOffset = start + part.offset / size * cPlaneTexel +
                                                     ( aspect == VK_IMAGE_ASPECT_STENCIL_BIT
                                                             ? texture.GetSize() / size * cPlaneTexel
                                                             : 0 ),
                    .bufferRowLength = 0,
                    .imageSubresource = image.GetPart( index, aspect ),
                    .imageExtent = extent } );
        ++index;
    }
    return regions;
}

} // namespace

Image* BringToCard( const Resource& texture, bool depth )
{
    Stream& stream = GetStream();
    Contents& contents = texture.contents;
    if ( contents.image && contents.image->depth == depth )
        return contents.image.get();
    if ( ( depth ? GetDepthFormat : GetColourFormat )( texture.description.format ) == VK_FORMAT_UNDEFINED )
        return nullptr;

    std::shared_ptr<Memory> bytes;
    if ( contents.image )
        FetchBytes( texture );
    bytes = std::move( contents.memory );
    contents.image = std::make_shared<Image>( texture.description, depth );
    const Image& image = *contents.image;
    const unsigned size = GetBlock( texture.description.format ).bytes;
    if ( image.aspects == cBothAspects )
    {
        const auto planes = std::make_shared<Memory>( 2 * texture.GetSize() / size * cPlaneTexel );
        for ( const Subresource& part : texture.subresources )
        {
            std::byte* const depths = planes->GetBytes() + part.offset / size * cPlaneTexel;
            Separate( bytes->GetBytes() + part.offset, size, part.GetSize() / size, image, depths,
                depths + texture.GetSize() / size * cPlaneTexel );
        }
        bytes = planes;
    }
    if ( stream.Conflicts( bytes->used, false ) )
        stream.BeginPhase();
    const VkCommandBuffer commands = stream.Record();
    const Memory::Part part = bytes->GetPart( 0 );
    const auto regions = DescribeCopy( texture, image, part.offset );
    vkCmdCopyBufferToImage( commands, part.buffer, image.image, VK_IMAGE_LAYOUT_GENERAL,
        unsigned( regions.size() ), regions.data() );
    stream.Note( bytes, false );
    stream.Note( contents.image, true );
    return contents.image.get();
}

Image* BringToCard( const Resource& texture )
{
    return BringToCard( texture,
        texture.contents.image ? texture.contents.image->depth : IsDepth( texture.description.format ) );
}

void FetchBytes( const Resource& texture )
{
    Stream& stream = GetStream();
    const std::lock_guard lock( stream.mutex );
    const std::shared_ptr<Image> image = std::move( texture.contents.image );
    if ( !image )
        return;
    const unsigned size = GetBlock( texture.description.format ).bytes;
    const bool apart = image->aspects == cBothAspects;
    auto bytes =
        std::make_shared<Memory>( apart ? 2 * texture.GetSize() / size * cPlaneTexel : texture.GetSize() );
    if ( stream.Conflicts( image->used, false ) )
        stream.BeginPhase();
    const VkCommandBuffer commands = stream.Record();
    const Memory::Part part = bytes->GetPart( 0 );
    const auto regions = DescribeCopy( texture, *image, part.offset );
    vkCmdCopyImageToBuffer( commands, image->image, VK_IMAGE_LAYOUT_GENERAL, part.buffer,
        unsigned( regions.size() ), regions.data() );
    stream.Note( image, false );
    stream.Note( bytes, true );
    stream.Wait( stream.GetOpen() );
    texture.contents.memory = apart ? std::make_shared<Memory>( texture.GetSize() ) : bytes;
    if ( apart )
        for ( const Subresource& part : texture.subresources )
        {
            const std::byte* const depths = bytes->GetBytes() + part.offset / size * cPlaneTexel;
            Join( depths, depths + texture.GetSize() / size * cPlaneTexel, part.GetSize() / size, *image,
                size, texture.contents.memory->GetBytes() + part.offset );
        }
}

std::vector<std::byte> ReadFirstBlock( const Resource& texture )
{
    const Block block = GetBlock( texture.description.format );
    const std::shared_ptr<Image>& image = texture.contents.image;
    if ( !image )
        return { texture.GetBytes(), texture.GetBytes() + block.bytes };
    if ( image->firstBlockBatch == image->used.lastWrite && GetStream().IsReadable( image->used ) )
        return image->firstBlock;

    Stream& stream = GetStream();
    if ( stream.Conflicts( image->used, false ) )
        stream.BeginPhase();
    const VkCommandBuffer commands = stream.Record();
    const auto planes = std::make_shared<Memory>( 2 * sizeof( Colour ) );
    const Memory::Part part = planes->GetPart( 0 );
    const Subresource& whole = texture.subresources[0];
    const VkExtent3D extent{ std::min( whole.width, block.edge ), std::min( whole.height, block.edge ), 1 };
    std::vector<VkBufferImageCopy> regions;
    for ( const VkImageAspectFlagBits aspect :
        { VK_IMAGE_ASPECT_COLOR_BIT, VK_IMAGE_ASPECT_DEPTH_BIT, VK_IMAGE_ASPECT_STENCIL_BIT } )
        if ( image->aspects & aspect )
            regions.push_back(
                { .bufferOffset = part.offset + ( aspect == VK_IMAGE_ASPECT_STENCIL_BIT ? cPlaneTexel : 0 ),
                    .imageSubresource = image->GetPart( 0, aspect ),
                    .imageExtent = extent } );
    vkCmdCopyImageToBuffer( commands, image->image, VK_IMAGE_LAYOUT_GENERAL, part.buffer,
        unsigned( regions.size() ), regions.data() );
    stream.Note( image, false );
    stream.Note( planes, true );
    stream.Wait( stream.GetOpen() );

    image->firstBlock.resize( block.bytes );
    if ( image->aspects == cBothAspects )
        Join( planes->GetBytes(), planes->GetBytes() + cPlaneTexel, 1, *image, block.bytes,
            image->firstBlock.data() );
    else
        std::memcpy( image->firstBlock.data(), planes->GetBytes(), block.bytes );
    image->firstBlockBatch = image->used.lastWrite;
    return image->firstBlock;
}

} // namespace Gpu::Vulkan
