#include <contrib/ogre/d3d12/D3D12RenderQueue.h>

#include <algorithm>

#include <contrib/ogre/d3d12/D3D12Memory.h>
#include <vorl/report/Report.h>

namespace Ogre
{

D3D12RenderQueue::D3D12RenderQueue(
    ID3D12Device& device, const D3D12DescriptorHeaps& heaps, D3D12ResidencyManager& residency )
    : D3D12CommandQueue( device, D3D12_COMMAND_LIST_TYPE_DIRECT, 1 )
    , m_residency( residency )
    , m_own( device, *this, heaps, "D3D12RenderQueueCommandList" )
{
}

void D3D12RenderQueue::submit( std::span<D3D12Recording* const> recordings )
{
    const std::lock_guard lock( m_submissionMutex );
    m_lists.clear();
    m_used.clear();
    for ( D3D12Recording* recording : recordings )
    {
        recording->close();
        for ( const D3D12StateTracker::Entry& entry : recording->getStates().getEntries() )
            m_used.push_back( entry.resource.get() );
    }

    // A swap chain cannot change its size while its buffers live, so what was recorded for them has nowhere to go.
    if ( std::ranges::all_of( m_used, &D3D12Resource::get ) )
    {
        m_residency.updateResourceResidency(
            { m_used.data(), m_used.size() }, getNextFenceValue(), pollCurrentFenceValue() );
        for ( D3D12Recording* recording : recordings )
            recording->addTo( m_lists );
    }
    else
        Vorl::LogWithLocation( "A frame is left out: its window changed while it was recorded" );

    const UINT64 fenceValue = executeCommandLists( { m_lists.data(), m_lists.size() } );
    for ( D3D12Recording* recording : recordings )
        recording->finishSubmission( fenceValue );
}

void D3D12RenderQueue::run( const std::function<void( D3D12Recording& )>& record )
{
    const std::lock_guard lock( m_ownMutex );
    m_own.begin();
    record( m_own );
    submit( std::array{ &m_own } );
    m_own.wait();
    checkHResult( m_device.GetDeviceRemovedReason() );
}

D3D12GpuAlloc D3D12RenderQueue::readBack( D3D12Resource& texture, UINT subresource, UINT& rowPitch )
{
    const D3D12Footprint footprint( m_device, texture.get()->GetDesc(), subresource );
    D3D12GpuAlloc copy = D3D12GpuAlloc::create( m_device, footprint.size, D3D12_HEAP_TYPE_READBACK );
    run(
        [&]( D3D12Recording& recording )
        {
            const D3D12_TEXTURE_COPY_LOCATION to = footprint.in( copy.resource.Get() );
            const D3D12_TEXTURE_COPY_LOCATION from = locateSubresource( texture.get(), subresource );
            recording.require( texture, D3D12_RESOURCE_STATE_COPY_SOURCE );
            recording.getList().CopyTextureRegion( &to, 0, 0, 0, &from, nullptr );
            recording.require( texture, D3D12_RESOURCE_STATE_COMMON ); // in which a window can be shown
        } );
    rowPitch = footprint.layout.Footprint.RowPitch;
    return copy;
}

} // namespace Ogre
