#include <platform/gpu/vulkan/View.h>

#include <algorithm>
#include <map>
#include <thread>

#include <platform/gpu/vulkan/Copies.h>
#include <platform/win32/Host.h>

namespace Gpu::Vulkan
{
namespace
{

using namespace std::chrono_literals;

constexpr auto cHiddenFrame = 100ms; ///< what a program waits for while nobody sees its window
constexpr auto cCopyInterval = 500ms;
constexpr std::uint64_t cPatience = std::chrono::nanoseconds( 1s ).count();

/// Screens take the numbers as they are.
DXGI_FORMAT WithoutCurve( DXGI_FORMAT format )
{
    switch ( format )
    {
    case DXGI_FORMAT_R8G8B8A8_UNORM_SRGB:
        return DXGI_FORMAT_R8G8B8A8_UNORM;
    case DXGI_FORMAT_B8G8R8A8_UNORM_SRGB:
        return DXGI_FORMAT_B8G8R8A8_UNORM;
    default:
        return format;
    }
}

VkImageMemoryBarrier2 DescribeChange( VkImage image, VkImageLayout from, VkImageLayout to )
{
    return { .sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2,
        .srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
        .srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT,
        .dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
        .dstAccessMask = VK_ACCESS_2_MEMORY_READ_BIT | VK_ACCESS_2_MEMORY_WRITE_BIT,
        .oldLayout = from,
        .newLayout = to,
        .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
        .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
        .image = image,
        .subresourceRange = { VK_IMAGE_ASPECT_COLOR_BIT, 0, 1, 0, 1 } };
}

void Change( VkCommandBuffer commands, const VkImageMemoryBarrier2& change )
{
    const VkDependencyInfo info{ .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO,
        .imageMemoryBarrierCount = 1,
        .pImageMemoryBarriers = &change };
    vkCmdPipelineBarrier2( commands, &info );
}

/// A little shorter than a frame of the fastest monitor, so that a screen that keeps the time itself is never missed.
std::chrono::nanoseconds GetShortestFrame()
{
    Win32::Host& host = Win32::GetHost();
    const std::lock_guard lock( host.mutex );
    unsigned frequency = 1;
    for ( const Win32::Host::Monitor& monitor : host.monitors )
        frequency = std::max( frequency, monitor.frequency );
    return std::chrono::nanoseconds( 950ms ) / frequency;
}

VkOffset3D GetEnd( std::uint64_t width, std::uint64_t height )
{
    return { int( width ), int( height ), 1 };
}

struct Views
{
    std::mutex mutex;
    std::map<Win32::HWND, std::shared_ptr<View>> open;
};

Views& GetViews()
{
    static Views& s_views = *new Views; // never destroyed: queues may outlive main
    return s_views;
}

} // namespace

void OpenView( Win32::HWND window, View::CreateSurface createSurface )
{
    const std::lock_guard lock( GetViews().mutex );
    GetViews().open[window] = std::make_shared<View>( std::move( createSurface ) );
}

void CloseView( Win32::HWND window )
{
    std::weak_ptr<View> view = FindView( window );
    {
        const std::lock_guard lock( GetViews().mutex );
        GetViews().open.erase( window );
    }
    while ( !view.expired() )
        std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) ); // a picture is on its way there
}

std::shared_ptr<View> FindView( Win32::HWND window )
{
    const std::lock_guard lock( GetViews().mutex );
    const auto found = GetViews().open.find( window );
    return found != GetViews().open.end() ? found->second : nullptr;
}

View::~View()
{
    const Context& context = GetContext();
    DestroyChain();
    if ( m_pool )
    {
        vkDestroyCommandPool( context.device, m_pool, nullptr );
        vkDestroyFence( context.device, m_free, nullptr );
        vkDestroyFence( context.device, m_done, nullptr );
    }
    if ( m_surface )
        vkDestroySurfaceKHR( context.instance, m_surface, nullptr );
}

std::shared_ptr<Image> View::Copy( const Resource& texture )
{
    const ResourceDesc& source = texture.description;
    const ResourceDesc wanted{
        Shape::Texture2D, Heap::Card, WithoutCurve( source.format ), source.width, source.height };
    const auto fits = [&]( const std::shared_ptr<Image>& picture )
    {
        const ResourceDesc& old = picture->description;
        return old.format == wanted.format && old.width == wanted.width && old.height == wanted.height;
    };
    std::erase_if( m_pictures, [&]( const auto& picture ) { return !fits( picture ); } );
    const auto spare = std::ranges::find_if(
        m_pictures, []( const std::shared_ptr<Image>& picture ) { return picture.use_count() == 1; } );
    const std::shared_ptr<Image> picture =
        spare != m_pictures.end() ? *spare
                                  : m_pictures.emplace_back( std::make_shared<Image>( wanted, false ) );
    return CopyOut( texture, picture ) ? picture : nullptr;
}

