#pragma once

#include <cstddef>

#include <platform/gpu/vulkan/Pool.h>
#include <platform/gpu/vulkan/Stream.h>

namespace Gpu::Vulkan
{

/// Pages that the processor and Vulkan share. They begin as zeros, and cost nothing until they are used.
class Pages
{
public:
    static constexpr std::uint64_t cSize = 4 << 20; ///< of those that many share

    explicit Pages( std::uint64_t size );
    Pages( const Pages& ) = delete;
    ~Pages();

    explicit operator bool() const { return m_bytes; }

    std::uint64_t GetSize() const { return m_size; }

    std::byte* GetBytes() const { return m_bytes; }

    /// Vulkan sees them from the first call on.
    VkBuffer GetBuffer();

private:
    void Import();

    std::uint64_t m_size = 0;
    void* m_mapping = nullptr;
    std::byte* m_bytes = nullptr;
    VkBuffer m_buffer = nullptr;
    VkDeviceMemory m_memory = nullptr;
};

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

    Part GetPart( std::uint64_t offset ) { return { m_piece.block->GetBuffer(), m_piece.start + offset }; }

    Used used;

private:
    const std::uint64_t m_size;
    std::unique_ptr<Pages> m_own; ///< only large ones have such
    Pool<Pages>::Piece m_piece;
    std::byte* m_bytes = nullptr;
};

} // namespace Gpu::Vulkan
