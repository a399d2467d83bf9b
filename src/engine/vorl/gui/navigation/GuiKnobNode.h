#pragma once

#include <vorl/gui/definition/GuiWidgetDefs.h>
#include <vorl/gui/navigation/GuiNavNode.h>

namespace Vorl
{

/// A value that is dragged up and down with the pointer, and shown by turning the child "rotor".
class GuiKnobNode final : public GuiNavNode
{
public:
    GuiKnobNode( const SharedPtr<const GuiKnobDef>& def, GuiGroup& item, GuiNavMachine& machine )
        : GuiNavNode( def, item, machine )
        , m_knob( *def )
        , m_value( ( def->value0 + def->value1 ) / 2 )
    {
    }

    float GetValue() const { return m_value; }

    /// Keeps it in the range, and tells the listener of a change.
    void SetValue( float value );

    bool HandleInput( GuiInputCode code, float value ) override;
    bool HandlePointerMove( Math::Vector2 point, const GuiViewData& view ) override;
    bool HitTest( Math::Vector2 point, const GuiViewData& view ) override;
    void Show( GuiNavMachineOwner* owner ) override;
    bool SetSelected( bool selected ) override;

    bool CanBeSelected() const override { return true; }

private:
    void UpdateRotor();

    const GuiKnobDef& m_knob;
    float m_value;
    float m_valueAtDragStart = 0;
    float m_dragStartHeight = 0;
    bool m_isDragging = false;
};

} // namespace Vorl