bool View::IsCopyDue()
{
    const auto now = std::chrono::steady_clock::now();
    if ( now - m_copied < cCopyInterval )
        return false;
    m_copied = now;
    return true;
}

VkPresentModeKHR View::ChooseMode( const Commands::Present& command ) const
{
    if ( command.syncInterval > 0 )
        return VK_PRESENT_MODE_FIFO_KHR;
    const VkPresentModeKHR wanted =
        command.tearing ? VK_PRESENT_MODE_IMMEDIATE_KHR : VK_PRESENT_MODE_MAILBOX_KHR;
    unsigned count = 0;
    vkGetPhysicalDeviceSurfacePresentModesKHR( GetContext().physicalDevice, m_surface, &count, nullptr );
    std::vector<VkPresentModeKHR> modes( count );
    vkGetPhysicalDeviceSurfacePresentModesKHR( GetContext().physicalDevice, m_surface, &count, modes.data() );
    return std::ranges::count( modes, wanted ) ? wanted : VK_PRESENT_MODE_FIFO_KHR;
}

void View::DestroyChain()
{
    if ( !m_chain )
        return;
    const Context& context = GetContext();
    {
        const std::lock_guard lock( GetStream().mutex );
        vkQueueWaitIdle( context.queue );
    }
    for ( const VkSemaphore semaphore : m_drawn )
        vkDestroySemaphore( context.device, semaphore, nullptr );
    m_drawn.clear();
    vkDestroySwapchainKHR( context.device, std::exchange( m_chain, nullptr ), nullptr );
}

bool View::CreateChain( VkPresentModeKHR mode )
{
    const Context& context = GetContext();
    VkSurfaceCapabilitiesKHR able;
    if ( vkGetPhysicalDeviceSurfaceCapabilitiesKHR( context.physicalDevice, m_surface, &able ) !=
             VK_SUCCESS ||
         able.currentExtent.width == 0 || able.currentExtent.height == 0 )
        return false;
    if ( m_chain && m_mode == mode && m_size.width == able.currentExtent.width &&
         m_size.height == able.currentExtent.height )
        return true;
    DestroyChain();
    const VkSwapchainCreateInfoKHR info{ .sType = VK_STRUCTURE_TYPE_SWAPCHAIN_CREATE_INFO_KHR,
        .surface = m_surface,
        .minImageCount = std::min( std::max( able.minImageCount, 3u ), std::max( able.maxImageCount, 3u ) ),
        .imageFormat = VK_FORMAT_B8G8R8A8_UNORM,
        .imageColorSpace = VK_COLOR_SPACE_SRGB_NONLINEAR_KHR,
        .imageExtent = able.currentExtent,
        .imageArrayLayers = 1,
        .imageUsage = VK_IMAGE_USAGE_TRANSFER_DST_BIT,
        .preTransform = able.currentTransform,
        .compositeAlpha = VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR,
        .presentMode = mode,
        .clipped = true };
    if ( !Check( vkCreateSwapchainKHR( context.device, &info, nullptr, &m_chain ), "vkCreateSwapchainKHR" ) )
        return false;
    m_mode = mode;
    m_size = able.currentExtent;
    unsigned count = 0;
    vkGetSwapchainImagesKHR( context.device, m_chain, &count, nullptr );
    m_images.resize( count );
    vkGetSwapchainImagesKHR( context.device, m_chain, &count, m_images.data() );
    m_drawn.resize( count );
    for ( VkSemaphore& semaphore : m_drawn )
    {
        const VkSemaphoreCreateInfo kind{ .sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO };
        Check( vkCreateSemaphore( context.device, &kind, nullptr, &semaphore ), "vkCreateSemaphore" );
    }
    return true;
}

