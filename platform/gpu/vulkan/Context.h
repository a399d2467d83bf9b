#pragma once

#include <vulkan/vulkan.h>

/// What carries out the work of the cards. Nothing here starts before the first draw.
namespace Gpu::Vulkan
{

/// The machine's graphics card, or else its processor; one for the whole program.
struct Context
{
    VkInstance instance = nullptr;
    VkPhysicalDevice physicalDevice = nullptr;
    VkDevice device = nullptr;
    VkQueue queue = nullptr;
    unsigned queueFamily = 0;
    VkPhysicalDeviceMemoryProperties memory{};
    PFN_vkGetMemoryHostPointerPropertiesEXT getHostPointerProperties = nullptr;
};

/// Starts it. Null where there is no driver, which is told once.
const Context* StartContext();

/// For those who know that it runs.
const Context& GetContext();

/// The first kind of memory that is among `kinds` and has what is wanted.
unsigned FindMemoryType( unsigned kinds, VkMemoryPropertyFlags wanted );

/// Complains of what failed, and answers whether all is well. When the machine's card is lost, so are ours.
bool Check( VkResult result, const char* what );

} // namespace Gpu::Vulkan
