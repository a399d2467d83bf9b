#pragma once

#include <array>
#include <mutex>

#include <platform/d3d12/D3D12.h>
#include <vorl/base/Deque.h>

namespace Ogre
{

/// One descriptor heap of each type, for the views of all resources and for all samplers. Any thread may take and
/// give back; a heap that is full ends the program with its name.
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
        return m_heaps[D3D12_DESCRIPTOR_HEAP_TYPE_SAMPLER].heap.Get();
    }

    /// Views of no texture, for shaders to read zeros from and to write nowhere.
    D3D12_CPU_DESCRIPTOR_HANDLE getNullTexture() const { return m_nullTexture; }

    D3D12_CPU_DESCRIPTOR_HANDLE getNullUnorderedAccess() const { return m_nullUnorderedAccess; }

    D3D12_CPU_DESCRIPTOR_HANDLE getNullRenderTarget() const { return m_nullRenderTarget; }

private:
    struct Heap
    {
        ComPtr<ID3D12DescriptorHeap> heap;
        UINT increment = 0;
        UINT used = 0;
        Vorl::Deque<D3D12_CPU_DESCRIPTOR_HANDLE> freed;
    };

    std::mutex m_mutex;
    std::array<Heap, D3D12_DESCRIPTOR_HEAP_TYPE_NUM_TYPES> m_heaps;
    D3D12_CPU_DESCRIPTOR_HANDLE m_nullTexture;
    D3D12_CPU_DESCRIPTOR_HANDLE m_nullUnorderedAccess;
    D3D12_CPU_DESCRIPTOR_HANDLE m_nullRenderTarget;
};

} // namespace Ogre
