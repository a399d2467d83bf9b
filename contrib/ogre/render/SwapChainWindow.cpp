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
    m_wishes.mode = { desc.width, desc.height, desc.fullScreen && !desc.borderless, desc.borderless };
    storeMode( m_wishes.mode );
    m_placedMode = getMode();
}

SwapChainWindow::~SwapChainWindow()
{
    if ( m_swapChain )
        leaveFullscreenState();
}

void SwapChainWindow::resize( std::uint32_t width, std::uint32_t height, bool fullScreen, bool borderless )
{
    const std::lock_guard lock( m_wishMutex );
    m_wishes.mode = { width, height, fullScreen && !borderless, borderless };
    m_wishes.hasNewMode = true;
}

void SwapChainWindow::setSize( std::uint32_t width, std::uint32_t height )
{
    const std::lock_guard lock( m_wishMutex );
    // After a new mode the system's window follows, not the other way round.
    if ( m_wishes.mode.fullScreen || m_wishes.hasNewMode )
        return;
    m_wishes.mode.width = width;
    m_wishes.mode.height = height;
    m_wishes.hasNewSize = true;
}

void SwapChainWindow::notifyFocusLost()
{
    noteFocus( false );
}

void SwapChainWindow::notifyFocusGained()
{
    noteFocus( true );
}

void SwapChainWindow::noteFocus( bool focused )
{
    const std::lock_guard lock( m_wishMutex );
    m_wishes.focused = focused;
    m_wishes.hasNewFocus = true;
}

void SwapChainWindow::noteLostDisplay()
{
    const std::lock_guard lock( m_wishMutex );
    if ( !std::exchange( m_wishes.hasNewFocus, true ) )
        m_wishes.focused = false;
}

void SwapChainWindow::applyWishes()
{
    std::unique_lock lock( m_wishMutex );
    const Wishes wishes = m_wishes;
    m_wishes.hasNewMode = m_wishes.hasNewSize = m_wishes.hasNewFocus = false;
    lock.unlock();

    if ( wishes.hasNewMode && wishes.mode.borderless )
        leaveFullscreenState();
    if ( wishes.hasNewMode ? storeMode( wishes.mode )
                           : wishes.hasNewSize && storeSize( wishes.mode.width, wishes.mode.height ) )
        resizeSwapChainBuffers();
    if ( wishes.hasNewMode || wishes.hasNewSize )
        Vorl::WindowWin32::PostDisplaySize(
            m_handle, { int( getWidth() ), int( getHeight() ), m_fullScreen, m_borderless } );
    if ( wishes.hasNewMode )
    {
        logResize();
        applyWindowMode();
        requestPlacement();
    }
    if ( wishes.hasNewFocus && wishes.focused )
        applyFocusGained();
    else if ( wishes.hasNewFocus )
        applyFocusLost();
}

void SwapChainWindow::applyFocusGained()
{
    if ( m_fullScreen == isInFullscreenState() )
        return;
    applyWindowMode();
    requestPlacement();
}

void SwapChainWindow::applyWindowMode()
{
    leaveFullscreenState();
    if ( m_fullScreen )
        setFullscreenState( true );
}

void SwapChainWindow::requestPlacement()
{
    {
        const std::lock_guard lock( m_wishMutex );
        m_placedMode = getMode();
    }
    PostMessageW( m_handle, Vorl::WindowWin32::cPlaceMessage, 0, 0 );
}

void SwapChainWindow::placeOnDesktop()
{
    std::unique_lock lock( m_wishMutex );
    const Mode mode = m_placedMode;
    const bool focused = m_wishes.focused;
    lock.unlock();
    if ( mode.fullScreen && !focused && isMinimisedWithoutFocus() )
    {
        ShowWindow( m_handle, SW_FORCEMINIMIZE );
        return;
    }

    const auto [style, exStyle] = Vorl::WindowWin32::GetStyle( mode.fullScreen || mode.borderless );
    SetWindowLongW( m_handle, GWL_STYLE, style );
    SetWindowLongW( m_handle, GWL_EXSTYLE, exStyle );

    const Win32::RECT desktop = getDesktop();
    Win32::RECT outside =
        mode.fullScreen ? desktop : Win32::RECT{ 0, 0, int( mode.width ), int( mode.height ) };
    AdjustWindowRectEx( &outside, style, false, exStyle );
    const int width = outside.right - outside.left;
    const int height = outside.bottom - outside.top;
    SetWindowPos( m_handle, nullptr, desktop.left + ( desktop.right - desktop.left - width ) / 2,
        desktop.top + ( desktop.bottom - desktop.top - height ) / 2, width, height, SWP_FRAMECHANGED );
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
            place );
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
    // A window that is minimised has no area, but a swap chain needs one; and one of many monitors may be too large.
    constexpr std::uint32_t cMaxEdge = 16384;
    const DrawExtent extent{ std::clamp( width, 1u, cMaxEdge ), std::clamp( height, 1u, cMaxEdge ) };
    const bool isOther = extent != getExtent();
    setLayout( extent, { cFormat } );
    return isOther;
}

bool SwapChainWindow::storeMode( const Mode& mode )
{
    m_fullScreen = mode.fullScreen;
    m_borderless = mode.borderless;
    if ( !mode.borderless )
        return storeSize( mode.width, mode.height );
    const Win32::RECT desktop = getDesktop();
    return storeSize(
        std::uint32_t( desktop.right - desktop.left ), std::uint32_t( desktop.bottom - desktop.top ) );
}

} // namespace Ogre
