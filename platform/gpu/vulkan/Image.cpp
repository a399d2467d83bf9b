#include <platform/gpu/vulkan/Image.h>

#include <algorithm>

namespace Gpu::Vulkan
{
namespace
{

constexpr unsigned cCubeFaces = 6;
constexpr std::uint64_t cLargestShared = 4 << 20;

/// One for each kind of memory.
Pool<CardMemory>& GetPool( unsigned kind )
{
    static auto& s_pools =
        *new std::array<Pool<CardMemory>, VK_MAX_MEMORY_TYPES>; // never destroyed, as the stream
    return s_pools[kind];
}

VkImageUsageFlags GetUsage( VkFormat format )
{
    constexpr std::pair<VkFormatFeatureFlags, VkImageUsageFlags> cUses[] = {
        { VK_FORMAT_FEATURE_SAMPLED_IMAGE_BIT, VK_IMAGE_USAGE_SAMPLED_BIT },
        { VK_FORMAT_FEATURE_STORAGE_IMAGE_BIT, VK_IMAGE_USAGE_STORAGE_BIT },
        { VK_FORMAT_FEATURE_COLOR_ATTACHMENT_BIT, VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT },
        { VK_FORMAT_FEATURE_DEPTH_STENCIL_ATTACHMENT_BIT, VK_IMAGE_USAGE_DEPTH_STENCIL_ATTACHMENT_BIT } };
    VkFormatProperties properties;
    vkGetPhysicalDeviceFormatProperties( GetContext().physicalDevice, format, &properties );
    VkImageUsageFlags usage = VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT;
    for ( const auto& [feature, use] : cUses )
        if ( properties.optimalTilingFeatures & feature )
            usage |= use;
    return usage;
}

VkImageType GetType( Shape shape )
{
    if ( shape == Shape::Texture1D )
        return VK_IMAGE_TYPE_1D;
    return shape == Shape::Texture3D ? VK_IMAGE_TYPE_3D : VK_IMAGE_TYPE_2D;
}

VkImageCreateFlags GetFlags( const ResourceDesc& description, bool depth )
{
    VkImageCreateFlags flags =
        depth ? 0 : VK_IMAGE_CREATE_MUTABLE_FORMAT_BIT | VK_IMAGE_CREATE_EXTENDED_USAGE_BIT;
    if ( description.shape == Shape::Texture3D )
        flags |= VK_IMAGE_CREATE_2D_ARRAY_COMPATIBLE_BIT;
    if ( description.shape == Shape::Texture2D && description.slices >= cCubeFaces &&
         description.width == description.height )
        flags |= VK_IMAGE_CREATE_CUBE_COMPATIBLE_BIT;
    return flags;
}

VkImageViewType GetViewType( ViewKind kind, const ResourceDesc& description )
{
    switch ( kind )
    {
    case ViewKind::Texture1D:
        return VK_IMAGE_VIEW_TYPE_1D;
    case ViewKind::Texture1DArray:
        return VK_IMAGE_VIEW_TYPE_1D_ARRAY;
    case ViewKind::Texture2D:
    case ViewKind::Multisampled2D:
        return VK_IMAGE_VIEW_TYPE_2D;
    case ViewKind::Texture2DArray:
    case ViewKind::Multisampled2DArray:
        return VK_IMAGE_VIEW_TYPE_2D_ARRAY;
    case ViewKind::Texture3D:
        return VK_IMAGE_VIEW_TYPE_3D;
    case ViewKind::Cube:
        return VK_IMAGE_VIEW_TYPE_CUBE;
    case ViewKind::CubeArray:
        return VK_IMAGE_VIEW_TYPE_CUBE_ARRAY;
    default:
        return description.shape == Shape::Texture3D   ? VK_IMAGE_VIEW_TYPE_3D
               : description.shape == Shape::Texture1D ? VK_IMAGE_VIEW_TYPE_1D
                                                       : VK_IMAGE_VIEW_TYPE_2D;
    }
}

/// Whether Vulkan can show an image of that shape so.
bool Suits( VkImageViewType type, const ResourceDesc& description )
{
    switch ( type )
    {
    case VK_IMAGE_VIEW_TYPE_1D:
    case VK_IMAGE_VIEW_TYPE_1D_ARRAY:
        return description.shape == Shape::Texture1D;
    case VK_IMAGE_VIEW_TYPE_3D:
        return description.shape == Shape::Texture3D;
    case VK_IMAGE_VIEW_TYPE_CUBE:
    case VK_IMAGE_VIEW_TYPE_CUBE_ARRAY:
        return GetFlags( description, true ) & VK_IMAGE_CREATE_CUBE_COMPATIBLE_BIT;
    default:
        return description.shape == Shape::Texture2D;
    }
}

} // namespace

CardMemory::CardMemory( std::uint64_t size, unsigned kind )
{
    const VkMemoryAllocateInfo info{
        .sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO, .allocationSize = size, .memoryTypeIndex = kind };
    Check( vkAllocateMemory( GetContext().device, &info, nullptr, &memory ), "vkAllocateMemory" );
}

CardMemory::~CardMemory()
{
    vkFreeMemory( GetContext().device, memory, nullptr );
}

Image::Image( const ResourceDesc& description, bool depth )
    : description( description )
    , depth( depth )
    , format( depth ? GetDepthFormat( description.format ) : GetColourFormat( description.format ) )
    , aspects( GetAspects( format ) )
    , m_usage( GetUsage( format ) )
{
    const VkDevice device = GetContext().device;
    const VkImageCreateInfo info{ .sType = VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO,
        .flags = GetFlags( description, depth ),
        .imageType = GetType( description.shape ),
        .format = format,
        .extent = { unsigned( description.width ), description.height, description.depth },
        .mipLevels = description.levels,
        .arrayLayers = description.slices,
        .samples = VK_SAMPLE_COUNT_1_BIT,
        .usage = m_usage };
    if ( !Check( vkCreateImage( device, &info, nullptr, &image ), "vkCreateImage" ) )
        return;
    TakeMemory();

    const VkImageMemoryBarrier2 barrier{ .sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2,
        .dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
        .dstAccessMask = VK_ACCESS_2_MEMORY_READ_BIT | VK_ACCESS_2_MEMORY_WRITE_BIT,
        .newLayout = VK_IMAGE_LAYOUT_GENERAL,
        .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
        .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
        .image = image,
        .subresourceRange = { aspects, 0, VK_REMAINING_MIP_LEVELS, 0, VK_REMAINING_ARRAY_LAYERS } };
    const VkDependencyInfo dependency{ .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO,
        .imageMemoryBarrierCount = 1,
        .pImageMemoryBarriers = &barrier };
    vkCmdPipelineBarrier2( GetStream().Record(), &dependency );
}

Image::~Image()
{
    const VkDevice device = GetContext().device;
    for ( const auto& [view, made] : m_views )
        vkDestroyImageView( device, made, nullptr );
    vkDestroyImage( device, image, nullptr );
    if ( m_pool )
        m_pool->GiveBack( m_memory );
}

void Image::TakeMemory()
{
    VkMemoryRequirements needs;
    vkGetImageMemoryRequirements( GetContext().device, image, &needs );
    const unsigned kind = FindMemoryType( needs.memoryTypeBits, VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT );
    if ( needs.size <= cLargestShared )
    {
        m_pool = &GetPool( kind );
        m_memory = m_pool->Take( needs.size, needs.alignment, kind );
    }
    else
    {
        m_own = std::make_unique<CardMemory>( needs.size, kind );
        m_memory.block = m_own.get();
    }
    if ( m_memory.block && *m_memory.block )
        Check( vkBindImageMemory( GetContext().device, image, m_memory.block->memory, m_memory.start ),
            "vkBindImageMemory" );
}

VkImageView Image::GetView( const Descriptor& descriptor, ViewKind kind, Purpose purpose )
{
    const bool volume = description.shape == Shape::Texture3D;
    View view{ GetViewType( kind == ViewKind::Unknown ? descriptor.view : kind, description ),
        descriptor.format, purpose, descriptor.firstLevel, descriptor.levels, descriptor.firstSlice,
        descriptor.slices };
    if ( purpose == Target )
        view.type =
            description.shape == Shape::Texture1D ? VK_IMAGE_VIEW_TYPE_1D_ARRAY : VK_IMAGE_VIEW_TYPE_2D_ARRAY;
    else if ( !Suits( view.type, description ) )
        return nullptr;
    else if ( volume )
        view.firstSlice = 0, view.slices = 1;
    else if ( view.type == VK_IMAGE_VIEW_TYPE_CUBE )
        view.slices = cCubeFaces;
    else if ( view.type == VK_IMAGE_VIEW_TYPE_1D || view.type == VK_IMAGE_VIEW_TYPE_2D )
        view.slices = 1;

    const auto found = std::ranges::find( m_views, view, &std::pair<View, VkImageView>::first );
    return found != m_views.end() ? found->second : m_views.emplace_back( view, CreateView( view ) ).second;
}

VkImageView Image::CreateView( const View& view ) const
{
    constexpr VkImageUsageFlags cAttachments =
        VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT | VK_IMAGE_USAGE_DEPTH_STENCIL_ATTACHMENT_BIT;
    constexpr VkImageUsageFlags cUses[] = {
        VK_IMAGE_USAGE_SAMPLED_BIT, VK_IMAGE_USAGE_STORAGE_BIT, cAttachments };
    const VkImageViewUsageCreateInfo usage{
        .sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_USAGE_CREATE_INFO, .usage = m_usage & cUses[view.purpose] };
    if ( !usage.usage )
        return nullptr;
    const VkImageViewCreateInfo info{ .sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO,
        .pNext = &usage,
        .image = image,
        .viewType = view.type,
        .format = depth ? format : GetColourFormat( view.format ),
        .components = view.purpose == Read ? GetChannels( view.format ) : VkComponentMapping{},
        .subresourceRange = { depth && view.purpose != Target ? GetReadAspect( view.format ) : aspects,
            view.firstLevel, view.levels, view.firstSlice, view.slices } };
    VkImageView made = nullptr;
    Check( vkCreateImageView( GetContext().device, &info, nullptr, &made ), "vkCreateImageView" );
    return made;
}

VkImageSubresourceLayers Image::GetPart( unsigned subresource, VkImageAspectFlags part ) const
{
    return { part, subresource % description.levels, subresource / description.levels, 1 };
}

} // namespace Gpu::Vulkan
