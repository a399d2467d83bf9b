#include <vorl/gui/navigation/GuiNavNode.h>

#include <vorl/gui/GuiManager.h>
#include <vorl/gui/navigation/GuiNavMachine.h>

namespace Vorl
{

GuiNavNode::GuiNavNode( SharedPtr<const GuiNavNodeDef> def, GuiGroup& item, GuiNavMachine& machine )
    : m_def( std::move( def ) )
    , m_item( item )
    , m_parentNavMachine( machine )
{
}

void GuiNavNode::Show( GuiNavMachineOwner* owner )
{
    if ( const auto listener = m_listener.lock() )
        listener->OnShow( owner );
    FireEvent( GuiNavEvent::OnShow );
}

void GuiNavNode::Detach()
{
    if ( !m_isDetached )
        m_parentNavMachine.RemoveNode( *this );
}

void GuiNavNode::FireEvent( GuiNavEvent event )
{
    if ( event == GuiNavEvent::None || m_isDetached )
        return;
    const GuiScene::UpdateScope scope( m_item.GetScene() );
    if ( event != GuiNavEvent::OnShow && event != GuiNavEvent::OnHide )
        if ( auto script = m_def->scripts.FindByHash( GetGuiNavEventName( event ) ) )
            m_item.StartScript( std::move( script ) );
    if ( m_def->default_effects )
        m_item.GetScene().GetManager().PlayDefaultEffect( event, m_item );
    m_parentNavMachine.NotifyOwner( m_item, event );
}

void GuiNavNode::NotifySelection( bool selected )
{
    if ( const auto listener = m_listener.lock() )
        listener->OnSelectionChanged( *this, selected );
    m_selectionCallbacks.Call( selected );
}

void GuiNavNode::NotifyValueChanged()
{
    if ( const auto listener = m_listener.lock() )
        listener->OnValueChanged( *this );
}

bool GuiNavNode::MayActivate( std::uint32_t newState )
{
    const auto listener = m_listener.lock();
    return !listener || listener->OnActivate( *this, newState, cGuiInputSource );
}

} // namespace Vorl
