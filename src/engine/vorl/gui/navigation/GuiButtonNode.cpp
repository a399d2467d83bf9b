#include <vorl/gui/navigation/GuiButtonNode.h>

#include <vorl/gui/GuiManager.h>
#include <vorl/gui/navigation/GuiNavMachine.h>

namespace Vorl
{

bool GuiButtonNode::HandleInput( GuiInputCode code, float value )
{
    if ( value == 0 )
        return false;
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    if ( code == GUI_CANCEL )
        return ClosePopup();
    if ( code == GUI_ACCEPT || code == GUI_MOUSE_BUTTON_LEFT )
        return Activate();
    if ( code != GUI_MOUSE_BUTTON_LEFT_DOUBLE || IsDisabled() )
        return false;
    if ( m_doubleClickCallbacks.Call().value_or( false ) )
        return true;
    const auto listener = m_listener.lock();
    return listener && !listener->OnDoubleClick( *this, GetState(), cGuiInputSource );
}

bool GuiButtonNode::Activate()
{
    if ( IsDisabled() )
    {
        ClosePopup();
        m_states.FireUnchanged();
        return true;
    }
    const auto& def = static_cast<const GuiButtonDef&>( GetDef() );
    if ( GuiNavMachineOwner* owner = GetMachine().GetOwner();
         !ClosePopup() && owner && !def.popup_gui_id.empty() )
    {
        OpenPopup( *owner, def );
        return true;
    }
    const GuiButtonState next = GetActivatedState();
    if ( m_activationCallbacks.Call().value_or( false ) || !MayActivate( next ) )
        return true;
    if ( GetState() && GetActivatedState() != GetState() )
        return SetActive( !m_active );
    m_states.FireUnchanged();
    return true;
}

void GuiButtonNode::OpenPopup( GuiNavMachineOwner& owner, const GuiButtonDef& def )
{
    // First the effect: the popup takes the selection away.
    if ( def.default_effects && m_selected )
        GetItem().GetScene().GetManager().PlayDefaultEffect(
            GetState() == GUI_BUTTON_STATE_DISABLED_SELECTED ? GuiNavEvent::OnDisabledActivateNegative
            : m_active                                       ? GuiNavEvent::OnActiveActivateNegative
                                                             : GuiNavEvent::OnNeutralActivateNegative,
            GetItem() );
    m_isPopupOpen = true;
    if ( !owner.OpenPopup( def.popup_gui_id, def.popup_confirmation_node, *this ) )
        m_isPopupOpen = false;
}

bool GuiButtonNode::ClosePopup()
{
    if ( !std::exchange( m_isPopupOpen, false ) )
        return false;
    if ( GuiNavMachineOwner* owner = GetMachine().GetOwner() )
        owner->ClosePopup( *this );
    return true;
}

GuiButtonState GuiButtonNode::GetActivatedState() const
{
    const auto next =
        GuiButtonState( ( m_active ? GUI_BUTTON_STATE_NEUTRAL : GUI_BUTTON_STATE_ACTIVE ) << m_selected );
    return GetState() < GUI_BUTTON_STATE_DISABLED && m_states.Has( next ) ? next : GetState();
}

bool GuiButtonNode::SetActive( bool active )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    const GuiButtonState next = GetActivatedState();
    if ( active == m_active || next == GetState() || ( GetState() && !m_states.Set( next ) ) )
        return false;
    m_active = active;
    return true;
}

bool GuiButtonNode::HitTest( Math::Vector2 point, const GuiViewData& view )
{
    return m_states.GetShownItem().HitTest( point, view );
}

} // namespace Vorl
