#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include <platform/gpu/Format.h>
#include <platform/gpu/vulkan/Contents.h>

namespace Gpu
{

/// Never 0, and never used again.
using ResourceId = std::uint32_t;

/// A GPU address is an address in memory.
using Address = std::uint64_t;

/// What discarded contents turn into.
inline constexpr std::byte cDiscarded{ 0xCD };

/// What a resource is ready for; the reading states combine. The numbers are those of Direct3D 12.
enum State : std::uint32_t
{
    Common = 0,
    VerticesAndConstants = 0x1,
    Indices = 0x2,
    RenderTarget = 0x4,
    UnorderedAccess = 0x8,
    DepthWrite = 0x10,
    DepthRead = 0x20,
    NonPixelShaderResource = 0x40,
    PixelShaderResource = 0x80,
    CopyDestination = 0x400,
    CopySource = 0x800,
    AccelerationStructure = 0x400000,
    ShadingRateSource = 0x1000000
};

enum class Heap
{
    Card,
    Upload,
    Readback,
    Descriptors
};
enum class Shape
{
    Buffer,
    Texture1D,
    Texture2D,
    Texture3D
};

struct ResourceDesc
{
    Shape shape = Shape::Buffer;
    Heap heap = Heap::Card;
    DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
    std::uint64_t width = 0; ///< of a buffer: its bytes
    unsigned height = 1;
    unsigned depth = 1;
    unsigned slices = 1; ///< of an array; a cube has six
    unsigned levels = 1;

    /// Whether a card could have it.
    bool IsValid() const;
};

/// Where one level of one slice lies. Rows are rows of blocks.
struct Subresource
{
    std::uint64_t offset = 0;
    std::uint64_t rowBytes = 0;
    std::uint64_t rowPitch = 0;
    unsigned rows = 0;
    unsigned width = 0;
    unsigned height = 0;
    unsigned depth = 0;

    std::uint64_t GetSlicePitch() const { return rowPitch * rows; }

    std::uint64_t GetSize() const { return GetSlicePitch() * depth; }
};

/// Subresource `index`, which is slice * levels + level, at offset 0. Outside the card rows are padded to 256 bytes.
Subresource DescribeSubresource( const ResourceDesc& description, unsigned index );

constexpr std::uint64_t AlignUp( std::uint64_t value, std::uint64_t alignment )
{
    return ( value + alignment - 1 ) / alignment * alignment;
}

/// A buffer or a texture, which begins as zeros. Device makes it.
class Resource
{
public:
    Resource( ResourceId id, const ResourceDesc& description, std::uint32_t state );

    bool IsBuffer() const { return description.shape == Shape::Buffer; }

    /// Null when there was no memory. They are fetched from the card where they have to be, so ask for those of a
    /// texture only when the card is done with it, and again after each draw.
    std::byte* GetBytes() const;

    /// Only buffers have one.
    Address GetAddress() const { return m_address; }

    /// The bytes of a buffer that stand for an address in it. They can lie elsewhere once its contents were exchanged.
    std::byte* GetBytesAt( Address address ) const { return GetBytes() + ( address - m_address ); }

    std::uint64_t GetSize() const { return subresources.back().offset + subresources.back().GetSize(); }

    const ResourceId id;
    const ResourceDesc description;
    const std::vector<Subresource> subresources;

    // Guarded by the device.
    std::string name;
    std::uint32_t state;
    bool promoted = false; ///< it left the common state by being used
    bool resident = true;

    mutable Vulkan::Contents contents; ///< guarded by Vulkan's stream

private:
    const std::shared_ptr<Vulkan::Memory>
        m_place; ///< of a buffer: so its address is nobody else's while it lives
    const Address m_address;
};

} // namespace Gpu
