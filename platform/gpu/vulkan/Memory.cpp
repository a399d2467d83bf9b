#include <platform/gpu/vulkan/Memory.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include <sanitizer/asan_interface.h>
#include <sys/mman.h>

namespace Gpu::Vulkan
{
namespace
{

constexpr std::uint64_t cAlignment = 256;
constexpr std::uint64_t cLargestShared = 256 << 10;
constexpr std::uint64_t cPage = 64 << 10; ///< no card asks for more

constexpr VkBufferUsageFlags cAllUses =
    VK_BUFFER_USAGE_TRANSFER_SRC_BIT | VK_BUFFER_USAGE_TRANSFER_DST_BIT | VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT |
    VK_BUFFER_USAGE_STORAGE_BUFFER_BIT | VK_BUFFER_USAGE_UNIFORM_TEXEL_BUFFER_BIT |
    VK_BUFFER_USAGE_STORAGE_TEXEL_BUFFER_BIT | VK_BUFFER_USAGE_VERTEX_BUFFER_BIT |
    VK_BUFFER_USAGE_INDEX_BUFFER_BIT;

constexpr std::uint64_t RoundUp( std::uint64_t size, std::uint64_t granule )
{
    return ( size + granule - 1 ) / granule * granule;
}

/// Large ones that nobody uses now: new pages cost a system call and faults, and each frame needs some.
struct Spares
{
    static constexpr std::size_t cMost = 2;
    static constexpr std::uint64_t cLargest = 40 << 20; ///< a picture of 4K

    std::unique_ptr<Pages> Take( std::uint64_t size )
    {
        const std::lock_guard lock( mutex );
        const auto found = std::ranges::find( pages, RoundUp( size, cPage ), &Pages::GetSize );
        if ( found == pages.end() )
            return nullptr;
        std::unique_ptr<Pages> taken = std::move( *found );
        pages.erase( found );
        return taken;
    }

    void GiveBack( std::unique_ptr<Pages> spare )
    {
        if ( spare->GetSize() > cLargest )
            return;
        const std::lock_guard lock( mutex );
        pages.push_back( std::move( spare ) );
        if ( pages.size() > cMost )
            pages.erase( pages.begin() );
    }

    std::mutex mutex;
    std::vector<std::unique_ptr<Pages>> pages;
};

Spares& GetSpares()
{
    static Spares& s_spares = *new Spares; // never destroyed: queues may outlive main
    return s_spares;
}

Pool<Pages>& GetPool()
{
    static Pool<Pages>& s_pool = *new Pool<Pages>; // never destroyed: queues may outlive main
    return s_pool;
}

} // namespace

Pages::Pages( std::uint64_t size )
    : m_size( RoundUp( size, cPage ) )
{
    void* const mapping = mmap(
        nullptr, m_size + cPage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0 );
    if ( mapping == MAP_FAILED )
        return;
    m_mapping = mapping;
    m_bytes = reinterpret_cast<std::byte*>( RoundUp( reinterpret_cast<std::uintptr_t>( mapping ), cPage ) );
    // The address sanitizer sees who writes beside his part.
    ASAN_POISON_MEMORY_REGION( m_bytes, m_size );
}

Pages::~Pages()
{
    if ( m_buffer )
    {
        vkDestroyBuffer( GetContext().device, m_buffer, nullptr );
        vkFreeMemory( GetContext().device, m_memory, nullptr );
    }
    if ( !m_mapping )
        return;
    ASAN_UNPOISON_MEMORY_REGION( m_bytes, m_size );
    munmap( m_mapping, m_size + cPage );
}

VkBuffer Pages::GetBuffer()
{
    if ( !m_buffer )
        Import();
    return m_buffer;
}

void Pages::Import()
{
    constexpr auto cKind = VK_EXTERNAL_MEMORY_HANDLE_TYPE_HOST_ALLOCATION_BIT_EXT;
    const Context& context = GetContext();
    const VkExternalMemoryBufferCreateInfo external{
        .sType = VK_STRUCTURE_TYPE_EXTERNAL_MEMORY_BUFFER_CREATE_INFO, .handleTypes = cKind };
    const VkBufferCreateInfo bufferInfo{ .sType = VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO,
        .pNext = &external,
        .size = m_size,
        .usage = cAllUses };
    Check( vkCreateBuffer( context.device, &bufferInfo, nullptr, &m_buffer ), "vkCreateBuffer" );
    VkMemoryRequirements needs;
    vkGetBufferMemoryRequirements( context.device, m_buffer, &needs );
    VkMemoryHostPointerPropertiesEXT properties{
        .sType = VK_STRUCTURE_TYPE_MEMORY_HOST_POINTER_PROPERTIES_EXT };
    Check( context.getHostPointerProperties( context.device, cKind, m_bytes, &properties ),
        "vkGetMemoryHostPointerPropertiesEXT" );

    const VkImportMemoryHostPointerInfoEXT import{
        .sType = VK_STRUCTURE_TYPE_IMPORT_MEMORY_HOST_POINTER_INFO_EXT,
        .handleType = cKind,
        .pHostPointer = m_bytes };
    const VkMemoryAllocateInfo info{ .sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO,
        .pNext = &import,
        .allocationSize = m_size,
        .memoryTypeIndex = FindMemoryType(
            needs.memoryTypeBits & properties.memoryTypeBits, VK_MEMORY_PROPERTY_HOST_COHERENT_BIT ) };
    Check( vkAllocateMemory( context.device, &info, nullptr, &m_memory ), "vkAllocateMemory" );
    Check( vkBindBufferMemory( context.device, m_buffer, m_memory, 0 ), "vkBindBufferMemory" );
}

Memory::Memory( std::uint64_t size )
    : m_size( size )
{
    const bool shares = size <= cLargestShared;
    bool used = shares;
    if ( shares )
        m_piece =
            GetPool().Take( RoundUp( size + 1, cAlignment ), cAlignment ); // none ends where the next begins
    else
    {
        m_own = GetSpares().Take( size );
        used = m_own != nullptr;
        if ( !used )
            m_own = std::make_unique<Pages>( size );
        m_piece.block = *m_own ? m_own.get() : nullptr;
    }
    if ( !m_piece.block )
        return;
    m_bytes = m_piece.block->GetBytes() + m_piece.start;
    ASAN_UNPOISON_MEMORY_REGION( m_bytes, m_size );
    if ( used )
        std::memset( m_bytes, 0, m_size );
}

Memory::~Memory()
{
    if ( !m_bytes )
        return;
    ASAN_POISON_MEMORY_REGION( m_bytes, m_size );
    if ( m_own )
        GetSpares().GiveBack( std::move( m_own ) );
    else
        GetPool().GiveBack( m_piece );
}

} // namespace Gpu::Vulkan
