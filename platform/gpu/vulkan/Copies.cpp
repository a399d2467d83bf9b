#include <platform/gpu/vulkan/Copies.h>

#include <algorithm>

#include <platform/gpu/vulkan/Image.h>
#include <platform/gpu/vulkan/Memory.h>

namespace Gpu::Vulkan
{
namespace
{

constexpr VkImageLayout cLayout = VK_IMAGE_LAYOUT_GENERAL;

/// Where commands for these go, once what others do with them is done.
template<class To, class From>
VkCommandBuffer Begin( const std::shared_ptr<To>& to, const std::shared_ptr<From>& from )
{
    Stream& stream = GetStream();
    if ( stream.Conflicts( to->used, true ) || stream.Conflicts( from->used, false ) )
        stream.BeginPhase();
    const VkCommandBuffer commands = stream.Record();
    stream.Note( to, true );
    stream.Note( from, false );
    return commands;
}

VkOffset3D GetOffset( const Place& place )
{
    return { place.x, place.y, place.z };
}

/// How the rows of a copy lie in a buffer, or in a texture that is no image.
VkBufferImageCopy DescribeRows( const Resource& linear, const Place& place, Block block )
{
    std::uint64_t rowPitch = place.rowPitch;
    std::uint64_t slicePitch = place.slicePitch;
    std::uint64_t start = place.offset;
    if ( !linear.IsBuffer() )
    {
        const Subresource& part = linear.subresources[place.subresource];
        rowPitch = part.rowPitch;
        slicePitch = part.GetSlicePitch();
        start = part.offset;
    }
    start += place.z * slicePitch + place.y / block.edge * rowPitch + place.x / block.edge * block.bytes;
    return { .bufferOffset = linear.contents.memory->GetPart( start ).offset,
        .bufferRowLength = unsigned( rowPitch / block.bytes * block.edge ),
        .bufferImageHeight = unsigned( slicePitch / rowPitch * block.edge ) };
}

/// Copies are told in texels, and may end beyond the edge where that is within a block.
VkExtent3D GetExtent( const Resource& texture, const Place& place, const Commands::CopyTexels& copy )
{
    const Subresource& part = texture.subresources[place.subresource];
    return { std::min( copy.width, part.width - place.x ), std::min( copy.height, part.height - place.y ),
        copy.depth };
}

bool MayBeImage( const Resource& resource )
{
    return !resource.IsBuffer() && resource.description.heap == Heap::Card;
}

} // namespace

void CopyBytes(
    const Resource& to, Address toAddress, const Resource& from, Address fromAddress, std::uint64_t size )
{
    Memory& target = *to.contents.memory;
    Memory& source = *from.contents.memory;
    const Memory::Part targetPart = target.GetPart( toAddress - to.GetAddress() );
    const Memory::Part sourcePart = source.GetPart( fromAddress - from.GetAddress() );
    const VkBufferCopy region{ sourcePart.offset, targetPart.offset, size };
    vkCmdCopyBuffer(
        Begin( to.contents.memory, from.contents.memory ), sourcePart.buffer, targetPart.buffer, 1, &region );
}

bool CopyTexels( const Resource& to, const Resource& from, const Commands::CopyTexels& copy )
{
    const auto hasOneAspect = []( const Image& image )
    { return ( image.aspects & ( image.aspects - 1 ) ) == 0; };
    if ( MayBeImage( to ) && MayBeImage( from ) )
    {
        const bool depth = ( to.contents.image ? to : from ).contents.image->depth;
        const Image* target = BringToCard( to, depth );
        const Image* source = BringToCard( from, depth );
        if ( !target || !source || target->aspects != source->aspects )
            return false;
        const VkImageCopy region{ source->GetPart( copy.from.subresource, source->aspects ),
            GetOffset( copy.from ), target->GetPart( copy.to.subresource, target->aspects ),
            GetOffset( copy.to ), GetExtent( from, copy.from, copy ) };
        vkCmdCopyImage( Begin( to.contents.image, from.contents.image ), source->image, cLayout,
            target->image, cLayout, 1, &region );
        return true;
    }

    const bool fetches = MayBeImage( from );
    const Resource& texture = fetches ? from : to;
    const Resource& linear = fetches ? to : from;
    const Place& place = fetches ? copy.from : copy.to;
    const Image& image = *texture.contents.image;
    const Block block = GetBlock( texture.description.format );
    if ( !hasOneAspect( image ) )
        return false;
    VkBufferImageCopy region = DescribeRows( linear, fetches ? copy.to : copy.from, block );
    region.imageSubresource = image.GetPart( place.subresource, image.aspects );
    region.imageOffset = GetOffset( place );
    region.imageExtent = GetExtent( texture, place, copy );
    const VkBuffer buffer = linear.contents.memory->GetPart( 0 ).buffer;
    if ( fetches )
        vkCmdCopyImageToBuffer( Begin( linear.contents.memory, texture.contents.image ), image.image, cLayout,
            buffer, 1, &region );
    else
        vkCmdCopyBufferToImage( Begin( texture.contents.image, linear.contents.memory ), buffer, image.image,
            cLayout, 1, &region );
    return true;
}

void Clear( const Resource& texture, const Commands::Clear& clear )
{
    const Descriptor& view = clear.view;
    Image* const image = BringToCard( texture, IsDepth( view.format ) );
    if ( !image )
        return;
    Stream& stream = GetStream();
    if ( stream.Conflicts( image->used, true ) )
        stream.BeginPhase();

    constexpr unsigned cDepth = 1, cStencil = 2;
    const bool whole = view.format == DXGI_FORMAT_R32_UINT || view.format == DXGI_FORMAT_R8_UINT;
    VkClearValue value;
    if ( image->depth )
        value.depthStencil = { clear.colour[0], unsigned( clear.colour[1] ) };
    else
        for ( std::size_t channel = 0; channel < clear.colour.size(); ++channel )
            if ( whole )
                value.color.uint32[channel] = unsigned( clear.colour[channel] );
            else
                value.color.float32[channel] = clear.colour[channel];
    const auto describe = [&]( unsigned channel )
    {
        return VkRenderingAttachmentInfo{ .sType = VK_STRUCTURE_TYPE_RENDERING_ATTACHMENT_INFO,
            .imageView = image->GetView( view, ViewKind::Unknown, Image::Target ),
            .imageLayout = cLayout,
            .loadOp = clear.channels & channel ? VK_ATTACHMENT_LOAD_OP_CLEAR : VK_ATTACHMENT_LOAD_OP_LOAD,
            .storeOp = VK_ATTACHMENT_STORE_OP_STORE,
            .clearValue = value };
    };
    const VkRenderingAttachmentInfo first = describe( cDepth );
    const VkRenderingAttachmentInfo stencil = describe( cStencil );
    const Subresource& part = texture.subresources[view.firstLevel];
    stream.BeginRendering( { .sType = VK_STRUCTURE_TYPE_RENDERING_INFO,
        .renderArea = { {}, { part.width, part.height } },
        .layerCount = view.slices,
        .colorAttachmentCount = image->depth ? 0u : 1u,
        .pColorAttachments = &first,
        .pDepthAttachment = image->depth ? &first : nullptr,
        .pStencilAttachment = image->aspects & VK_IMAGE_ASPECT_STENCIL_BIT ? &stencil : nullptr } );
    stream.Note( texture.contents.image, true );
}

void GenerateMips( const Resource& texture )
{
    Stream& stream = GetStream();
    const Image& image = *texture.contents.image;
    const auto getEnd = [&]( unsigned level )
    {
        const Subresource& part = texture.subresources[level];
        return VkOffset3D{ int( part.width ), int( part.height ), int( part.depth ) };
    };
    for ( unsigned level = 1; level < texture.description.levels; ++level )
    {
        if ( stream.Conflicts( image.used, true ) )
            stream.BeginPhase();
        const VkImageBlit region{ { image.aspects, level - 1, 0, texture.description.slices },
            { {}, getEnd( level - 1 ) }, { image.aspects, level, 0, texture.description.slices },
            { {}, getEnd( level ) } };
        vkCmdBlitImage( stream.Record(), image.image, cLayout, image.image, cLayout, 1, &region,
            image.depth ? VK_FILTER_NEAREST : VK_FILTER_LINEAR );
        stream.Note( texture.contents.image, true );
    }
}

std::shared_ptr<Memory> CopyOut( const Resource& texture )
{
    const Image& image = *texture.contents.image;
    const Subresource& part = texture.subresources[0];
    const auto bytes = std::make_shared<Memory>( part.GetSize() );
    const Memory::Part place = bytes->GetPart( 0 );
    const VkBufferImageCopy region{ .bufferOffset = place.offset,
        .imageSubresource = image.GetPart( 0, image.aspects ),
        .imageExtent = { part.width, part.height, part.depth } };
    vkCmdCopyImageToBuffer(
        Begin( bytes, texture.contents.image ), image.image, cLayout, place.buffer, 1, &region );
    return bytes;
}

bool CopyOut( const Resource& texture, const std::shared_ptr<Image>& picture )
{
    const Image* const source = BringToCard( texture );
    if ( !source )
        return false;
    const VkImageCopy region{ .srcSubresource = source->GetPart( 0, source->aspects ),
        .dstSubresource = picture->GetPart( 0, picture->aspects ),
        .extent = { texture.subresources[0].width, texture.subresources[0].height, 1 } };
    vkCmdCopyImage( Begin( picture, texture.contents.image ), source->image, cLayout, picture->image, cLayout,
        1, &region );
    return true;
}

} // namespace Gpu::Vulkan