bool View::Begin( const Commands::Present& command )
{
    const Context& context = GetContext();
    if ( !m_surface && !m_failed )
    {
        m_surface = m_createSurface( context.instance );
        VkBool32 able = false;
        m_failed = !m_surface ||
                   vkGetPhysicalDeviceSurfaceSupportKHR(
                       context.physicalDevice, context.queueFamily, m_surface, &able ) != VK_SUCCESS ||
                   !able;
        if ( m_failed )
        {
            Check( VK_ERROR_SURFACE_LOST_KHR, "showing a window" );
            return false;
        }
        const VkFenceCreateInfo fence{ .sType = VK_STRUCTURE_TYPE_FENCE_CREATE_INFO };
        vkCreateFence( context.device, &fence, nullptr, &m_free );
        vkCreateFence( context.device, &fence, nullptr, &m_done );
        const VkCommandPoolCreateInfo pool{ .sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
            .flags = VK_COMMAND_POOL_CREATE_RESET_COMMAND_BUFFER_BIT,
            .queueFamilyIndex = context.queueFamily };
        vkCreateCommandPool( context.device, &pool, nullptr, &m_pool );
        const VkCommandBufferAllocateInfo commands{ .sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
            .commandPool = m_pool,
            .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
            .commandBufferCount = 1 };
        vkAllocateCommandBuffers( context.device, &commands, &m_commands );
    }
    return !m_failed && CreateChain( ChooseMode( command ) );
}

void View::Record( const Image& picture, VkImage target ) const
{
    const VkCommandBufferBeginInfo begin{ .sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO,
        .flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT };
    vkBeginCommandBuffer( m_commands, &begin );
    constexpr VkImageLayout cWritten = VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL;
    Change( m_commands, DescribeChange( target, VK_IMAGE_LAYOUT_UNDEFINED, cWritten ) );
    constexpr VkImageSubresourceLayers cWhole{ VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1 };
    const VkImageBlit region{ cWhole, { {}, GetEnd( picture.description.width, picture.description.height ) },
        cWhole, { {}, GetEnd( m_size.width, m_size.height ) } };
    vkCmdBlitImage(
        m_commands, picture.image, VK_IMAGE_LAYOUT_GENERAL, target, cWritten, 1, &region, VK_FILTER_LINEAR );
    Change( m_commands, DescribeChange( target, cWritten, VK_IMAGE_LAYOUT_PRESENT_SRC_KHR ) );
    vkEndCommandBuffer( m_commands );
}

void View::Show( std::shared_ptr<Image> picture, const Commands::Present& command )
{
    const Context& context = GetContext();
    const std::lock_guard lock( m_mutex );
    // A minimized window may keep its size, and then takes pictures as fast as they come.
    if ( Win32::IsIconic( command.window ) || !Begin( command ) )
        return std::this_thread::sleep_for( cHiddenFrame );

    unsigned index = 0;
    const VkResult found =
        vkAcquireNextImageKHR( context.device, m_chain, cPatience, nullptr, m_free, &index );
    if ( found != VK_SUCCESS && found != VK_SUBOPTIMAL_KHR )
        return DestroyChain(); // the window has changed: the next picture finds a new chain
    vkWaitForFences( context.device, 1, &m_free, true, UINT64_MAX );
    vkResetFences( context.device, 1, &m_free );

    Record( *picture, m_images[index] );
    const VkCommandBufferSubmitInfo commands{
        .sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_SUBMIT_INFO, .commandBuffer = m_commands };
    const VkSemaphoreSubmitInfo drawn{ .sType = VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO,
        .semaphore = m_drawn[index],
        .stageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT };
    const VkSubmitInfo2 work{ .sType = VK_STRUCTURE_TYPE_SUBMIT_INFO_2,
        .commandBufferInfoCount = 1,
        .pCommandBufferInfos = &commands,
        .signalSemaphoreInfoCount = 1,
        .pSignalSemaphoreInfos = &drawn };
    const VkPresentInfoKHR present{ .sType = VK_STRUCTURE_TYPE_PRESENT_INFO_KHR,
        .waitSemaphoreCount = 1,
        .pWaitSemaphores = &m_drawn[index],
        .swapchainCount = 1,
        .pSwapchains = &m_chain,
        .pImageIndices = &index };
    VkResult shown;
    {
        const std::lock_guard queue( GetStream().mutex );
        Check( vkQueueSubmit2( context.queue, 1, &work, m_done ), "vkQueueSubmit2" );
        shown = vkQueuePresentKHR( context.queue, &present );
    }
    vkWaitForFences( context.device, 1, &m_done, true, UINT64_MAX );
    vkResetFences( context.device, 1, &m_done );
    if ( shown != VK_SUCCESS && shown != VK_SUBOPTIMAL_KHR )
        DestroyChain();

    // Not every display keeps the time.
    if ( command.syncInterval > 0 )
        std::this_thread::sleep_until( m_shown + command.syncInterval * GetShortestFrame() );
    m_shown = std::chrono::steady_clock::now();
}

} // namespace Gpu::Vulkan
