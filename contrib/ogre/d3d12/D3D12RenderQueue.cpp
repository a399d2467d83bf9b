#include <contrib/ogre/d3d12/D3D12RenderQueue.h>

#include <algorithm>

#include <contrib/ogre/d3d12/D3D12Memory.h>
#include <vorl/report/Report.h>

namespace Ogre
{
namespace
{

constexpr unsigned cStagingCount = 2; // one is filled while the card reads the other

bool holdsEmptiedResource( D3D12Recording* recording )
{
    return std::ranges::any_of(
        recording->getStates().getEntries(), []( const auto& entry ) { return !entry.resource->get(); } );
}

bool holdsBackBuffer( D3D12Recording* recording )
{
    return std::ranges::any_of( recording->getStates().getEntries(),
        []( const auto& entry ) { return entry.resource->getKind() == D3D12Resource::Kind::BackBuffer; } );
}

} // namespace

D3D12RenderQueue::D3D12RenderQueue(
    ID3D12Device& device, const D3D12DescriptorHeaps& heaps, D3D12ResidencyManager& residency )
    : D3D12CommandQueue( device, D3D12_COMMAND_LIST_TYPE_DIRECT, cStagingCount )
    , m_residency( residency )
    , m_own( device, *this, heaps, "D3D12RenderQueueCommandList" )
{
}

void D3D12RenderQueue::submit( std::span<D3D12Recording* const> recordings )
{
    const std::lock_guard lock( m_submissionMutex );
    m_recordings.assign( recordings.begin(), recordings.end() );
    for ( D3D12Recording* recording : m_recordings )
        recording->close();
    if ( std::ranges::any_of( m_recordings, holdsEmptiedResource ) )
        leaveOutWindows();

    m_used.clear();
    for ( D3D12Recording* recording : m_recordings )
        for ( const D3D12StateTracker::Entry& entry : recording->getStates().getEntries() )
            m_used.push_back( entry.resource.get() );
    m_residency.updateResourceResidency(
        { m_used.data(), m_used.size() }, getNextFenceValue(), pollCurrentFenceValue() );

    m_lists.clear();
    for ( D3D12Recording* recording : m_recordings )
        recording->addTo( m_lists );
    const UINT64 fenceValue = executeCommandLists( { m_lists.data(), m_lists.size() } );
    for ( D3D12Recording* recording : m_recordings )
        recording->finishSubmission( fenceValue );
}

void D3D12RenderQueue::leaveOutWindows()
{
    Vorl::LogWithLocation( "A window's frame is left out: the window changed while it was recorded" );
    bool buildsAreLost = false; // and what follows may trace rays through them
    auto kept = m_recordings.begin();
    for ( D3D12Recording* recording : m_recordings )
        if ( buildsAreLost || holdsBackBuffer( recording ) )
        {
            buildsAreLost |= !recording->m_builds.empty();
            recording->drop();
        }
        else
            *kept++ = recording;
    m_recordings.erase( kept, m_recordings.end() );
}

void D3D12RenderQueue::run( const std::function<void( D3D12Recording& )>& record )
{
    waitForFence( runLater( record ) );
    checkHResult( m_device.GetDeviceRemovedReason() );
}

UINT64 D3D12RenderQueue::runLater( const std::function<void( D3D12Recording& )>& record )
{
    const std::lock_guard lock( m_ownMutex );
    m_own.begin();
    record( m_own );
    submit( std::array{ &m_own } );
    return m_own.m_lastFenceValue;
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
