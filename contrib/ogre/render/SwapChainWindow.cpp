#include <contrib/ogre/render/SwapChainWindow.h>

#include <platform/win32/Message.h>
#include <platform/win32/Window.h>

#include <contrib/ogre/render/Adapters.h>
#include <vorl/application/WindowWin32.h>
#include <vorl/base/StringFormat.h>
#include <vorl/report/Message.h>

namespace Ogre
{

using namespace Win32;

SwapChainWindow::SwapChainWindow( const WindowDesc& desc, IDXGIAdapter& adapter )
    : DrawWindow( desc.name )
    , m_handle( desc.handle )
    , m_output( findOutput( adapter, desc.preferredOutput ) )
{
    storeMode( desc.width, desc.height, desc.fullScreen, desc.borderless );
}

SwapChainWindow::~SwapChainWindow()
{
    if ( m_swapChain )
        leaveFullscreenState();
}

void SwapChainWindow::resize( std::uint32_t width, std::uint32_t height, bool fullScreen, bool borderless )
{
    if ( borderless )
        leaveFullscreenState();
    if ( storeMode( width, height, fullScreen, borderless ) )
        resizeSwapChainBuffers();
    postDisplaySize();
    logResize();
    applyWindowMode();
}

void SwapChainWindow::setSize( std::uint32_t width, std::uint32_t height )
{
    if ( storeSize( width, height ) )
        resizeSwapChainBuffers();
    postDisplaySize();
}

void SwapChainWindow::notifyFocusGained()
{
    if ( m_fullScreen != isInFullscreenState() )
        applyWindowMode();
}

bool SwapChainWindow::isVisible() const
{
    return m_handle && !IsIconic( m_handle );
}

void SwapChainWindow::setGamma( float gamma )
{
    ComPtr<IDXGIOutput> output;
    DXGI_GAMMA_CONTROL_CAPABILITIES points;
    if ( FAILED( m_swapChain->GetContainingOutput( &output ) ) ||
         FAILED( output->GetGammaControlCapabilities( &points ) ) )
        return;
    DXGI_GAMMA_CONTROL control{ { 1, 1, 1 }, { 0, 0, 0 }, {} };
    for ( UINT point = 0; point < points.NumGammaControlPoints; ++point )
    {
        const float value = std::min( gamma * points.ControlPointPositions[point], 1.0f );
        control.GammaCurve[point] = { value, value, value };
    }
    const HRESULT hr = output->SetGammaControl( &control );
    VORL_ASSERT( SUCCEEDED( hr ) );
}

void SwapChainWindow::applyWindowMode()
{
    leaveFullscreenState();
    const auto [style, exStyle] = Vorl::WindowWin32::GetStyle( m_fullScreen || m_borderless );
    SetWindowLongW( m_handle, GWL_STYLE, style );
    SetWindowLongW( m_handle, GWL_EXSTYLE, exStyle );

    const Win32::RECT desktop = getDesktop();
    Win32::RECT outside = m_fullScreen ? desktop : Win32::RECT{ 0, 0, int( getWidth() ), int( getHeight() ) };
    AdjustWindowRectEx( &outside, style, false, exStyle );
    const int width = outside.right - outside.left;
    const int height = outside.bottom - outside.top;
    SetWindowPos( m_handle, nullptr, desktop.left + ( desktop.right - desktop.left - width ) / 2,
        desktop.top + ( desktop.bottom - desktop.top - height ) / 2, width, height, SWP_FRAMECHANGED );
    if ( m_fullScreen )
        setFullscreenState( true );
}

void SwapChainWindow::logMode( const char* heading, bool tellWindowed ) const
{
    if ( !Vorl::IsLoggingEnabled() )
        return;
    Vorl::LogWithLocation( heading );
    if ( m_fullScreen || m_borderless || tellWindowed )
        Vorl::LogWithLocation( m_fullScreen ? "Fullscreen" : m_borderless ? "Borderless" : "Windowed" );
    Vorl::LogWithLocation( Vorl::Message( "Resolution=", getWidth(), "x", getHeight() ) );
}

bool SwapChainWindow::isInFullscreenState() const
{
    BOOL fullScreen = false;
    m_swapChain->GetFullscreenState( &fullScreen, nullptr );
    return fullScreen;
}

void SwapChainWindow::setFullscreenState( bool fullScreen, std::source_location place )
{
    const HRESULT result = m_swapChain->SetFullscreenState( fullScreen, nullptr );
    if ( FAILED( result ) && Vorl::IsLoggingEnabled() )
        Vorl::LogWithLocation(
            Vorl::StringFormat( "HRESULT for: SetFullscreenState: 0x%08X", unsigned( result ) ).c_str(),
            false, place );
}

void SwapChainWindow::leaveFullscreenState( std::source_location place )
{
    if ( isInFullscreenState() )
        setFullscreenState( false, place );
}

Win32::RECT SwapChainWindow::getDesktop() const
{
    if ( DXGI_OUTPUT_DESC description; m_output && SUCCEEDED( m_output->GetDesc( &description ) ) )
        return description.DesktopCoordinates;
    return { 0, 0, GetSystemMetrics( SM_CXSCREEN ), GetSystemMetrics( SM_CYSCREEN ) };
}

bool SwapChainWindow::storeSize( std::uint32_t width, std::uint32_t height )
{
    // A window that is minimised has no area, but a swap chain needs one.
    const DrawExtent extent{ std::max( width, 1u ), std::max( height, 1u ) };
    const bool isOther = extent != getExtent();
    setLayout( extent, { cFormat } );
    return isOther;
}

bool SwapChainWindow::storeMode( std::uint32_t width, std::uint32_t height, bool fullScreen, bool borderless )
{
    m_fullScreen = fullScreen && !borderless;
    m_borderless = borderless;
    if ( !borderless )
        return storeSize( width, height );
    const Win32::RECT desktop = getDesktop();
    return storeSize(
        std::uint32_t( desktop.right - desktop.left ), std::uint32_t( desktop.bottom - desktop.top ) );
}

void SwapChainWindow::postDisplaySize() const
{
    Vorl::WindowWin32::PostDisplaySize(
        m_handle, { int( getWidth() ), int( getHeight() ), m_fullScreen, m_borderless } );
}

} // namespace Ogre
