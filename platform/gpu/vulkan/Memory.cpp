#include <platform/gpu/vulkan/Memory.h>

#include <cstdlib>

namespace Gpu::Vulkan
{
namespace
{

constexpr std::uint64_t cAlignment = 256;

constexpr VkBufferUsageFlags cAllUses =
    VK_BUFFER_USAGE_TRANSFER_SRC_BIT | VK_BUFFER_USAGE_TRANSFER_DST_BIT | VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT |
    VK_BUFFER_USAGE_STORAGE_BUFFER_BIT | VK_BUFFER_USAGE_UNIFORM_TEXEL_BUFFER_BIT |
    VK_BUFFER_USAGE_STORAGE_TEXEL_BUFFER_BIT | VK_BUFFER_USAGE_VERTEX_BUFFER_BIT |
    VK_BUFFER_USAGE_INDEX_BUFFER_BIT;

std::byte* Align( void* block )
{
    const auto address = reinterpret_cast<std::uintptr_t>( block );
    return reinterpret_cast<std::byte*>( ( address + cAlignment - 1 ) / cAlignment * cAlignment );
}

} // namespace

Memory::Memory( std::uint64_t size )
    : m_size( size )
    , m_block( std::calloc( size + cAlignment, 1 ) ) // pages cost nothing until they are used
    , m_bytes( Align( m_block ) )
{
}

Memory::~Memory()
{
    if ( m_buffer )
    {
        vkDestroyBuffer( GetContext().device, m_buffer, nullptr );
        vkFreeMemory( GetContext().device, m_pages, nullptr );
    }
    std::free( m_block );
}

Memory::Part Memory::GetPart( std::uint64_t offset )
{
    if ( !m_buffer )
        Import();
    return { m_buffer, m_start + offset };
}

void Memory::Import()
{
    constexpr auto cKind = VK_EXTERNAL_MEMORY_HANDLE_TYPE_HOST_ALLOCATION_BIT_EXT;
    const Context& context = GetContext();
    const auto address = reinterpret_cast<std::uintptr_t>( m_bytes );
    m_start = address % context.hostAlignment;
    void* const first = m_bytes - m_start;
    const VkDeviceSize size =
        ( m_start + m_size + context.hostAlignment - 1 ) / context.hostAlignment * context.hostAlignment;

    const VkExternalMemoryBufferCreateInfo external{
        .sType = VK_STRUCTURE_TYPE_EXTERNAL_MEMORY_BUFFER_CREATE_INFO, .handleTypes = cKind };
    const VkBufferCreateInfo bufferInfo{
        .sType = VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO, .pNext = &external, .size = size, .usage = cAllUses };
    Check( vkCreateBuffer( context.device, &bufferInfo, nullptr, &m_buffer ), "vkCreateBuffer" );
    VkMemoryRequirements needs;
    vkGetBufferMemoryRequirements( context.device, m_buffer, &needs );
    VkMemoryHostPointerPropertiesEXT properties{
        .sType = VK_STRUCTURE_TYPE_MEMORY_HOST_POINTER_PROPERTIES_EXT };
    Check( context.getHostPointerProperties( context.device, cKind, first, &properties ),
        "vkGetMemoryHostPointerPropertiesEXT" );

    const VkImportMemoryHostPointerInfoEXT import{
        .sType = VK_STRUCTURE_TYPE_IMPORT_MEMORY_HOST_POINTER_INFO_EXT,
        .handleType = cKind,
        .pHostPointer = first };
    const VkMemoryAllocateInfo info{ .sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO,
        .pNext = &import,
        .allocationSize = size,
        .memoryTypeIndex = FindMemoryType(
            needs.memoryTypeBits & properties.memoryTypeBits, VK_MEMORY_PROPERTY_HOST_COHERENT_BIT ) };
    Check( vkAllocateMemory( context.device, &info, nullptr, &m_pages ), "vkAllocateMemory" );
    Check( vkBindBufferMemory( context.device, m_buffer, m_pages, 0 ), "vkBindBufferMemory" );
}

} // namespace Gpu::Vulkan
