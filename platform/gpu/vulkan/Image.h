#pragma once

#include <platform/gpu/Descriptor.h>
#include <platform/gpu/vulkan/Pool.h>
#include <platform/gpu/vulkan/Stream.h>
#include <platform/gpu/vulkan/TexelFormat.h>

namespace Gpu::Vulkan
{

/// The card's own memory.
class CardMemory
{
public:
    static constexpr std::uint64_t cSize = 32 << 20; ///< of what many share

    CardMemory( std::uint64_t size, unsigned kind );
    CardMemory( const CardMemory& ) = delete;
    ~CardMemory();

    explicit operator bool() const { return memory; }

    VkDeviceMemory memory = nullptr;
};

/// A texture that lives on the card. It stays in the general layout, which suits all uses.
class Image
{
public:
    enum Purpose : std::uint8_t
    {
        Read,
        Write, ///< in any order
        Target
    };

    /// As a depth buffer, or for colours. Its contents are undefined.
    Image( const ResourceDesc& description, bool depth );
    Image( const Image& ) = delete;
    ~Image();

    /// Null when it cannot be seen so. `kind` is what a program expects; for targets it says nothing.
    VkImageView GetView( const Descriptor& view, ViewKind kind, Purpose purpose );

    /// For copies: one level of one slice.
    VkImageSubresourceLayers GetPart( unsigned subresource, VkImageAspectFlags aspects ) const;

    const ResourceDesc description;
    const bool depth;
    const VkFormat format;
    const VkImageAspectFlags aspects;
    VkImage image = nullptr;
    Used used;

    // For tests: its first block of texels as of one batch.
    std::vector<std::byte> firstBlock;
    std::uint64_t firstBlockBatch = ~std::uint64_t();

private:
    struct View
    {
        bool operator==( const View& ) const = default;

        VkImageViewType type;
        DXGI_FORMAT format;
        Purpose purpose;
        std::uint8_t firstLevel;
        std::uint8_t levels;
        std::uint16_t firstSlice;
        std::uint16_t slices;
    };

    VkImageView CreateView( const View& view ) const;

    void TakeMemory();

    std::unique_ptr<CardMemory> m_own; ///< only large ones have such
    Pool<CardMemory>* m_pool = nullptr;
    Pool<CardMemory>::Piece m_memory;
    VkImageUsageFlags m_usage = 0;
    std::vector<std::pair<View, VkImageView>> m_views;
};

} // namespace Gpu::Vulkan
