#pragma once

#include <unordered_set>

#include <contrib/ogre/d3d12/D3D12Device.h>
#include <contrib/ogre/d3d12/D3D12RenderQueue.h>
#include <contrib/ogre/d3d12/D3D12UploadQueue.h>

namespace Ogre
{

/// The device with all that its resources share: descriptor heaps, queues, residency, and the memory that waits for
/// the card to be done with it. It lives from the render system's `initialise` to its `shutdown`.
class D3D12Gpu
{
public:
    D3D12Gpu( ComPtr<IDXGIFactory2> factory, ComPtr<IDXGIAdapter1> adapter );
    /// Waits for the card, and empties the resources that are left.
    ~D3D12Gpu();

    const D3D12Device& getDevice() const { return m_device; }

    ID3D12Device2& getD3D12Device() const { return m_device.get(); }

    D3D12ResidencyManager& getResidencyManager() { return m_residencyManager; }

    D3D12DescriptorHeaps& getDescriptorHeaps() { return m_descriptorHeaps; }

    D3D12RenderQueue& getRenderQueue() { return m_renderQueue; }

    D3D12UploadQueue& getUploadQueue() { return m_uploadQueue; }

    D3D12ResourcePtr createResource( D3D12_HEAP_TYPE heap, const D3D12_RESOURCE_DESC& description,
        D3D12_RESOURCE_STATES state, std::string_view name, const D3D12_CLEAR_VALUE* clearValue = nullptr );
    /// For what others have made: the buffers of a swap chain.
    D3D12ResourcePtr adoptResource(
        ComPtr<ID3D12Resource> resource, D3D12Resource::Kind kind, D3D12_RESOURCE_STATES state );

    /// Zeros, for programs that read a buffer which nobody has set.
    D3D12Resource& getEmptyBuffer();

    /// Keeps an object until the card has done the frame that is being recorded. From any thread.
    void releaseDeferred( ComPtr<IUnknown> object );

    /// Waits until the card is done with the frame before last, and releases what waited for that.
    void beginFrame();

private:
    friend class D3D12Resource;

    struct DeferredRelease
    {
        UINT64 fenceValue; ///< all ones until its frame has ended
        ComPtr<IUnknown> object;
    };

    void forget( D3D12Resource& resource );

    D3D12Device m_device;
    D3D12ResidencyManager m_residencyManager;
    D3D12DescriptorHeaps m_descriptorHeaps;

    std::mutex m_mutex; ///< for the next two
    std::unordered_set<D3D12Resource*> m_resources;
    Vorl::Vector<DeferredRelease> m_deferredReleases;

    D3D12RenderQueue m_renderQueue;
    D3D12UploadQueue m_uploadQueue;
    UINT64 m_lastFrameEnd = 0; ///< as a fence value
    std::once_flag m_emptyBufferIsMade;
    D3D12ResourcePtr m_emptyBuffer;
};

} // namespace Ogre
