#pragma once

#include <platform/d3d12/Child.h>

namespace D3D12
{

Gpu::ResourceDesc ToGpu( const D3D12_RESOURCE_DESC& description, Gpu::Heap heap = Gpu::Heap::Card );

class Resource final : public Child<ID3D12Resource, ID3D12Pageable>
{
public:
    /// Checks what a card would.
    static HRESULT Create( const Parent& parent, D3D12_HEAP_TYPE heap, const D3D12_RESOURCE_DESC& description,
        D3D12_RESOURCE_STATES state, REFIID iid, void** resource );

    Resource(
        const Parent& parent, std::shared_ptr<Gpu::Resource> gpu, const D3D12_RESOURCE_DESC& description );

    static Gpu::Resource& Get( ID3D12Resource* face ) { return *static_cast<Resource*>( face )->m_gpu; }

    HRESULT SetName( LPCWSTR name ) override;
    HRESULT Map( UINT subresource, const D3D12_RANGE* read, void** bytes ) override;

    void Unmap( UINT, const D3D12_RANGE* ) override {}

    D3D12_RESOURCE_DESC GetDesc() override { return m_description; }

    D3D12_GPU_VIRTUAL_ADDRESS GetGPUVirtualAddress() override
    {
        return m_gpu->IsBuffer() ? m_gpu->GetAddress() : 0;
    }

    // clang-format off
    HRESULT WriteToSubresource( UINT, const D3D12_BOX*, const void*, UINT, UINT ) override { return Refuse( __func__ ); }
    HRESULT ReadFromSubresource( void*, UINT, UINT, UINT, const D3D12_BOX* ) override { return Refuse( __func__ ); }
    HRESULT GetHeapProperties( D3D12_HEAP_PROPERTIES*, D3D12_HEAP_FLAGS* ) override { return Refuse( __func__ ); }

    // clang-format on

private:
    const std::shared_ptr<Gpu::Resource> m_gpu;
    const D3D12_RESOURCE_DESC m_description;
};

/// Both handles of a descriptor are its address.
class DescriptorHeap final : public Child<ID3D12DescriptorHeap, ID3D12Pageable>
{
public:
    static HRESULT Create(
        const Parent& parent, const D3D12_DESCRIPTOR_HEAP_DESC& description, REFIID iid, void** heap );

    DescriptorHeap( const Parent& parent, std::shared_ptr<Gpu::Resource> memory,
        const D3D12_DESCRIPTOR_HEAP_DESC& description );

    D3D12_DESCRIPTOR_HEAP_DESC GetDesc() override { return m_description; }

    D3D12_CPU_DESCRIPTOR_HANDLE GetCPUDescriptorHandleForHeapStart() override
    {
        return { m_memory->GetAddress() };
    }

    D3D12_GPU_DESCRIPTOR_HANDLE GetGPUDescriptorHandleForHeapStart() override;

private:
    const std::shared_ptr<Gpu::Resource> m_memory;
    const D3D12_DESCRIPTOR_HEAP_DESC m_description;
};

inline Gpu::Descriptor& GetDescriptor( D3D12_CPU_DESCRIPTOR_HANDLE handle )
{
    return *reinterpret_cast<Gpu::Descriptor*>( handle.ptr );
}

/// What lies in a descriptor heap for each kind of view. A view that does not suit its resource is complained of,
/// and is a missing descriptor.
Gpu::Descriptor Describe(
    Gpu::Device& device, ID3D12Resource* resource, const D3D12_SHADER_RESOURCE_VIEW_DESC* view );
Gpu::Descriptor Describe(
    Gpu::Device& device, ID3D12Resource* resource, const D3D12_UNORDERED_ACCESS_VIEW_DESC* view );
Gpu::Descriptor Describe(
    Gpu::Device& device, ID3D12Resource* resource, const D3D12_RENDER_TARGET_VIEW_DESC* view );
Gpu::Descriptor Describe(
    Gpu::Device& device, ID3D12Resource* resource, const D3D12_DEPTH_STENCIL_VIEW_DESC* view );
Gpu::Descriptor Describe( const D3D12_SAMPLER_DESC& sampler );

} // namespace D3D12
