#pragma once

#include <array>
#include <mutex>

#include <platform/d3d12/D3D12.h>
#include <vorl/base/Deque.h>
#include <vorl/base/Vector.h>

namespace Ogre
{

/// The descriptors for the views of all resources and for all samplers, by type. Any thread may take and give back.
/// There is always room for more views, but samplers beyond the last one throw: shaders see only one heap of them.
class D3D12DescriptorHeaps
{
public:
    struct Range
    {
        D3D12_CPU_DESCRIPTOR_HANDLE cpu;
        D3D12_GPU_DESCRIPTOR_HANDLE gpu; ///< shaders see only the samplers
    };

    explicit D3D12DescriptorHeaps( ID3D12Device& device );

    /// What was given back first is taken first.
    D3D12_CPU_DESCRIPTOR_HANDLE allocateDescriptor( D3D12_DESCRIPTOR_HEAP_TYPE type );
    void freeDescriptor( D3D12_DESCRIPTOR_HEAP_TYPE type, D3D12_CPU_DESCRIPTOR_HANDLE handle );

    /// Descriptors that follow each other, and are never given back.
    Range allocateDescriptorRange( D3D12_DESCRIPTOR_HEAP_TYPE type, UINT count );

    UINT getIncrementSize( D3D12_DESCRIPTOR_HEAP_TYPE type ) const { return m_heaps[type].increment; }

    ID3D12DescriptorHeap* getSamplerHeap() const
    {
        return m_heaps[D3D12_DESCRIPTOR_HEAP_TYPE_SAMPLER].heaps.back().Get();
    }

    /// Views of no texture, for shaders to read zeros from and to write nowhere.
    D3D12_CPU_DESCRIPTOR_HANDLE getNullTexture() const { return m_nullTexture; }

    D3D12_CPU_DESCRIPTOR_HANDLE getNullUnorderedAccess() const { return m_nullUnorderedAccess; }

    D3D12_CPU_DESCRIPTOR_HANDLE getNullRenderTarget() const { return m_nullRenderTarget; }

private:
    struct Heap
    {
        Vorl::Vector<ComPtr<ID3D12DescriptorHeap>> heaps; ///< all but the last are full
        UINT increment = 0;
        UINT used = 0; ///< of the last
        Vorl::Deque<D3D12_CPU_DESCRIPTOR_HANDLE> freed;
    };

    void addHeap( D3D12_DESCRIPTOR_HEAP_TYPE type );

    ID3D12Device& m_device;
    std::mutex m_mutex;
    std::array<Heap, D3D12_DESCRIPTOR_HEAP_TYPE_NUM_TYPES> m_heaps;
    D3D12_CPU_DESCRIPTOR_HANDLE m_nullTexture;
    D3D12_CPU_DESCRIPTOR_HANDLE m_nullUnorderedAccess;
    D3D12_CPU_DESCRIPTOR_HANDLE m_nullRenderTarget;
};

} // namespace Ogre
