#pragma once

#include <array>
#include <string_view>

#include <contrib/ogre/d3d12/D3D12CommandQueue.h>
#include <contrib/ogre/d3d12/D3D12DescriptorHeaps.h>
#include <contrib/ogre/d3d12/D3D12StateTracker.h>

namespace Ogre
{

class D3D12AccelerationStructure;

/// A command list of the render queue with all that goes with it: the states and resources that it uses, and the
/// descriptor tables that its shaders see. It has two sets of memory, so that one is recorded while the card reads
/// the other. One thread uses it at a time:
///
///     recording.begin();
///     recording.require( texture, D3D12_RESOURCE_STATE_COPY_DEST );
///     recording.flushBarriers();
///     recording.getList().CopyTextureRegion( ... );
///     renderQueue.submit( recording );
class D3D12Recording
{
public:
    /// Of one shader-visible heap.
    static constexpr UINT cHeapSize = 32768;

    D3D12Recording( ID3D12Device& device, D3D12CommandQueue& queue, const D3D12DescriptorHeaps& heaps,
        std::string_view name );
    /// Waits until the card is done with it.
    ~D3D12Recording();

    /// Waits until the card is done with the memory that is next, and opens the list. What was recorded and never
    /// submitted is dropped.
    void begin();

    bool canBeginAtOnce() const
    {
        return m_queue.pollCurrentFenceValue() >= m_frames[m_frameIndex].fenceValue;
    }

    bool isOpen() const { return m_open; }

    /// Waits until the card has done the last submission.
    void wait() { m_queue.waitForFence( m_lastFenceValue ); }

    ID3D12GraphicsCommandList& getList() const { return *m_list; }

    D3D12StateTracker& getStates() { return m_states; }

    void require( D3D12Resource& resource, D3D12_RESOURCE_STATES state, bool mayOverlap = false )
    {
        m_states.require( m_states.hold( resource ), state, mayOverlap );
    }

    void flushBarriers()
    {
        m_states.flushBarriers( [this]( auto barriers )
            { m_list->ResourceBarrier( UINT( barriers.size() ), barriers.data() ); } );
    }

    /// Should the recording never reach the card, the structure asks for its build again.
    void noteBuild( D3D12AccelerationStructure& structure );

    /// Sees that the heap has room for so many descriptors. True when that took a further one: all tables that were
    /// set or written are void then.
    bool reserveDescriptors( UINT count )
    {
        return m_descriptorCount + count > cHeapSize && ( useHeap( m_heapIndex + 1 ), true );
    }

    /// Copies descriptors for which there is room, and answers the table.
    D3D12_GPU_DESCRIPTOR_HANDLE allocateDescriptorTable(
        std::span<const D3D12_CPU_DESCRIPTOR_HANDLE> descriptors );

private:
    friend class D3D12RenderQueue;

    struct Frame
    {
        ComPtr<ID3D12CommandAllocator> allocator;
        ComPtr<ID3D12GraphicsCommandList> list;
        ComPtr<ID3D12GraphicsCommandList>
            prelude; ///< brings resources into the states that the list begins with
        Vorl::Vector<ComPtr<ID3D12DescriptorHeap>> heaps;
        UINT64 fenceValue = 0;
    };

    void addHeap( Frame& frame );
    void useHeap( std::size_t index );
    void close();
    /// Lets go of what was recorded and will not be submitted.
    void drop();
    /// Adds the list, after its prelude when it needs one.
    void addTo( Vorl::Vector<ID3D12CommandList*>& submission );
    void finishSubmission( UINT64 fenceValue );

    ID3D12Device& m_device;
    D3D12CommandQueue& m_queue;
    ID3D12DescriptorHeap* const m_samplerHeap;
    const UINT m_descriptorIncrement;

    std::array<Frame, 2> m_frames;
    unsigned m_frameIndex = 0;
    UINT64 m_lastFenceValue = 0;
    bool m_open = false;
    ID3D12GraphicsCommandList* m_list = nullptr;
    D3D12StateTracker m_states;
    D3D12StateTracker::Barriers m_preludeBarriers;
    Vorl::Vector<std::weak_ptr<D3D12AccelerationStructure>> m_builds;

    std::size_t m_heapIndex = 0;
    D3D12DescriptorHeaps::Range m_heapStart{};
    UINT m_descriptorCount = 0;
};

} // namespace Ogre
