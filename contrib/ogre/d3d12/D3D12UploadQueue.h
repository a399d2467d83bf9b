#pragma once

#include <contrib/ogre/d3d12/D3D12CommandQueue.h>

namespace Ogre
{

/// The copy queue, which fills new resources beside the drawing. Four threads can upload at once; each waits until
/// its bytes have arrived. What the card may be using already is changed through D3D12RenderQueue instead.
class D3D12UploadQueue : public D3D12CommandQueue
{
public:
    explicit D3D12UploadQueue( ID3D12Device& device );

    void uploadBuffer( ID3D12Resource& buffer, const void* bytes, UINT64 size );
    /// From subresource 0 on.
    void uploadTextureSubresources(
        ID3D12Resource& texture, std::span<const D3D12_SUBRESOURCE_DATA> subresources );

private:
    struct CommandListSet
    {
        ComPtr<ID3D12CommandAllocator> allocator;
        ComPtr<ID3D12GraphicsCommandList> list;
    };

    /// Calls `record` with an open list and staging memory, and runs the list.
    template<class Record>
    void upload( UINT64 size, Record record );

    Vorl::ConcurrentRingBuffer<CommandListSet> m_sets;
};

} // namespace Ogre
