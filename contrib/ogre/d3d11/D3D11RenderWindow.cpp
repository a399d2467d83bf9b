#include <contrib/ogre/d3d11/D3D11RenderWindow.h>

#include <thread>

#include <contrib/ogre/d3d11/D3D11DepthBuffer.h>
#include <contrib/ogre/d3d11/D3D11HardwarePixelBuffer.h>
#include <vorl/base/StringFormat.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{

using Vorl::StringFormat;

namespace
{

constexpr UINT cBufferCount = 2;
constexpr DXGI_USAGE cUsage = DXGI_USAGE_RENDER_TARGET_OUTPUT | DXGI_USAGE_UNORDERED_ACCESS;
constexpr UINT cFlags = DXGI_SWAP_CHAIN_FLAG_ALLOW_MODE_SWITCH;

/// Nothing holds the frames of a window back that nobody sees.
void restIfOccluded( HRESULT result )
{
    if ( result == DXGI_STATUS_OCCLUDED )
        std::this_thread::sleep_for( std::chrono::milliseconds( 100 ) );
}

} // namespace

D3D11RenderWindow::D3D11RenderWindow( D3D11Device& device, const WindowDesc& desc, DXGI_FORMAT depthFormat )
    : SwapChainWindow( desc, device.getAdapter() )
    , m_device( device )
    , m_depthFormat( depthFormat )
{
    createSwapChain();
    logSwapChain();
    createSizeDependentResources();
    placeOnDesktop();
    applyWindowMode();
}

void D3D11RenderWindow::createSwapChain()
{
    ComPtr<IDXGIFactory1> factory;
    if ( const HRESULT result = m_device.getAdapter().GetParent( IID_PPV_ARGS( &factory ) );
         FAILED( result ) )
        VORL_ABORT( StringFormat( "Cannot query IDXGIFactory1 interface: %x", unsigned( result ) ).c_str() );
    const auto create = [&]
    {
        if ( ComPtr<IDXGIFactory2> newer; SUCCEEDED( factory.As( &newer ) ) )
        {
            const DXGI_SWAP_CHAIN_DESC1 description{ getWidth(), getHeight(), cFormat, false, { 1, 0 },
                cUsage, cBufferCount, DXGI_SCALING_STRETCH, DXGI_SWAP_EFFECT_DISCARD, DXGI_ALPHA_MODE_IGNORE,
                cFlags };
            ComPtr<IDXGISwapChain1> swapChain;
            const HRESULT result = newer->CreateSwapChainForHwnd(
                m_device.getDevice(), m_handle, &description, nullptr, m_output.Get(), &swapChain );
            m_swapChain = swapChain;
            return result;
        }
        const DXGI_SWAP_CHAIN_DESC description{ { getWidth(), getHeight(), { 60, 1 }, cFormat }, { 1, 0 },
            cUsage, cBufferCount, m_handle, false, DXGI_SWAP_EFFECT_DISCARD, cFlags };
        return factory->CreateSwapChain( m_device.getDevice(), &description, &m_swapChain );
    };

    HRESULT result = create();
    if ( FAILED( result ) )
        result = create();
    factory->MakeWindowAssociation( m_handle, DXGI_MWA_NO_WINDOW_CHANGES | DXGI_MWA_NO_ALT_ENTER );
    if ( FAILED( result ) )
        VORL_ABORT( StringFormat( "Creation of D3D11 SwapChain failed: %x", unsigned( result ) ).c_str() );
}

void D3D11RenderWindow::logSwapChain() const
{
    DXGI_SWAP_CHAIN_DESC chain;
    if ( !Vorl::IsLoggingEnabled() || FAILED( m_swapChain->GetDesc( &chain ) ) )
        return;
    const std::pair<const char*, UINT> lines[] = { { "Width: ", chain.BufferDesc.Width },
        { "Height: ", chain.BufferDesc.Height }, { "Format: ", chain.BufferDesc.Format },
        { "Buffer usage: ", chain.BufferUsage }, { "Buffer count: ", chain.BufferCount },
        { "Sample count : ", chain.SampleDesc.Count }, { "Sample quality : ", chain.SampleDesc.Quality },
        { "Swap effect : ", chain.SwapEffect }, { "Flags: ", chain.Flags },
        { "Windowed: ", chain.Windowed } };
    for ( const auto& [label, value] : lines )
        Vorl::LogWithLocation( Vorl::Message( label, value ) );
}

void D3D11RenderWindow::createSizeDependentResources()
{
    // A swap chain that could not be resized still has its former size.
    if ( DXGI_SWAP_CHAIN_DESC chain; SUCCEEDED( m_swapChain->GetDesc( &chain ) ) )
        setLayout( { chain.BufferDesc.Width, chain.BufferDesc.Height }, { cFormat } );
    ComPtr<ID3D11Texture2D> buffer;
    if ( FAILED( m_swapChain->GetBuffer( 0, IID_PPV_ARGS( &buffer ) ) ) )
        OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "Unable to Get Back Buffer for swap chain" );
    m_backBuffer = { .layout = { TEX_TYPE_2D, cFormat, getWidth(), getHeight() },
        .bindFlags = D3D11_BIND_RENDER_TARGET | D3D11_BIND_UNORDERED_ACCESS,
        .resource = buffer };
    m_views = { m_device, m_backBuffer, 0, 0 };
    if ( getDepthBufferPool() != cNoDepth )
        attachDepthBuffer( std::make_shared<D3D11DepthBuffer>( m_device, *this, m_depthFormat ) );
}

void D3D11RenderWindow::resizeSwapChainBuffers()
{
    m_views = {};
    m_backBuffer = {};
    leaveFullscreenState();
    HRESULT result;
    {
        const auto context = m_device.lockContext();
        context->ClearState();
        context->Flush();
        result = m_swapChain->ResizeBuffers( cBufferCount, getWidth(), getHeight(), cFormat, cFlags );
    }
    if ( const HRESULT reason = m_device.getLossReason( result ) )
        VORL_ABORT( StringFormat(
            "D3D11 device error: 0x%08X, application needs to be restarted!", unsigned( reason ) )
                        .c_str() );
    if ( FAILED( result ) && Vorl::IsLoggingEnabled() )
        Vorl::LogWithLocation(
            StringFormat( "HRESULT for: ResizeBuffers: 0x%08X", unsigned( result ) ).c_str() );
    restIfOccluded( result );
    createSizeDependentResources();
}

void D3D11RenderWindow::swapBuffers( std::uint8_t syncInterval )
{
    // Presenting uses the immediate context too.
    const HRESULT result = ( m_device.lockContext(), m_swapChain->Present( syncInterval, 0 ) );
    m_device.abortIfLost( result );
    restIfOccluded( result );
    if ( FAILED( result ) )
        VORL_ABORT( StringFormat( "D3DDevice error: 0x%08X", unsigned( result ) ).c_str() );
}

void D3D11RenderWindow::applyFocusLost()
{
    if ( m_fullScreen )
        requestPlacement();
}

void D3D11RenderWindow::copyContentsToMemory( const PixelBox& destination )
{
    D3D11HardwarePixelBuffer(
        m_device, m_backBuffer, 0, 0, { 0, 0, getWidth(), getHeight() }, TU_RENDERTARGET )
        .blitToMemory( destination );
}

} // namespace Ogre
