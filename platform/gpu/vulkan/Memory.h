#pragma once

#include <cstddef>

#include <platform/gpu/vulkan/Stream.h>

namespace Gpu::Vulkan
{

/// Bytes that the processor and Vulkan share, which begin as zeros. They have the same address for both.
class Memory
{
public:
    /// A place for Vulkan.
    struct Part
    {
        VkBuffer buffer = nullptr;
        VkDeviceSize offset = 0;
    };

    explicit Memory( std::uint64_t size );
    Memory( const Memory& ) = delete;
    ~Memory();

    /// Null when there was no memory. They begin at a multiple of 256 bytes.
    std::byte* GetBytes() const { return m_bytes; }

    std::uint64_t GetSize() const { return m_size; }

    Part GetPart( std::uint64_t offset );

    Used used;

private:
    void Import();

    const std::uint64_t m_size;
    void* const m_block;
    std::byte* const m_bytes;
    // Vulkan sees whole pages.
    VkBuffer m_buffer = nullptr;
    VkDeviceMemory m_pages = nullptr;
    VkDeviceSize m_start = 0; ///< of the bytes in them
};

} // namespace Gpu::Vulkan
