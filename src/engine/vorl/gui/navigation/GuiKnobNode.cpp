#include <vorl/gui/navigation/GuiKnobNode.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/report/Report.h>

namespace Vorl
{

static constexpr float cSensitivity = 5; ///< the change for a drag over the whole view
static constexpr float cResetValue = 1;

static float GetHeight( Math::Vector2 point )
{
    return ( 1 - point.y ) / 2;
}

void GuiKnobNode::SetValue( float value )
{
    value = value >= m_knob.value0 ? std::min( value, m_knob.value1 ) : m_knob.value0;
    if ( std::exchange( m_value, value ) == value )
        return;
    UpdateRotor();
    NotifyValueChanged();
}

void GuiKnobNode::UpdateRotor()
{
    if ( GuiItem* rotor = GetItem().FindChild( "rotor" ) )
        rotor->SetRotation( std::lerp( m_knob.angle0, m_knob.angle1,
            GetFraction( m_value - m_knob.value0, m_knob.value1 - m_knob.value0 ) ) );
}

bool GuiKnobNode::HandleInput( GuiInputCode code, float value )
{
    if ( code == GUI_MOUSE_BUTTON_LEFT )
    {
        if ( !std::exchange( m_isDragging, value != 0 ) )
        {
            m_valueAtDragStart = m_value;
            m_dragStartHeight = GetHeight( GetItem().GetScene().GetPointer() );
        }
        return true;
    }
    if ( code == GUI_MOUSE_BUTTON_RIGHT && value != 0 )
        SetValue( cResetValue );
    return value != 0 && ( code == GUI_ACCEPT || ( code == GUI_CANCEL && m_isDragging ) );
}

bool GuiKnobNode::HandlePointerMove( Math::Vector2 point, const GuiViewData& )
{
    if ( m_isDragging )
        SetValue( m_valueAtDragStart - cSensitivity * ( GetHeight( point ) - m_dragStartHeight ) );
    return m_isDragging;
}

bool GuiKnobNode::HitTest( Math::Vector2 point, const GuiViewData& view )
{
    const GuiItem* rotor = GetItem().FindChild( "rotor" );
    return m_isDragging || ( rotor ? rotor : &GetItem() )->ContainsPoint( point, view );
}

void GuiKnobNode::Show( GuiNavMachineOwner* owner )
{
    if ( !GetItem().FindChild( "rotor" ) && GetItem().IsNewFault( "rotor" ) )
        Assert( "knob" );
    UpdateRotor();
    GuiNavNode::Show( owner );
}

bool GuiKnobNode::SetSelected( bool selected )
{
    m_isDragging &= selected; // it would not hear of the release
    return true;
}

} // namespace Vorl
