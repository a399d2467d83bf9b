#include <vorl/gui/navigation/GuiNavNode.h>

#include <ranges>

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

Math::Vector2 GuiNavNode::GetLayoutPosition() const
{
    const GuiGroup* parent = m_item.GetParent();
    const int stacking = parent ? parent->GetStackDirection() : 0;
    Math::Vector2 position = m_item.GetOffset();
    if ( stacking != GuiGroup::cStackAlongX && stacking != GuiGroup::cStackAlongY )
        return position;
    const GuiScene& scene = m_item.GetScene();
    if ( const int index = m_item.GetPoseIndex( scene.GetPoseSet() ); index >= 0 )
    {
        const Math::Vector3 corner = scene.GetPose( index ) * Math::Vector3( 0, 0, 1 );
        return { corner.x, corner.y };
    }
    const int axis = stacking == GuiGroup::cStackAlongY;
    Along( position, axis ) = 0;
    for ( const GuiItem* child : parent->GetChildren() | std::views::reverse )
    {
        if ( child == &m_item )
            break;
        Along( position, axis ) += Along( child->GetSize(), axis );
    }
    return position;
}

} // namespace Vorl
