#pragma once

#include <string_view>

#include <platform/d3d12/D3D12.h>
#include <vorl/memory/RoundUp.h>

/// The long forms in which Direct3D asks for memory.
namespace Ogre
{

/// To the 256 bytes at which constants and acceleration structures begin.
constexpr UINT64 roundUpBufferSize( UINT64 size )
{
    return Vorl::RoundUp( size, D3D12_CONSTANT_BUFFER_DATA_PLACEMENT_ALIGNMENT );
}

D3D12_RESOURCE_DESC describeBuffer( UINT64 size, D3D12_RESOURCE_FLAGS flags = D3D12_RESOURCE_FLAG_NONE );
D3D12_RESOURCE_DESC describeTexture2D(
    DXGI_FORMAT format, UINT width, UINT height, D3D12_RESOURCE_FLAGS flags );

/// A texture that the card does not take throws; any other failure ends the program.
ComPtr<ID3D12Resource> createCommittedResource( ID3D12Device& device, D3D12_HEAP_TYPE heap,
    const D3D12_RESOURCE_DESC& description, D3D12_RESOURCE_STATES state, std::string_view name,
    const D3D12_CLEAR_VALUE* clearValue = nullptr );

/// How one subresource lies in a buffer that it is copied to or from.
struct D3D12Footprint
{
    D3D12Footprint( ID3D12Device& device, const D3D12_RESOURCE_DESC& description, UINT subresource );

    D3D12_TEXTURE_COPY_LOCATION in( ID3D12Resource* buffer ) const
    {
        return { buffer, D3D12_TEXTURE_COPY_TYPE_PLACED_FOOTPRINT, { layout } };
    }

    D3D12_PLACED_SUBRESOURCE_FOOTPRINT layout;
    UINT rows = 0;
    UINT64 rowSize = 0;
    UINT64 size = 0;
};

inline D3D12_TEXTURE_COPY_LOCATION locateSubresource( ID3D12Resource* texture, UINT subresource )
{
    return { texture, D3D12_TEXTURE_COPY_TYPE_SUBRESOURCE_INDEX, { .SubresourceIndex = subresource } };
}

} // namespace Ogre
