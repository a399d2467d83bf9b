#include <contrib/ogre/d3d12/D3D12RenderWindow.h>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/render/RenderBackend.h>
#include <vorl/report/Report.h>

namespace Ogre
{

D3D12RenderWindow::D3D12RenderWindow( RenderBackend& backend, D3D12Gpu& gpu, const WindowDesc& desc )
    : SwapChainWindow( desc, gpu.getDevice().getAdapter() )
    , m_backend( backend )
    , m_gpu( gpu )
{
    const DXGI_SWAP_CHAIN_DESC1 description{ .Width = getWidth(),
        .Height = getHeight(),
        .Format = cFormat,
        .SampleDesc = { 1, 0 },
        .BufferUsage = DXGI_USAGE_RENDER_TARGET_OUTPUT,
        .BufferCount = UINT( m_buffers.size() ),
        .Scaling = DXGI_SCALING_STRETCH,
        .SwapEffect = DXGI_SWAP_EFFECT_FLIP_DISCARD,
        .Flags = getSwapChainFlags() };
    IDXGIFactory2& factory = gpu.getDevice().getDXGIFactory();
    ComPtr<IDXGISwapChain1> chain;
    checkHResult( factory.CreateSwapChainForHwnd(
        gpu.getRenderQueue().get(), m_handle, &description, nullptr, nullptr, &chain ) );
    checkHResult(
        factory.MakeWindowAssociation( m_handle, DXGI_MWA_NO_WINDOW_CHANGES | DXGI_MWA_NO_ALT_ENTER ) );
    checkHResult( chain.As( &m_flipChain ) );
    m_swapChain = chain;
    setDepthBufferPool( cUnsharedPool );
    setStencilWanted( true );
    placeOnDesktop();
    applyWindowMode();
    logMode( "RenderWindow create:", true );
}

D3D12RenderWindow::~D3D12RenderWindow()
{
    waitForGpu();
    releaseBackBuffers();
}

UINT D3D12RenderWindow::getSwapChainFlags() const
{
    return m_backend.getCapabilities().tearing ? DXGI_SWAP_CHAIN_FLAG_ALLOW_TEARING : 0;
}

void D3D12RenderWindow::waitForGpu()
{
    m_gpu.getRenderQueue().waitUntilIdle();
}

void D3D12RenderWindow::releaseBackBuffers()
{
    for ( BackBuffer& buffer : m_buffers )
        if ( buffer.resource )
            buffer.resource->empty(); // also for the recordings that hold it
}

void D3D12RenderWindow::applyWindowMode()
{
    SwapChainWindow::applyWindowMode();
    resizeSwapChainBuffers();
}

void D3D12RenderWindow::resizeSwapChainBuffers()
{
    waitForGpu();
    releaseBackBuffers();
    checkHResult( m_swapChain->ResizeBuffers(
        UINT( m_buffers.size() ), getWidth(), getHeight(), cFormat, getSwapChainFlags() ) );
    for ( UINT index = 0; BackBuffer & buffer : m_buffers )
    {
        ComPtr<ID3D12Resource> picture;
        checkHResult( m_swapChain->GetBuffer( index++, IID_PPV_ARGS( &picture ) ) );
        buffer.resource =
            m_gpu.adoptResource( picture, D3D12Resource::Kind::BackBuffer, D3D12_RESOURCE_STATE_PRESENT );
        buffer.surface = {
            buffer.resource.get(), buffer.resource->allocateView( D3D12_DESCRIPTOR_HEAP_TYPE_RTV ) };
        m_gpu.getD3D12Device().CreateRenderTargetView(
            picture.Get(), nullptr, buffer.surface.renderTargetView );
    }
    m_frameIndex = m_flipChain->GetCurrentBackBufferIndex();
    m_backend.setDepthBufferFor( *this );
}

void D3D12RenderWindow::swapBuffers( std::uint8_t syncInterval )
{
    // A window that should have the display and has lost it must resize its buffers before it may present again.
    const bool presents = !isFullScreen() || isInFullscreenState() || m_focusLost;
    const bool tears = getSwapChainFlags() != 0 && !isFullScreen() && syncInterval == 0;
    if ( presents )
        checkHResult( m_swapChain->Present( syncInterval, tears ? DXGI_PRESENT_ALLOW_TEARING : 0 ) );

    D3D12RenderQueue& queue = m_gpu.getRenderQueue();
    m_buffers[m_frameIndex].fenceValue = queue.executeCommandLists( {} );
    m_frameIndex = m_flipChain->GetCurrentBackBufferIndex();
    queue.waitForFence( m_buffers[m_frameIndex].fenceValue );
    if ( !presents )
        noteLostDisplay();
}

void D3D12RenderWindow::applyFocusLost()
{
    if ( Vorl::IsLoggingEnabled() )
        Vorl::LogWithLocation( "RenderWindow focus lost" );
    setFullscreenState( false );
    resizeSwapChainBuffers();
    m_focusLost = true;
}

void D3D12RenderWindow::applyFocusGained()
{
    if ( Vorl::IsLoggingEnabled() )
        Vorl::LogWithLocation( "RenderWindow focus gain" );
    SwapChainWindow::applyFocusGained();
    m_focusLost = false;
}

void D3D12RenderWindow::copyContentsToMemory( const PixelBox& destination )
{
    if ( destination.getSize() != Box( 0, 0, getWidth(), getHeight() ).getSize() )
        OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "The box is not of the window's size",
            "D3D12RenderWindow::copyContentsToMemory" );
    UINT rowPitch = 0;
    const D3D12GpuAlloc copy = m_gpu.getRenderQueue().readBack( *getSurface().resource, 0, rowPitch );
    PixelBox picture( getWidth(), getHeight(), 1, Vorl::ToPixelFormat( cFormat ), copy.bytes );
    picture.rowPitch = rowPitch / PixelUtil::getNumElemBytes( picture.format );
    picture.slicePitch = picture.rowPitch * getHeight();
    PixelUtil::bulkPixelConversion( picture, destination );
}

} // namespace Ogre
