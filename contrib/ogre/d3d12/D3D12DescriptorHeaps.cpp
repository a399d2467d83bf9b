#include <contrib/ogre/d3d12/D3D12DescriptorHeaps.h>

#include <contrib/ogre/d3d12/D3D12Result.h>

#include <OgreException.h>

namespace Ogre
{
namespace
{

struct HeapKind
{
    const char* name;
    D3D12_DESCRIPTOR_HEAP_DESC description;
};

constexpr HeapKind cHeapKinds[] = {
    { "CBV_SRV_UAV", { D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV, 32768 } },
    { "SAMPLER", { D3D12_DESCRIPTOR_HEAP_TYPE_SAMPLER, 1024, D3D12_DESCRIPTOR_HEAP_FLAG_SHADER_VISIBLE } },
    { "RTV", { D3D12_DESCRIPTOR_HEAP_TYPE_RTV, 256 } },
    { "DSV", { D3D12_DESCRIPTOR_HEAP_TYPE_DSV, 128 } },
};

} // namespace

D3D12DescriptorHeaps::D3D12DescriptorHeaps( ID3D12Device& device )
    : m_device( device )
{
    for ( const HeapKind& kind : cHeapKinds )
    {
        const D3D12_DESCRIPTOR_HEAP_TYPE type = kind.description.Type;
        addHeap( type );
        m_heaps[type].increment = device.GetDescriptorHandleIncrementSize( type );
    }

    constexpr DXGI_FORMAT cAny = DXGI_FORMAT_R8G8B8A8_UNORM;
    const D3D12_SHADER_RESOURCE_VIEW_DESC read{ cAny, D3D12_SRV_DIMENSION_TEXTURE2D,
        D3D12_DEFAULT_SHADER_4_COMPONENT_MAPPING, { .Texture2D = { .MipLevels = 1 } } };
    const D3D12_UNORDERED_ACCESS_VIEW_DESC written{ cAny, D3D12_UAV_DIMENSION_TEXTURE2D };
    const D3D12_RENDER_TARGET_VIEW_DESC drawn{ cAny, D3D12_RTV_DIMENSION_TEXTURE2D };
    m_nullTexture = allocateDescriptor( D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV );
    m_nullUnorderedAccess = allocateDescriptor( D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV );
    m_nullRenderTarget = allocateDescriptor( D3D12_DESCRIPTOR_HEAP_TYPE_RTV );
    device.CreateShaderResourceView( nullptr, &read, m_nullTexture );
    device.CreateUnorderedAccessView( nullptr, nullptr, &written, m_nullUnorderedAccess );
    device.CreateRenderTargetView( nullptr, &drawn, m_nullRenderTarget );
}

void D3D12DescriptorHeaps::addHeap( D3D12_DESCRIPTOR_HEAP_TYPE type )
{
    ComPtr<ID3D12DescriptorHeap> heap;
    checkHResult( m_device.CreateDescriptorHeap( &cHeapKinds[type].description, IID_PPV_ARGS( &heap ) ) );
    m_heaps[type].heaps.push_back( std::move( heap ) );
    m_heaps[type].used = 0;
}

D3D12_CPU_DESCRIPTOR_HANDLE D3D12DescriptorHeaps::allocateDescriptor( D3D12_DESCRIPTOR_HEAP_TYPE type )
{
    if ( const std::lock_guard lock( m_mutex ); !m_heaps[type].freed.empty() )
    {
        const D3D12_CPU_DESCRIPTOR_HANDLE handle = m_heaps[type].freed.front();
        m_heaps[type].freed.pop_front();
        return handle;
    }
    return allocateDescriptorRange( type, 1 ).cpu;
}

void D3D12DescriptorHeaps::freeDescriptor(
    D3D12_DESCRIPTOR_HEAP_TYPE type, D3D12_CPU_DESCRIPTOR_HANDLE handle )
{
    const std::lock_guard lock( m_mutex );
    m_heaps[type].freed.push_back( handle );
}

D3D12DescriptorHeaps::Range D3D12DescriptorHeaps::allocateDescriptorRange(
    D3D12_DESCRIPTOR_HEAP_TYPE type, UINT count )
{
    const auto& [name, description] = cHeapKinds[type];
    Heap& heap = m_heaps[type];
    const std::lock_guard lock( m_mutex );
    if ( count > description.NumDescriptors - heap.used )
    {
        if ( description.Flags & D3D12_DESCRIPTOR_HEAP_FLAG_SHADER_VISIBLE )
            OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR,
                "The descriptor heap " + String( name ) + " is full: it has room for " +
                    std::to_string( description.NumDescriptors ) );
        addHeap( type );
    }
    const SIZE_T offset = SIZE_T( heap.used ) * heap.increment;
    heap.used += count;
    ID3D12DescriptorHeap& last = *heap.heaps.back().Get();
    return { { last.GetCPUDescriptorHandleForHeapStart().ptr + offset },
        { description.Flags ? last.GetGPUDescriptorHandleForHeapStart().ptr + offset : 0 } };
}

} // namespace Ogre
