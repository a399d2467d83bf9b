#include <vorl/gui/navigation/GuiWidget.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/gui/navigation/GuiNavMachine.h>

namespace Vorl
{

bool GuiWidget::SetState( GuiButtonState state )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    // What is enabled again while it is selected shows that.
    if ( const auto selected = GuiButtonState( state << 1 );
         IsDisabled() && ( state == GUI_BUTTON_STATE_NEUTRAL || state == GUI_BUTTON_STATE_ACTIVE ) &&
         m_states.Has( selected ) && GetMachine().GetSelectedNode() == this )
        state = selected;
    if ( !m_states.Set( state ) )
        return false;
    m_selected = state & ( GUI_BUTTON_STATE_NEUTRAL_SELECTED | GUI_BUTTON_STATE_ACTIVE_SELECTED |
                             GUI_BUTTON_STATE_DISABLED_SELECTED );
    m_active = state & ( GUI_BUTTON_STATE_ACTIVE | GUI_BUTTON_STATE_ACTIVE_SELECTED );
    return true;
}

void GuiWidget::Show( GuiNavMachineOwner* owner )
{
    m_states.Show(
        GuiButtonState( ( m_active ? GUI_BUTTON_STATE_ACTIVE : GUI_BUTTON_STATE_NEUTRAL ) << m_selected ) );
    GuiNavNode::Show( owner );
}

bool GuiWidget::SetSelected( bool selected )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    if ( selected == m_selected || ( GetState() && !m_states.Set( m_states.GetToggled() ) ) )
        return false;
    m_selected = selected;
    if ( GetState() )
        NotifySelection( selected );
    return true;
}

GuiNavNode* GuiScrollButtons::Find( bool forward ) const
{
    return m_widget.GetMachine().GetNode(
        ( m_widget.GetPath() + ( forward ? ".scroll_button_2" : ".scroll_button_1" ) ).View() );
}

void GuiScrollButtons::Bind()
{
    for ( const bool forward : { false, true } )
        if ( GuiNavNode* button = Find( forward ) )
            button->SetListener(
                std::shared_ptr<GuiButtonEventListener>( m_widget.shared_from_this(), this ) );
}

void GuiScrollButtons::Detach()
{
    for ( const bool forward : { false, true } )
        if ( GuiNavNode* button = Find( forward ) )
            button->Detach();
}

bool GuiScrollButtons::TrackPointer( Math::Vector2 point, const GuiViewData& view )
{
    m_pointed.reset();
    for ( const bool forward : { false, true } )
        if ( GuiNavNode* button = Find( forward ) )
        {
            const bool isOn = button->IsShownInTree() && button->HitTest( point, view );
            if ( button->CanBeSelected() )
                button->SetSelected( isOn );
            if ( isOn )
                m_pointed = forward;
        }
    return m_pointed.has_value();
}

void GuiScrollButtons::ForgetPointer()
{
    if ( const Optional<bool> forward = std::exchange( m_pointed, std::nullopt ) )
        if ( GuiNavNode* button = Find( *forward ) )
            button->SetSelected( false );
}

bool GuiScrollButtons::OnActivate( GuiNavNode& node, std::uint32_t, const GuiInputSource& )
{
    return m_handler( &node == Find( true ) );
}

} // namespace Vorl
