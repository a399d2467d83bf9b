#pragma once

#include <platform/gpu/Resource.h>

namespace Gpu
{

/// In the numbers that both versions of Direct3D use.
struct Sampler
{
    std::uint8_t filter = 0;
    std::array<std::uint8_t, 3> addressing{};
    std::uint8_t comparison = 0;
    std::uint8_t maxAnisotropy = 0;
    Colour border{};

    bool operator==( const Sampler& ) const = default;
};

/// How programs see what a view shows, in the numbers of D3D_SRV_DIMENSION.
enum class ViewKind : std::uint8_t
{
    Unknown, ///< of constants, and of buffers that are bound by their address
    Buffer,
    Texture1D,
    Texture1DArray,
    Texture2D,
    Texture2DArray,
    Multisampled2D,
    Multisampled2DArray,
    Texture3D,
    Cube,
    CubeArray
};

/// A view of a resource, or a sampler, as it lies in a descriptor heap. Zeros are what was never written.
struct Descriptor
{
    enum Kind : std::uint8_t
    {
        Missing,
        Null, ///< a view of nothing, on purpose
        OfBuffer,
        OfTexture,
        OfSampler
    };

    static Descriptor Buffer( Address address ) { return { .kind = OfBuffer, .address = address }; }

    /// From the description of either version of Direct3D.
    static Descriptor DescribeSampler( const auto& sampler )
    {
        using Byte = std::uint8_t;
        return { .kind = OfSampler,
            .sampler = { Byte( sampler.Filter ),
                { Byte( sampler.AddressU ), Byte( sampler.AddressV ), Byte( sampler.AddressW ) },
                Byte( sampler.ComparisonFunc ), Byte( sampler.MaxAnisotropy ),
                std::to_array( sampler.BorderColor ) } };
    }

    Kind kind = Missing;
    bool readOnly = false; ///< of depth
    std::uint8_t firstLevel = 0;
    std::uint8_t levels = 1;
    std::uint16_t firstSlice = 0; ///< of an array or of a volume that is written; a cube has six
    std::uint16_t slices = 1;
    DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
    ResourceId texture = 0;
    Address address = 0;
    Sampler sampler;
    ViewKind view = ViewKind::Unknown;
    std::uint32_t size = 0;   ///< of a buffer's part, in bytes; 0: all from the address on
    std::uint32_t stride = 0; ///< of its elements, where they have one
};

} // namespace Gpu
