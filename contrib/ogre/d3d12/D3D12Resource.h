#pragma once

#include <atomic>
#include <chrono>
#include <memory>

#include <platform/d3d12/D3D12.h>
#include <vorl/base/Vector.h>

namespace Ogre
{

class D3D12Gpu;

/// Memory of the card with the descriptors of its views. Its owner, a texture, buffer or window, shares it with the
/// recordings that use it; when the last of them lets go, it is freed as soon as the card is done with the frame.
/// D3D12Gpu makes it, and empties it when the render system shuts down first.
class D3D12Resource : public std::enable_shared_from_this<D3D12Resource>
{
public:
    /// What becomes of its state.
    enum class Kind
    {
        Texture,    ///< keeps it between submissions
        BackBuffer, ///< the same, but it is emptied when its window changes
        Depth,      ///< the same for its depth; its stencil can always be written
        Buffer,     ///< falls back to the common one after each submission
        Fixed       ///< never changes it: upload memory and acceleration structures
    };

    D3D12Resource( D3D12Gpu* gpu, ComPtr<ID3D12Resource> resource, Kind kind, D3D12_RESOURCE_STATES state );
    ~D3D12Resource();

    /// Both are null once it has been emptied.
    ID3D12Resource* get() const { return m_resource.Get(); }

    D3D12Gpu* getGpu() const { return m_gpu; }

    Kind getKind() const { return m_kind; }

    /// Of a buffer.
    D3D12_GPU_VIRTUAL_ADDRESS getAddress() const { return m_address; }

    /// A descriptor that lives as long as the memory.
    D3D12_CPU_DESCRIPTOR_HANDLE allocateView( D3D12_DESCRIPTOR_HEAP_TYPE type );

    /// Gives back memory and descriptors now, whoever still holds this. The card must be done with them.
    void empty();

    /// As the last submission left it; guarded by the render queue.
    D3D12_RESOURCE_STATES state;
    /// Of the last submission that used it.
    std::atomic<UINT64> lastFenceValue = 0;

    /// Guarded by D3D12ResidencyManager.
    struct Residency
    {
        bool tracked = false;
        bool evicted = false;
        UINT64 size = 0;
        std::chrono::milliseconds lastUse{};
    } residency;

private:
    struct View
    {
        D3D12_DESCRIPTOR_HEAP_TYPE type;
        D3D12_CPU_DESCRIPTOR_HANDLE handle;
    };

    D3D12Gpu* m_gpu;
    ComPtr<ID3D12Resource> m_resource;
    const Kind m_kind;
    D3D12_GPU_VIRTUAL_ADDRESS m_address = 0;
    Vorl::Vector<View> m_views;
};

using D3D12ResourcePtr = std::shared_ptr<D3D12Resource>;

} // namespace Ogre
