#include <platform/desktop/Surfaces.h>

#include <SDL_vulkan.h>

#include <platform/gpu/vulkan/View.h>

namespace Desktop
{

void OfferSurface( Win32::HWND handle, SDL_Window* window )
{
    Gpu::Vulkan::OpenView( handle,
        [window]( VkInstance instance )
        {
            VkSurfaceKHR surface = nullptr;
            SDL_Vulkan_CreateSurface( window, instance, &surface );
            return surface;
        } );
}

void ReleaseSurface( Win32::HWND handle )
{
    Gpu::Vulkan::CloseView( handle );
}

} // namespace Desktop
