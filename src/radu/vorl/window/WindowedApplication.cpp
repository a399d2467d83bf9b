#include <vorl/window/WindowedApplication.h>

#include <platform/win32/Message.h>
#include <platform/win32/Window.h>

#include <contrib/ogre/render/RenderBackend.h>
#include <vorl/report/Message.h>

namespace Vorl
{

using namespace Win32;

WindowedApplication::WindowedApplication( ApplicationDesc desc, RenderSettings settings )
    : ZizirApplication( std::move( desc ) )
    , m_settings( std::move( settings ) )
{
}

WindowedApplication::~WindowedApplication() = default;

bool WindowedApplication::InitRenderSystem( Ogre::Root& )
{
    const char* name = m_settings.renderSystem == "dx12" ? "dx12" : "dx11";
    m_backend = Ogre::RenderBackend::create( name );
    if ( !m_backend )
        VORL_ABORT( Message( "ERROR: The program does not have the render system '", name, "'" ) );
    if ( m_settings.adapterIndex != -1 && !m_settings.adapterName.empty() )
    {
        m_backend->setConfigOption( "adapter_name", m_settings.adapterName.c_str() );
        m_backend->setConfigOption( "adapter_index", std::to_string( m_settings.adapterIndex ) );
    }
    m_backend->initialise();

    const UtfString title = GetDesc().GetTitle() + " " + name;
    CreateAppWindow( title );
    m_backend->setConfigOption(
        "window_hwnd", std::to_string( reinterpret_cast<std::uintptr_t>( GetWindow().handle ) ) );
    m_backend->setConfigOption( "window_display", m_settings.display.c_str() );
    const DisplaySize size = GetDesc().m_displaySize;
    m_renderWindow = m_backend->createRenderWindow( title.c_str(), std::uint32_t( size.width ),
        std::uint32_t( size.height ), size.fullscreen, size.borderless );
    OnDisplaySize( { int( m_renderWindow->getWidth() ), int( m_renderWindow->getHeight() ),
        m_renderWindow->isFullScreen(), m_renderWindow->isBorderless() } );
    return true;
}

void WindowedApplication::ShutdownRenderSystem()
{
    m_renderWindow = nullptr;
    m_backend.reset();
    // The sizes that the render window has posted are freed by receiving them.
    while ( HandleMessage() )
        ;
}

LRESULT WindowedApplication::HandleWindowMessage(
    HWND window, unsigned message, WPARAM wParam, LPARAM lParam )
{
    if ( Ogre::DrawWindow* const shown = m_renderWindow )
    {
        if ( message == WM_SETFOCUS )
            shown->notifyFocusGained();
        else if ( message == WM_KILLFOCUS )
            shown->notifyFocusLost();
        else if ( message == WM_SIZE && wParam != SIZE_MINIMIZED )
            shown->setSize(
                std::uint16_t( GET_X_LPARAM( lParam ) ), std::uint16_t( GET_Y_LPARAM( lParam ) ) );
        else if ( message == WindowWin32::cPlaceMessage )
            shown->placeOnDesktop();
    }
    return ZizirApplication::HandleWindowMessage( window, message, wParam, lParam );
}

} // namespace Vorl
