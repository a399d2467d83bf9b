#include <contrib/ogre/d3d12/D3D12RenderContext.h>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/d3d12/D3D12HardwareBuffers.h>
#include <contrib/ogre/d3d12/D3D12RenderWindow.h>

namespace Ogre
{

void D3D12RenderContext::setRenderTarget( DrawTarget* target, bool readOnlyDepth, int viewIndex )
{
    Targets targets{ .readOnlyDepth = readOnlyDepth };
    const auto attach = [&]( const D3D12Surface* surface )
    {
        if ( surface )
            targets.colours[targets.count] = { hold( *surface->resource ), surface->subresource };
        targets.views[targets.count++] =
            surface ? surface->renderTargetView : m_gpu.getDescriptorHeaps().getNullRenderTarget();
    };
    D3D12_CPU_DESCRIPTOR_HANDLE depthView{};
    m_targetBuffers.clear();
    if ( target )
    {
        if ( target->getRenderTargetType() == DrawTarget::Type::Window )
            attach( &static_cast<D3D12RenderWindow*>( target )->getSurface() );
        for ( const TextureDrawTarget* surface : target->getSurfaces() )
            attach( findSurface( surface ) );
        for ( HardwareUnorderedAccessBuffer* buffer : getBuffers( *target ) )
            if ( buffer )
                m_targetBuffers.push_back( hold( getD3D12Resource( *buffer ) ).resource );
        if ( const auto* depth = static_cast<const D3D12DepthBuffer*>( target->getDepthBuffer().get() ) )
        {
            targets.depth = hold( depth->getResource() );
            targets.writableDepthView = depth->getView( false );
            depthView = depth->getView( readOnlyDepth );
        }
    }
    const bool oneView = UINT( viewIndex ) < targets.count;
    targets.firstBound = oneView ? UINT( viewIndex ) : 0;
    targets.boundCount = oneView ? 1 : targets.count;

    const bool changed = std::exchange( m_bound.targets, targets ) != targets;
    requireTargets();
    if ( changed )
        getList().OMSetRenderTargets( targets.boundCount, &targets.views[targets.firstBound], FALSE,
            depthView.ptr ? &depthView : nullptr );
}

void D3D12RenderContext::requireTargets()
{
    const Targets& targets = m_bound.targets;
    for ( const Attachment& colour :
        std::span( targets.colours ).subspan( targets.firstBound, targets.boundCount ) )
        require( colour, D3D12_RESOURCE_STATE_RENDER_TARGET );
    require( targets.depth, targets.readOnlyDepth ? cDepthRead : D3D12_RESOURCE_STATE_DEPTH_WRITE );
}

void D3D12RenderContext::prepareClearing( std::uint32_t buffers )
{
    if ( buffers & FBT_COLOUR )
        for ( const Attachment& colour : m_bound.targets.colours )
            require( colour, D3D12_RESOURCE_STATE_RENDER_TARGET );
    if ( buffers & ( FBT_DEPTH | FBT_STENCIL ) )
        require( m_bound.targets.depth, D3D12_RESOURCE_STATE_DEPTH_WRITE );
    m_recording.flushBarriers();
}

void D3D12RenderContext::clearFrameBuffer(
    std::uint32_t buffers, const ColourValue& colour, float depth, std::uint16_t stencil )
{
    prepareClearing( buffers );
    const Targets& targets = m_bound.targets;
    for ( UINT index = 0; buffers & FBT_COLOUR && index < targets.count; ++index )
        if ( targets.colours[index].resource )
            getList().ClearRenderTargetView( targets.views[index], colour.ptr(), 0, nullptr );

    const int flags = ( buffers & FBT_DEPTH ? D3D12_CLEAR_FLAG_DEPTH : 0 ) |
                      ( buffers & FBT_STENCIL ? D3D12_CLEAR_FLAG_STENCIL : 0 );
    if ( targets.depth.resource && flags != 0 )
        getList().ClearDepthStencilView(
            targets.writableDepthView, D3D12_CLEAR_FLAGS( flags ), depth, UINT8( stencil ), 0, nullptr );
}

void D3D12RenderContext::clear( std::uint32_t buffers )
{
    const auto discard = [this]( const D3D12Resource* resource, UINT subresource )
    {
        const D3D12_DISCARD_REGION region{ .FirstSubresource = subresource, .NumSubresources = 1 };
        if ( resource && resource->get() )
            getList().DiscardResource( resource->get(), &region );
    };
    if ( buffers & FBT_COLOUR ) // discarding is writing: it waits for those who still read or write them
        for ( D3D12Resource* buffer : m_targetBuffers )
            m_recording.require( *buffer, D3D12_RESOURCE_STATE_UNORDERED_ACCESS );
    prepareClearing( buffers );
    if ( buffers & FBT_COLOUR )
    {
        for ( const Attachment& colour : m_bound.targets.colours )
            discard( colour.resource, colour.subresource );
        for ( const D3D12Resource* buffer : m_targetBuffers )
            getList().DiscardResource( buffer->get(), nullptr );
    }
    if ( buffers & ( FBT_DEPTH | FBT_STENCIL ) )
        discard( m_bound.targets.depth.resource, 0 );
}

void D3D12RenderContext::setViewport( const DrawViewport& viewport )
{
    if ( std::exchange( m_bound.viewport, viewport ) != viewport )
    {
        const D3D12_VIEWPORT area{ float( viewport.left ), float( viewport.top ), float( viewport.width ),
            float( viewport.height ), 0, 1 };
        getList().RSSetViewports( 1, &area );
        m_bound.scissorIsViewport = false;
    }
    setScissorRect( false, 0, 0, 0, 0 );
}

void D3D12RenderContext::setScissorRect(
    bool enabled, std::int32_t left, std::int32_t top, std::int32_t right, std::int32_t bottom )
{
    if ( std::exchange( m_bound.scissorIsViewport, !enabled ) && !enabled )
        return;
    const DrawViewport whole = m_bound.viewport.value_or( DrawViewport() );
    const D3D12_RECT rectangle =
        enabled ? D3D12_RECT{ left, top, right, bottom }
                : D3D12_RECT{ whole.left, whole.top, whole.left + whole.width, whole.top + whole.height };
    getList().RSSetScissorRects( 1, &rectangle );
}

void D3D12RenderContext::setShadingRateImage( const TexturePtr& texture )
{
    Held image;
    holdTexture( texture, image );
    require( m_bound.shadingRateImage = image, D3D12_RESOURCE_STATE_SHADING_RATE_SOURCE );
    m_recording.flushBarriers();
    getListAs<ID3D12GraphicsCommandList5>()->RSSetShadingRateImage(
        image.resource ? image.resource->get() : nullptr );
    setShadingRateEnabled( image.resource != nullptr );
}

void D3D12RenderContext::setShadingRateEnabled( bool enabled )
{
    const auto combiner =
        enabled ? D3D12_SHADING_RATE_COMBINER_OVERRIDE : D3D12_SHADING_RATE_COMBINER_PASSTHROUGH;
    getListAs<ID3D12GraphicsCommandList5>()->RSSetShadingRate(
        D3D12_SHADING_RATE_1X1, std::array{ combiner, combiner }.data() );
}

} // namespace Ogre
