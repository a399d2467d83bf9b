#pragma once

#include <functional>

#include <contrib/ogre/d3d12/D3D12Recording.h>
#include <contrib/ogre/d3d12/D3D12ResidencyManager.h>

namespace Ogre
{

/// The queue that draws. It brings what recordings use onto the card and into the states that they begin with.
class D3D12RenderQueue : public D3D12CommandQueue
{
public:
    D3D12RenderQueue(
        ID3D12Device& device, const D3D12DescriptorHeaps& heaps, D3D12ResidencyManager& residency );

    /// Closes the recordings and runs them in this order, as one submission.
    void submit( std::span<D3D12Recording* const> recordings );

    /// Has the card do what a function records, after all that has been submitted, and waits for it.
    void run( const std::function<void( D3D12Recording& )>& record );
    /// `run` without waiting. Answers the fence value behind it.
    UINT64 runLater( const std::function<void( D3D12Recording& )>& record );

    /// Copies a texture's subresource into memory that can be read, once the card has drawn what was submitted.
    D3D12GpuAlloc readBack( D3D12Resource& texture, UINT subresource, UINT& rowPitch );

private:
    /// A swap chain cannot change its size while its buffers live, so what was recorded for them has nowhere to go.
    /// The other recordings still run.
    void leaveOutWindows();

    D3D12ResidencyManager& m_residency;

    std::mutex m_submissionMutex; ///< guards the states of all resources too
    Vorl::Vector<D3D12Recording*> m_recordings;
    Vorl::Vector<ID3D12CommandList*> m_lists;
    Vorl::Vector<D3D12Resource*> m_used;

    std::mutex m_ownMutex;
    D3D12Recording m_own;
};

} // namespace Ogre
