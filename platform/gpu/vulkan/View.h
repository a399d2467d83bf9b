#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include <platform/gpu/Commands.h>
#include <platform/gpu/vulkan/Contents.h>
#include <platform/gpu/vulkan/Image.h>

namespace Gpu::Vulkan
{

/// A window that somebody sees, with its swap chain.
class View
{
public:
    using CreateSurface = std::function<VkSurfaceKHR( VkInstance )>;

    explicit View( CreateSurface createSurface )
        : m_createSurface( std::move( createSurface ) )
    {
    }

    View( const View& ) = delete;
    ~View();

    // While lists are translated:

    /// Notes what a texture looks like at this point of the queue.
    std::shared_ptr<Image> Copy( const Resource& texture );

    /// Now and then also the desktop in memory gets the picture, for reports of crashes.
    bool IsCopyDue();

    /// Shows what was noted, once the card is done with it, and waits for the screen as the command asks. Nobody may
    /// hold a lock.
    void Show( std::shared_ptr<Image> picture, const Commands::Present& command );

private:
    bool Begin( const Commands::Present& command );
    bool CreateChain( VkPresentModeKHR mode );
    void DestroyChain();
    VkPresentModeKHR ChooseMode( const Commands::Present& command ) const;
    void Record( const Image& picture, VkImage target ) const;

    const CreateSurface m_createSurface;
    std::mutex m_mutex; ///< for what follows
    VkSurfaceKHR m_surface = nullptr;
    bool m_failed = false;
    VkSwapchainKHR m_chain = nullptr;
    VkPresentModeKHR m_mode = VK_PRESENT_MODE_FIFO_KHR;
    VkExtent2D m_size{};
    std::vector<VkImage> m_images;
    std::vector<VkSemaphore> m_drawn; ///< one for each image
    VkFence m_free = nullptr;         ///< an image can be drawn to
    VkFence m_done = nullptr;         ///< it has been
    VkCommandPool m_pool = nullptr;
    VkCommandBuffer m_commands = nullptr;
    std::chrono::steady_clock::time_point m_shown;

    // Guarded by the stream.
    std::vector<std::shared_ptr<Image>> m_pictures;
    std::chrono::steady_clock::time_point m_copied;
};

/// From now on the window is seen, until it is closed. The desktop in memory then gets a picture only twice a second.
void OpenView( Win32::HWND window, View::CreateSurface createSurface );
void CloseView( Win32::HWND window );

/// Null for a window in memory alone.
std::shared_ptr<View> FindView( Win32::HWND window );

} // namespace Gpu::Vulkan
