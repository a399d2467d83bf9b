#pragma once

#include <mutex>

#include <platform/d3d12/Refusals.h>

namespace D3D12
{

class Fence final : public Child<ID3D12Fence, ID3D12Pageable>
{
public:
    Fence( const Parent& parent, UINT64 value );

    UINT64 GetCompletedValue() override { return gpu->GetValue(); }

    /// Without an event it waits itself.
    HRESULT SetEventOnCompletion( UINT64 value, HANDLE event ) override;
    HRESULT Signal( UINT64 value ) override;

    const std::shared_ptr<Gpu::Fence> gpu;
};

class CommandQueue final
    : public RefusingCommandQueue
    , public Dxgi::IPresenter
{
public:
    CommandQueue( const Parent& parent, const D3D12_COMMAND_QUEUE_DESC& description );

    HRESULT QueryInterface( REFIID iid, void** object ) override;

    ULONG AddRef() override { return RefusingCommandQueue::AddRef(); }

    ULONG Release() override { return RefusingCommandQueue::Release(); }

    void ExecuteCommandLists( UINT count, ID3D12CommandList* const* lists ) override;
    HRESULT Signal( ID3D12Fence* fence, UINT64 value ) override;

    D3D12_COMMAND_QUEUE_DESC GetDesc() override { return m_description; }

    Gpu::Queue& GetQueue() override { return m_queue; }

    ComPtr<IUnknown> WrapBackBuffer( std::shared_ptr<Gpu::Resource> buffer, DXGI_USAGE usage ) override;

private:
    const D3D12_COMMAND_QUEUE_DESC m_description;
    Gpu::Queue m_queue;
    std::mutex m_submissionMutex;
    std::vector<std::shared_ptr<Gpu::CommandList>> m_submission; ///< kept for its memory
};

} // namespace D3D12
