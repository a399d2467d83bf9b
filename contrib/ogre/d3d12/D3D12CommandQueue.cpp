#include <contrib/ogre/d3d12/D3D12CommandQueue.h>

#include <contrib/ogre/d3d12/D3D12Memory.h>
#include <vorl/report/Report.h>

namespace Ogre
{
namespace
{

constexpr int cTypeShift = 56;

} // namespace

D3D12GpuAlloc D3D12GpuAlloc::create( ID3D12Device& device, UINT64 size, D3D12_HEAP_TYPE heap )
{
    const bool upload = heap == D3D12_HEAP_TYPE_UPLOAD;
    D3D12GpuAlloc allocation{ createCommittedResource( device, heap, describeBuffer( size ),
                                  upload ? D3D12_RESOURCE_STATE_GENERIC_READ : D3D12_RESOURCE_STATE_COPY_DEST,
                                  upload ? "D3D12Staging" : "D3D12Readback" ),
        size };
    checkHResult( allocation.resource->Map( 0, nullptr, reinterpret_cast<void**>( &allocation.bytes ) ) );
    return allocation;
}

D3D12CommandQueue::D3D12CommandQueue(
    ID3D12Device& device, D3D12_COMMAND_LIST_TYPE type, unsigned stagingCount )
    : m_device( device )
    , m_nextFenceValue( ( UINT64( type ) << cTypeShift ) + 1 )
    , m_fenceEvent( Win32::CreateEventW( nullptr, false, false, nullptr ) )
    , m_staging( stagingCount )
{
    const bool copies = type == D3D12_COMMAND_LIST_TYPE_COPY;
    const D3D12_COMMAND_QUEUE_DESC description{ type };
    checkHResult( device.CreateCommandQueue( &description, IID_PPV_ARGS( &m_commandQueue ) ) );
    m_commandQueue->SetName( copies ? L"D3D12CopyCommandQueue" : L"D3D12GraphicsCommandQueue" );
    checkHResult(
        device.CreateFence( m_nextFenceValue - 1, D3D12_FENCE_FLAG_NONE, IID_PPV_ARGS( &m_fence ) ) );
    m_fence->SetName( copies ? L"D3D12CopyFence" : L"D3D12DirectFence" );
    if ( !m_fenceEvent )
        VORL_ABORT( "m_fenceEvent != NULL" );
    for ( unsigned index = 0; index < stagingCount; ++index )
        m_staging.Push( D3D12GpuAlloc::create( device, cStagingSize ) );
}

UINT64 D3D12CommandQueue::executeCommandLists( std::span<ID3D12CommandList* const> lists )
{
    const std::lock_guard lock( m_fenceMutex );
    if ( !lists.empty() )
        m_commandQueue->ExecuteCommandLists( UINT( lists.size() ), lists.data() );
    checkHResult( m_commandQueue->Signal( m_fence.Get(), m_nextFenceValue ) );
    return m_nextFenceValue++;
}

void D3D12CommandQueue::waitForFence( UINT64 value )
{
    if ( pollCurrentFenceValue() >= value )
        return;
    const std::lock_guard lock( m_eventMutex );
    checkHResult( m_fence->SetEventOnCompletion( value, m_fenceEvent.get() ) );
    Win32::WaitForSingleObjectEx( m_fenceEvent.get(), Win32::INFINITE, false );
}

D3D12Borrowed<D3D12GpuAlloc> D3D12CommandQueue::acquireGpuAlloc( UINT64 size )
{
    if ( size > cStagingSize )
        return D3D12Borrowed( D3D12GpuAlloc::create( m_device, size ) );
    D3D12GpuAlloc staging = m_staging.Pop();
    waitForFence( staging.fenceValue );
    return D3D12Borrowed( std::move( staging ), &m_staging );
}

} // namespace Ogre
