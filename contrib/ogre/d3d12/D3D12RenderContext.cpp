#include <contrib/ogre/d3d12/D3D12RenderContext.h>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/d3d12/D3D12HardwareBuffers.h>
#include <contrib/ogre/d3d12/D3D12RenderWindow.h>
#include <vorl/concurrent/Executor.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Report.h>

namespace Ogre
{
namespace
{

constexpr UINT64 cEventColour = 0xFF00FF00;

} // namespace

/// Opens the next recording on whichever thread gets to it first, so that nobody waits for a task that has not begun.
struct D3D12RenderContext::Reset
{
    /// Shared with the task, which may outlive the context.
    struct Order
    {
        void set( D3D12Recording* next )
        {
            const std::lock_guard lock( mutex );
            recording = next;
        }

        void carryOut()
        {
            const std::lock_guard lock( mutex );
            if ( recording )
                std::exchange( recording, nullptr )->begin();
        }

        void release()
        {
            if ( --owners == 0 )
                delete this;
        }

        std::mutex mutex;
        D3D12Recording* recording = nullptr;
        std::atomic<int> owners = 1; ///< counted here, so that the task is small enough to allocate nothing
    };

    ~Reset()
    {
        order->set( nullptr );
        order->release();
    }

    Order* const order = new Order();
    bool pending = false; ///< from recycleContext to startContext
};

D3D12RenderContext::D3D12RenderContext( D3D12Gpu& gpu, const String& name )
    : m_gpu( gpu )
    , m_recording( gpu.getD3D12Device(), gpu.getRenderQueue(), gpu.getDescriptorHeaps(), name )
    , m_reset( std::make_unique<Reset>() )
{
}

D3D12RenderContext::~D3D12RenderContext() = default;

void D3D12RenderContext::startContext()
{
    if ( std::exchange( m_reset->pending, false ) )
    {
        const Vorl::ProfilerScope zone( "WaitFrame" );
        m_reset->order->carryOut();
    }
    else
        m_recording.begin();
    m_statistics = {};
    m_bound = {};
    m_textureDescriptors.fill( m_gpu.getDescriptorHeaps().getNullTexture() );
    m_targetBuffers.clear();
}

void D3D12RenderContext::submitContext()
{
    m_gpu.getRenderQueue().submit( std::array{ &m_recording } );
}

void D3D12RenderContext::recycleContext()
{
    // No worker is made to wait for the card: that is left to startContext.
    if ( m_reset->pending || m_recording.isOpen() || !m_recording.canBeginAtOnce() )
        return;
    m_reset->pending = true;
    m_reset->order->set( &m_recording );
    ++m_reset->order->owners;
    Vorl::GetTaskExecutor( Vorl::PRIORITY_LOW )
        .Submit(
            [order = m_reset->order]
            {
                order->carryOut();
                order->release();
            } );
}

void D3D12RenderContext::beginEvent( const char* name )
{
    if ( const auto& markers = D3D12::GetVendorLibraries().amdMarkers )
        markers->PushMarker( &getList(), name );
    PIXBeginEvent( &getList(), cEventColour, name );
}

void D3D12RenderContext::endEvent()
{
    if ( const auto& markers = D3D12::GetVendorLibraries().amdMarkers )
        markers->PopMarker( &getList() );
    PIXEndEvent( &getList() );
}

void D3D12RenderContext::prepareDependentContext( RenderContext* next )
{
    getStates().prepareFor( static_cast<D3D12RenderContext*>( next )->getStates() );
    m_recording.flushBarriers();
}

const D3D12Surface* D3D12RenderContext::findSurface( const TextureDrawTarget* target )
{
    return target ? &static_cast<const D3D12RenderTexture*>( target )->getSurface() : nullptr;
}

void D3D12RenderContext::refuseWindow( const DrawTarget& target )
{
    if ( target.getRenderTargetType() == DrawTarget::Type::Window )
        VORL_ABORT( "RTT_WINDOW not supported for Compute Dispatch" );
}

void D3D12RenderContext::requireTarget( DrawTarget& target, D3D12_RESOURCE_STATES state )
{
    for ( const TextureDrawTarget* attached : target.getSurfaces() )
        if ( const D3D12Surface* surface = findSurface( attached );
             surface &&
             ( state != D3D12_RESOURCE_STATE_UNORDERED_ACCESS || surface->unorderedAccessView.ptr ) )
            m_recording.require( *surface->resource, state );
    for ( HardwareUnorderedAccessBuffer* buffer : getBuffers( target ) )
        if ( buffer )
            m_recording.require( getD3D12Resource( *buffer ), state );
}

std::span<HardwareUnorderedAccessBuffer* const> D3D12RenderContext::getBuffers( const DrawTarget& target )
{
    if ( target.getRenderTargetType() != DrawTarget::Type::Multiple )
        return {};
    return static_cast<const MultiDrawTarget&>( target ).getBuffers();
}

void D3D12RenderContext::prepareRenderTargetWrite( DrawTarget* target )
{
    refuseWindow( *target );
    requireTarget( *target, D3D12_RESOURCE_STATE_UNORDERED_ACCESS );
}

void D3D12RenderContext::prepareRenderTargetRead( DrawTarget* target )
{
    refuseWindow( *target );
    requireTarget( *target, D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE );
}

void D3D12RenderContext::restoreRenderTarget( DrawTarget* target )
{
    if ( target->getRenderTargetType() != DrawTarget::Type::Window )
        return requireTarget( *target, D3D12_RESOURCE_STATE_COMMON );
    m_recording.require(
        *static_cast<D3D12RenderWindow*>( target )->getSurface().resource, D3D12_RESOURCE_STATE_PRESENT );
    m_recording.flushBarriers();
}

void D3D12RenderContext::prepareUnorderedAccessBufferWrite( HardwareUnorderedAccessBuffer* buffer )
{
    m_recording.require( getD3D12Resource( *buffer ), D3D12_RESOURCE_STATE_UNORDERED_ACCESS );
}

void D3D12RenderContext::prepareVertexBufferWrite( HardwareVertexBuffer* buffer )
{
    m_recording.require( getD3D12Resource( *buffer ), D3D12_RESOURCE_STATE_UNORDERED_ACCESS );
}

void D3D12RenderContext::unorderedAccessBarrier( HardwareUnorderedAccessBuffer* buffer )
{
    getStates().orderWrites( hold( getD3D12Resource( *buffer ) ).use );
}

} // namespace Ogre
