#include <vorl/gui/navigation/GuiSliderNode.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/gui/item/GuiBar.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// The part of the bar at each end that counts as the end itself.
static constexpr float cEndZone = 0.05f;

GuiSliderNode::GuiSliderNode(
    const SharedPtr<const GuiSliderNodeDef>& def, GuiGroup& item, GuiNavMachine& machine )
    : GuiWidget( def, item, machine, GuiVisualStates::cSlider )
    , m_slider( *def )
    , m_buttons( *this,
          [this]( bool forward ) { return Step( GetScrollDirection( m_slider.horizontal, forward ) ); } )
    , m_value( def->default_value )
{
    if ( !item.Find<GuiBar>( "bar" ) && item.IsNewFault( "bar" ) )
    {
        if ( IsLoggingEnabled() )
            LogWithLocation( Message( "Slider missing content bar: ", item.GetIdText().View() ) );
        Assert( "false" );
    }
    ApplyValue();
}

void GuiSliderNode::ApplyValue()
{
    if ( m_pointerValue )
        m_pointerValue = m_value; // keys may have changed it under a pointer at rest
    if ( GuiBar* bar = GetItem().Find<GuiBar>( "bar" ) )
    {
        const float filled = GetFraction( m_value - m_slider.min, m_slider.max - m_slider.min );
        bar->SetValues( { filled, 1 - filled } );
        NotifyValueChanged();
    }
}

void GuiSliderNode::SetValue( float value )
{
    value = value >= m_slider.min ? std::min( value, m_slider.max ) : m_slider.min;
    if ( std::exchange( m_value, value ) != value )
        ApplyValue();
}

bool GuiSliderNode::Step( GuiInputCode direction )
{
    if ( IsDisabled() )
        return false;
    if ( direction == ( m_slider.horizontal ? GUI_LEFT : GUI_DOWN ) )
        m_value = std::max( m_value - m_slider.change, m_slider.min );
    else if ( direction == ( m_slider.horizontal ? GUI_RIGHT : GUI_UP ) )
        m_value = std::min( m_slider.max, m_value + m_slider.change );
    else
        return false;
    FireEvent( GuiNavEvent::OnNeutralActivateNegative );
    ApplyValue();
    return true;
}

bool GuiSliderNode::HandleInput( GuiInputCode code, float value )
{
    if ( code == GUI_MOUSE_BUTTON_LEFT )
        m_isDragged = value != 0 && m_pointerValue && !IsDisabled();
    if ( value == 0 )
        return false;
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    if ( code != GUI_MOUSE_BUTTON_LEFT && !( code == GUI_ACCEPT && m_pointerValue ) )
        return Step( code );
    if ( IsDisabled() )
    {
        m_states.FireUnchanged();
        return true;
    }
    if ( const Optional<bool> forward = m_buttons.GetPointed() )
        return Step( GetScrollDirection( m_slider.horizontal, *forward ) );
    if ( m_pointerValue )
    {
        m_value = *m_pointerValue;
        ApplyValue();
    }
    FireEvent( GuiNavEvent::OnNeutralActivateNegative );
    return true;
}

bool GuiSliderNode::HandlePointerMove( Math::Vector2 point, const GuiViewData& view )
{
    m_pointerValue.reset();
    if ( !m_isDragged && m_buttons.TrackPointer( point, view ) )
        return true;
    const GuiBar* bar = GetItem().Find<GuiBar>( "bar" );
    Math::Vector2 local;
    if ( !bar || !( bar->HitTestLocal( point, local, view ) || m_isDragged ) )
        return false;
    const int axis = !m_slider.horizontal;
    float part = GetFraction( Along( local, axis ), Along( bar->GetSize(), axis ) );
    if ( m_slider.horizontal ? bar->GetDirection() == GuiBarDef::Direction::Left
                             : bar->GetDirection() != GuiBarDef::Direction::Down )
        part = 1 - part;
    float value = std::lerp( m_slider.min, m_slider.max,
        part > 1 - cEndZone ? 1
        : part >= cEndZone  ? part
                            : 0 );
    if ( m_slider.change != 0 )
        value = std::round( value / m_slider.change ) * m_slider.change;
    m_pointerValue = std::max( m_slider.min, std::min( value, m_slider.max ) );
    if ( m_isDragged )
        SetValue( *m_pointerValue );
    return true;
}

bool GuiSliderNode::HitTest( Math::Vector2 point, const GuiViewData& view )
{
    return m_states.GetShownItem().ContainsPoint( point, view );
}

bool GuiSliderNode::SetSelected( bool selected )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    if ( !selected )
    {
        m_pointerValue.reset();
        m_isDragged = false; // it would not hear of the release
        m_buttons.ForgetPointer();
    }
    return GuiWidget::SetSelected( selected );
}

void GuiSliderNode::Show( GuiNavMachineOwner* owner )
{
    m_buttons.Bind();
    GuiWidget::Show( owner );
}

} // namespace Vorl
