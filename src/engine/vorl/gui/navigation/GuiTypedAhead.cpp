#include <vorl/gui/navigation/GuiTypedAhead.h>

#include <platform/win32/Keyboard.h>

#include <vorl/input/InputCodes.h>
#include <vorl/input/InputContext.h>
#include <vorl/input/MouseCursorManager.h>

namespace Vorl
{

GuiTypedAhead::GuiTypedAhead()
    : m_pointer( MouseCursorManager::Instance()->GetPointerPosition() )
{
    if ( InputContext* input = InputContext::Instance() )
        input->AddInputListener( this );
}

GuiTypedAhead::~GuiTypedAhead()
{
    if ( InputContext* input = InputContext::Instance() )
        input->RemoveInputListener( this );
}

void GuiTypedAhead::BeginFrame( const ActionMapper& mapper )
{
    if ( !m_waits )
    {
        m_events.clear();
        m_clickPlace.reset();
        m_press = 0;
    }
    ProcessEvents( 0 );
    m_pointer = MouseCursorManager::Instance()->GetPointerPosition();
    m_waits =
        !m_waits && m_press != 0 && !mapper.Holds( { InputSource::Kind::Key, std::int32_t( m_press ) } );
}

void GuiTypedAhead::EndFrame()
{
    if ( !m_waits )
        m_events.clear();
}

void GuiTypedAhead::Note( InputEvent event )
{
    if ( m_press != 0 )
        m_events.push_back( std::move( event ) );
}

void GuiTypedAhead::OnKeyDown( const ControllerId& controller, std::uint32_t key )
{
    Note( KeyDownEvent{ controller, key } );
    const bool isClick = key == PAD_A || key == MOUSE_LEFT;
    if ( isClick && !m_clickPlace )
        m_clickPlace = m_pointer;
    if ( m_press == 0 && ( isClick || key == Win32::VK_RETURN ) )
        m_press = key;
}

void GuiTypedAhead::OnKeyUp( const ControllerId& controller, std::uint32_t key )
{
    Note( KeyUpEvent{ controller, key } );
}

void GuiTypedAhead::OnText( const UtfString& first, const UtfString& second )
{
    Note( TextEvent{ first, second } );
}

} // namespace Vorl
