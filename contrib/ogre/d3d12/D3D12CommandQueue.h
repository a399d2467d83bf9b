#pragma once

#include <atomic>
#include <mutex>
#include <span>

#include <contrib/ogre/d3d12/D3D12Result.h>
#include <platform/win32/Event.h>
#include <vorl/concurrent/ConcurrentRingBuffer.h>

namespace Ogre
{

/// A mapped buffer through which bytes go to the card or come from it.
struct D3D12GpuAlloc
{
    /// `heap` is that for uploads or that for read-back.
    static D3D12GpuAlloc create(
        ID3D12Device& device, UINT64 size, D3D12_HEAP_TYPE heap = D3D12_HEAP_TYPE_UPLOAD );

    ComPtr<ID3D12Resource> resource;
    UINT64 size = 0;
    std::byte* bytes = nullptr;
    UINT64 fenceValue = 0; ///< of the last submission that still reads it
};

/// Takes an element out of a ring, waiting while there is none, and puts it back when it dies.
template<class Element>
class D3D12Borrowed
{
public:
    explicit D3D12Borrowed( Vorl::ConcurrentRingBuffer<Element>& ring )
        : m_ring( &ring )
        , m_element( ring.Pop() )
    {
    }

    /// One that has been taken out already, or belongs to no ring.
    explicit D3D12Borrowed( Element element, Vorl::ConcurrentRingBuffer<Element>* ring = nullptr )
        : m_ring( ring )
        , m_element( std::move( element ) )
    {
    }

    D3D12Borrowed( const D3D12Borrowed& ) = delete;

    ~D3D12Borrowed()
    {
        if ( m_ring )
            m_ring->Push( std::move( m_element ) );
    }

    const Element& operator*() const { return m_element; }

    const Element* operator->() const { return &m_element; }

    Element* operator->() { return &m_element; }

private:
    Vorl::ConcurrentRingBuffer<Element>* m_ring = nullptr;
    Element m_element;
};

/// A queue with its fence and its staging memory, for any thread. The top byte of fence values is the queue's type.
class D3D12CommandQueue
{
public:
    static constexpr UINT64 cStagingSize = 8 << 20;

    D3D12CommandQueue( ID3D12Device& device, D3D12_COMMAND_LIST_TYPE type, unsigned stagingCount );

    ID3D12CommandQueue* get() const { return m_commandQueue.Get(); }

    /// Answers the value that the fence gets after them; without lists, after all that the queue has been given.
    UINT64 executeCommandLists( std::span<ID3D12CommandList* const> lists );

    UINT64 getNextFenceValue() const { return m_nextFenceValue; }

    UINT64 pollCurrentFenceValue() const { return m_fence->GetCompletedValue(); }

    /// A card that is lost counts as done.
    void waitForFence( UINT64 value );

    void waitUntilIdle() { waitForFence( getNextFenceValue() - 1 ); }

    /// At least so many bytes. Up to cStagingSize they are the queue's own, and it waits while those are all taken or
    /// still read. Whoever does not wait for the card notes the fence value in them.
    D3D12Borrowed<D3D12GpuAlloc> acquireGpuAlloc( UINT64 size );

protected:
    ID3D12Device& m_device;

private:
    struct EventCloser
    {
        void operator()( Win32::HANDLE event ) const { Win32::CloseHandle( event ); }
    };

    ComPtr<ID3D12CommandQueue> m_commandQueue;
    ComPtr<ID3D12Fence> m_fence;
    std::mutex m_fenceMutex; ///< keeps fence values in the order of their lists
    std::atomic<UINT64> m_nextFenceValue;
    std::mutex m_eventMutex;
    std::unique_ptr<void, EventCloser> m_fenceEvent;
    Vorl::ConcurrentRingBuffer<D3D12GpuAlloc> m_staging;
};

} // namespace Ogre
