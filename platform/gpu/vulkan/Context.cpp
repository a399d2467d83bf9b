#include <platform/gpu/vulkan/Context.h>

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include <pthread.h>

#include <platform/gpu/Machine.h>

#ifdef __SANITIZE_THREAD__
/// The thread sanitizer does not see into the driver.
extern "C" const char* __tsan_default_options()
{
    return "ignore_noninstrumented_modules=1";
}
#endif

namespace Gpu::Vulkan
{
namespace
{

constexpr const char* cExtensions[] = { VK_EXT_EXTERNAL_MEMORY_HOST_EXTENSION_NAME,
    VK_EXT_ROBUSTNESS_2_EXTENSION_NAME, VK_EXT_CUSTOM_BORDER_COLOR_EXTENSION_NAME };

/// For windows that are seen, where the system has them.
constexpr const char* cSurfaceExtensions[] = {
    VK_KHR_SURFACE_EXTENSION_NAME, "VK_KHR_xlib_surface", "VK_KHR_xcb_surface", "VK_KHR_wayland_surface" };

/// Whether a list of what is there has that name.
bool Has( const std::vector<VkExtensionProperties>& extensions, std::string_view name )
{
    return std::ranges::any_of( extensions,
        [name]( const VkExtensionProperties& extension ) { return name == extension.extensionName; } );
}

/// Only layers that somebody has switched on for a check say anything.
VkBool32 Listen( VkDebugUtilsMessageSeverityFlagBitsEXT, VkDebugUtilsMessageTypeFlagsEXT,
    const VkDebugUtilsMessengerCallbackDataEXT* message, void* )
{
    // Direct3D filters depth that is read as a texture. So does llvmpipe, which does not say that it can.
    constexpr std::string_view cFiltersDepth = "magFilter-04553";
    if ( !message->pMessageIdName || !std::string_view( message->pMessageIdName ).ends_with( cFiltersDepth ) )
        GetMachine().Complain( std::string( "Vulkan: " ) + message->pMessage );
    return false;
}

VkInstance CreateInstance()
{
    const VkApplicationInfo application{
        .sType = VK_STRUCTURE_TYPE_APPLICATION_INFO, .apiVersion = VK_API_VERSION_1_3 };
    const VkDebugUtilsMessengerCreateInfoEXT listener{
        .sType = VK_STRUCTURE_TYPE_DEBUG_UTILS_MESSENGER_CREATE_INFO_EXT,
        .messageSeverity =
            VK_DEBUG_UTILS_MESSAGE_SEVERITY_ERROR_BIT_EXT | VK_DEBUG_UTILS_MESSAGE_SEVERITY_WARNING_BIT_EXT,
        .messageType = VK_DEBUG_UTILS_MESSAGE_TYPE_VALIDATION_BIT_EXT,
        .pfnUserCallback = Listen };
    unsigned count = 0;
    vkEnumerateInstanceExtensionProperties( nullptr, &count, nullptr );
    std::vector<VkExtensionProperties> known( count );
    vkEnumerateInstanceExtensionProperties( nullptr, &count, known.data() );
    std::vector<const char*> extensions{ VK_EXT_DEBUG_UTILS_EXTENSION_NAME };
    std::ranges::copy_if( cSurfaceExtensions, std::back_inserter( extensions ),
        [&]( const char* name ) { return Has( known, name ); } );
    const VkInstanceCreateInfo info{ .sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO,
        .pApplicationInfo = &application,
        .enabledExtensionCount = unsigned( extensions.size() ),
        .ppEnabledExtensionNames = extensions.data() };
    VkInstance instance = nullptr;
    if ( vkCreateInstance( &info, nullptr, &instance ) != VK_SUCCESS )
        return nullptr;
    VkDebugUtilsMessengerEXT messenger;
    reinterpret_cast<PFN_vkCreateDebugUtilsMessengerEXT>( vkGetInstanceProcAddr(
        instance, "vkCreateDebugUtilsMessengerEXT" ) )( instance, &listener, nullptr, &messenger );
    return instance;
}

std::vector<VkExtensionProperties> GetExtensions( VkPhysicalDevice device )
{
    unsigned count = 0;
    vkEnumerateDeviceExtensionProperties( device, nullptr, &count, nullptr );
    std::vector<VkExtensionProperties> extensions( count );
    vkEnumerateDeviceExtensionProperties( device, nullptr, &count, extensions.data() );
    return extensions;
}

/// The better, the higher; 0 for what cannot do all that is needed.
int Rate( VkPhysicalDevice device )
{
    VkPhysicalDeviceProperties properties;
    vkGetPhysicalDeviceProperties( device, &properties );
    const std::vector<VkExtensionProperties> known = GetExtensions( device );
    if ( properties.apiVersion < VK_API_VERSION_1_3 ||
         !std::ranges::all_of( cExtensions, [&]( const char* name ) { return Has( known, name ); } ) )
        return 0;
    switch ( properties.deviceType )
    {
    case VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU:
        return 4;
    case VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU:
        return 3;
    case VK_PHYSICAL_DEVICE_TYPE_VIRTUAL_GPU:
        return 2;
    default:
        return 1;
    }
}

VkPhysicalDevice FindDevice( VkInstance instance )
{
    unsigned count = 0;
    vkEnumeratePhysicalDevices( instance, &count, nullptr );
    std::vector<VkPhysicalDevice> devices( count );
    vkEnumeratePhysicalDevices( instance, &count, devices.data() );
    const auto best = std::ranges::max_element( devices, {}, Rate );
    return best != devices.end() && Rate( *best ) > 0 ? *best : nullptr;
}

unsigned FindQueueFamily( VkPhysicalDevice device )
{
    constexpr VkQueueFlags cNeeded = VK_QUEUE_GRAPHICS_BIT | VK_QUEUE_COMPUTE_BIT;
    unsigned count = 0;
    vkGetPhysicalDeviceQueueFamilyProperties( device, &count, nullptr );
    std::vector<VkQueueFamilyProperties> families( count );
    vkGetPhysicalDeviceQueueFamilyProperties( device, &count, families.data() );
    return unsigned( std::ranges::find_if( families, []( const VkQueueFamilyProperties& family )
                         { return ( family.queueFlags & cNeeded ) == cNeeded; } ) -
                     families.begin() );
}

/// With all that the device can do.
VkDevice CreateDevice( VkPhysicalDevice physicalDevice, unsigned queueFamily )
{
    VkPhysicalDeviceCustomBorderColorFeaturesEXT borders{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_CUSTOM_BORDER_COLOR_FEATURES_EXT };
    VkPhysicalDeviceRobustness2FeaturesEXT robustness{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_ROBUSTNESS_2_FEATURES_EXT, .pNext = &borders };
    VkPhysicalDeviceVulkan13Features features13{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_3_FEATURES, .pNext = &robustness };
    VkPhysicalDeviceVulkan12Features features12{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_2_FEATURES, .pNext = &features13 };
    VkPhysicalDeviceFeatures2 features{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2, .pNext = &features12 };
    vkGetPhysicalDeviceFeatures2( physicalDevice, &features );

    std::vector<const char*> extensions( std::begin( cExtensions ), std::end( cExtensions ) );
    if ( Has( GetExtensions( physicalDevice ), VK_KHR_SWAPCHAIN_EXTENSION_NAME ) )
        extensions.push_back( VK_KHR_SWAPCHAIN_EXTENSION_NAME );
    const float priority = 1;
    const VkDeviceQueueCreateInfo queue{ .sType = VK_STRUCTURE_TYPE_DEVICE_QUEUE_CREATE_INFO,
        .queueFamilyIndex = queueFamily,
        .queueCount = 1,
        .pQueuePriorities = &priority };
    const VkDeviceCreateInfo info{ .sType = VK_STRUCTURE_TYPE_DEVICE_CREATE_INFO,
        .pNext = &features,
        .queueCreateInfoCount = 1,
        .pQueueCreateInfos = &queue,
        .enabledExtensionCount = unsigned( extensions.size() ),
        .ppEnabledExtensionNames = extensions.data() };
    VkDevice device = nullptr;
    // The driver's threads are called as the one that makes them.
    char name[16] = "";
    pthread_getname_np( pthread_self(), name, sizeof( name ) );
    pthread_setname_np( pthread_self(), "vulkan" );
    const VkResult result = vkCreateDevice( physicalDevice, &info, nullptr, &device );
    pthread_setname_np( pthread_self(), name );
    return result == VK_SUCCESS ? device : nullptr;
}

/// It is never ended: queues may outlive main.
Context Start()
{
    Context context{ .instance = CreateInstance() };
    context.physicalDevice = context.instance ? FindDevice( context.instance ) : nullptr;
    if ( context.physicalDevice )
    {
        context.queueFamily = FindQueueFamily( context.physicalDevice );
        context.device = CreateDevice( context.physicalDevice, context.queueFamily );
    }
    if ( !context.device )
    {
        constexpr char cMissing[] =
            "Nothing is drawn: there is no driver for Vulkan 1.3. On Debian, the package "
            "mesa-vulkan-drivers has one for every machine.";
        std::fprintf( stderr, "%s\n", cMissing );
        GetMachine().Complain( cMissing );
        return context;
    }

    vkGetDeviceQueue( context.device, context.queueFamily, 0, &context.queue );
    vkGetPhysicalDeviceMemoryProperties( context.physicalDevice, &context.memory );
    context.getHostPointerProperties = reinterpret_cast<PFN_vkGetMemoryHostPointerPropertiesEXT>(
        vkGetDeviceProcAddr( context.device, "vkGetMemoryHostPointerPropertiesEXT" ) );
    return context;
}

} // namespace

const Context& GetContext()
{
    static const Context s_context = Start();
    return s_context;
}

const Context* StartContext()
{
    return GetContext().device ? &GetContext() : nullptr;
}

unsigned FindMemoryType( unsigned kinds, VkMemoryPropertyFlags wanted )
{
    const VkPhysicalDeviceMemoryProperties& memory = GetContext().memory;
    for ( unsigned type = 0; type < memory.memoryTypeCount; ++type )
        if ( kinds >> type & 1 && ( memory.memoryTypes[type].propertyFlags & wanted ) == wanted )
            return type;
    return wanted ? FindMemoryType( kinds, 0 ) : 0;
}

bool Check( VkResult result, const char* what )
{
    if ( result != VK_SUCCESS )
        GetMachine().Complain(
            std::string( "Vulkan: " ) + what + " failed with " + std::to_string( result ) );
    if ( result == VK_ERROR_DEVICE_LOST )
        for ( Card& card : GetMachine().cards )
            GetMachine().Lose( card );
    return result == VK_SUCCESS;
}

} // namespace Gpu::Vulkan
