#include <vorl/gui/navigation/GuiTypedAhead.h>

#include <platform/win32/Keyboard.h>

#include <vorl/input/InputCodes.h>
#include <vorl/input/InputContext.h>

namespace Vorl
{

GuiTypedAhead::GuiTypedAhead()
{
    if ( InputContext* input = InputContext::Instance() )
        input->AddInputListener( this );
}

GuiTypedAhead::~GuiTypedAhead()
{
    if ( InputContext* input = InputContext::Instance() )
        input->RemoveInputListener( this );
}

void GuiTypedAhead::BeginFrame()
{
    m_events.clear();
    m_hasPress = false;
    ProcessEvents( 0 );
}

void GuiTypedAhead::Note( InputEvent event )
{
    if ( m_hasPress )
        m_events.push_back( std::move( event ) );
}

void GuiTypedAhead::OnKeyDown( const ControllerId& controller, std::uint32_t key )
{
    Note( KeyDownEvent{ controller, key } );
    m_hasPress |= key == Win32::VK_RETURN || key == PAD_A || key == MOUSE_LEFT;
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
