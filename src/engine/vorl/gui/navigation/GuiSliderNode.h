#pragma once

#include <vorl/gui/definition/GuiWidgetDefs.h>
#include <vorl/gui/navigation/GuiWidget.h>

namespace Vorl
{

/// A value that directions and scroll buttons step, and that the pointer sets and drags on the child "bar". The
/// listener is told of it.
class GuiSliderNode final : public GuiWidget
{
public:
    GuiSliderNode( const SharedPtr<const GuiSliderNodeDef>& def, GuiGroup& item, GuiNavMachine& machine );

    float GetValue() const { return m_value; }

    /// Keeps it in the range, and tells the listener of a change.
    void SetValue( float value );

    bool HandleInput( GuiInputCode code, float value ) override;
    bool HandlePointerMove( Math::Vector2 point, const GuiViewData& view ) override;
    bool HitTest( Math::Vector2 point, const GuiViewData& view ) override;
    void Show( GuiNavMachineOwner* owner ) override;
    bool SetSelected( bool selected ) override;

private:
    void OnDetached() override { m_buttons.Detach(); }

    bool Step( GuiInputCode direction );
    void ApplyValue();

    const GuiSliderNodeDef& m_slider;
    GuiScrollButtons m_buttons;
    float m_value;
    Optional<float> m_pointerValue; ///< while the pointer is on the bar
    bool m_isDragged = false;
};

} // namespace Vorl
