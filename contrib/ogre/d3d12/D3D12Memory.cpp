#include <contrib/ogre/d3d12/D3D12Memory.h>

#include <contrib/ogre/d3d12/D3D12Result.h>
#include <platform/com/WideText.h>

namespace Ogre
{

D3D12_RESOURCE_DESC describeBuffer( UINT64 size, D3D12_RESOURCE_FLAGS flags )
{
    return { D3D12_RESOURCE_DIMENSION_BUFFER, 0, size, 1, 1, 1, DXGI_FORMAT_UNKNOWN, { 1, 0 },
        D3D12_TEXTURE_LAYOUT_ROW_MAJOR, flags };
}

D3D12_RESOURCE_DESC describeTexture2D(
    DXGI_FORMAT format, UINT width, UINT height, D3D12_RESOURCE_FLAGS flags )
{
    return { D3D12_RESOURCE_DIMENSION_TEXTURE2D, 0, width, height, 1, 1, format, { 1, 0 },
        D3D12_TEXTURE_LAYOUT_UNKNOWN, flags };
}

ComPtr<ID3D12Resource> createCommittedResource( ID3D12Device& device, D3D12_HEAP_TYPE heap,
    const D3D12_RESOURCE_DESC& description, D3D12_RESOURCE_STATES state, std::string_view name,
    const D3D12_CLEAR_VALUE* clearValue )
{
    const D3D12_HEAP_PROPERTIES properties{ .Type = heap, .CreationNodeMask = 1, .VisibleNodeMask = 1 };
    ComPtr<ID3D12Resource> resource;
    const HRESULT result = device.CreateCommittedResource(
        &properties, D3D12_HEAP_FLAG_NONE, &description, state, clearValue, IID_PPV_ARGS( &resource ) );
    if ( description.Dimension != D3D12_RESOURCE_DIMENSION_BUFFER )
        checkRefusal( device, result, "a texture" );
    checkHResult( result );
    resource->SetName( Com::ToWide( name ).c_str() );
    return resource;
}

D3D12Footprint::D3D12Footprint(
    ID3D12Device& device, const D3D12_RESOURCE_DESC& description, UINT subresource )
{
    device.GetCopyableFootprints( &description, subresource, 1, 0, &layout, &rows, &rowSize, &size );
}

} // namespace Ogre
