#include <contrib/ogre/d3d12/D3D12Gpu.h>

#include <algorithm>

#include <contrib/ogre/d3d12/D3D12Memory.h>

namespace Ogre
{
namespace
{

constexpr UINT64 cEmptyBufferSize = 64 << 10; // less takes as much memory

} // namespace

D3D12Gpu::D3D12Gpu( ComPtr<IDXGIFactory2> factory, ComPtr<IDXGIAdapter1> adapter )
    : m_device( std::move( factory ), std::move( adapter ) )
    , m_residencyManager( m_device.get(), m_device.getAdapter() )
    , m_descriptorHeaps( m_device.get() )
    , m_renderQueue( m_device.get(), m_descriptorHeaps, m_residencyManager )
    , m_uploadQueue( m_device.get() )
{
}

D3D12Gpu::~D3D12Gpu()
{
    m_renderQueue.waitUntilIdle();
    while ( !m_resources.empty() )
        ( *m_resources.begin() )->empty();
}

D3D12ResourcePtr D3D12Gpu::createResource( D3D12_HEAP_TYPE heap, const D3D12_RESOURCE_DESC& description,
    D3D12_RESOURCE_STATES state, std::string_view name, const D3D12_CLEAR_VALUE* clearValue )
{
    using enum D3D12Resource::Kind;
    const bool fixed =
        heap != D3D12_HEAP_TYPE_DEFAULT || state == D3D12_RESOURCE_STATE_RAYTRACING_ACCELERATION_STRUCTURE;
    const bool buffer = description.Dimension == D3D12_RESOURCE_DIMENSION_BUFFER;
    const bool depth = description.Flags & D3D12_RESOURCE_FLAG_ALLOW_DEPTH_STENCIL;
    const D3D12Resource::Kind kind = fixed ? Fixed : buffer ? Buffer : depth ? Depth : Texture;
    return adoptResource(
        createCommittedResource( m_device.get(), heap, description, state, name, clearValue ), kind, state );
}

D3D12ResourcePtr D3D12Gpu::adoptResource(
    ComPtr<ID3D12Resource> resource, D3D12Resource::Kind kind, D3D12_RESOURCE_STATES state )
{
    auto adopted = std::make_shared<D3D12Resource>( this, std::move( resource ), kind, state );
    const std::lock_guard lock( m_mutex );
    m_resources.insert( adopted.get() );
    return adopted;
}

void D3D12Gpu::forget( D3D12Resource& resource )
{
    m_residencyManager.removeResource( resource );
    const std::lock_guard lock( m_mutex );
    m_resources.erase( &resource );
}

D3D12Resource& D3D12Gpu::getEmptyBuffer()
{
    std::call_once( m_emptyBufferIsMade,
        [this]
        {
            m_emptyBuffer = createResource( D3D12_HEAP_TYPE_DEFAULT, describeBuffer( cEmptyBufferSize ),
                D3D12_RESOURCE_STATE_COMMON, "D3D12EmptyBuffer" );
        } );
    return *m_emptyBuffer;
}

void D3D12Gpu::releaseDeferred( ComPtr<IUnknown> object )
{
    const std::lock_guard lock( m_mutex );
    m_deferredReleases.push_back( { ~UINT64(), std::move( object ) } );
}

void D3D12Gpu::beginFrame()
{
    m_renderQueue.waitForFence( m_lastFrameEnd );
    checkHResult( m_device.get().GetDeviceRemovedReason() );

    const std::lock_guard lock( m_mutex );
    m_lastFrameEnd = m_renderQueue.getNextFenceValue() - 1;
    for ( DeferredRelease& release : m_deferredReleases )
        release.fenceValue = std::min( release.fenceValue, m_lastFrameEnd );
    const auto isAwaited = [completed = m_renderQueue.pollCurrentFenceValue()](
                               const DeferredRelease& release ) { return release.fenceValue > completed; };
    m_deferredReleases.erase(
        m_deferredReleases.begin(), std::ranges::find_if( m_deferredReleases, isAwaited ) );
}

} // namespace Ogre
