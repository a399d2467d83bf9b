#pragma once

#include <vorl/gui/navigation/GuiVisualStates.h>

namespace Vorl
{

/// A node with visual states.
class GuiWidget : public GuiNavNode
{
public:
    GuiWidget( SharedPtr<const GuiNavNodeDef> def, GuiGroup& item, GuiNavMachine& machine,
        const GuiVisualStates::Table& table )
        : GuiNavNode( std::move( def ), item, machine )
        , m_states( *this, table )
    {
    }

    GuiButtonState GetState() const { return m_states.Get(); }

    /// False for a state that it has no child for.
    bool SetState( GuiButtonState state );

    bool IsSelected() const { return m_selected; }

    bool IsDisabled() const { return GetState() >= GUI_BUTTON_STATE_DISABLED; }

    void Show( GuiNavMachineOwner* owner ) override;
    bool SetSelected( bool selected ) override;

    bool CanBeSelected() const override { return m_states.Has( m_states.GetToggled() ); }

protected:
    GuiVisualStates m_states;
    bool m_selected = false;
    bool m_active = false;
};

/// The nodes "scroll_button_1" and "scroll_button_2" of a list, slider or tab. They lie in the same machine as it.
class GuiScrollButtons final : public GuiButtonEventListener
{
public:
    /// Is told whether the second was pressed; false keeps the button from acting.
    using Handler = std::function<bool( bool forward )>;

    GuiScrollButtons( GuiNavNode& widget, Handler handler )
        : m_widget( widget )
        , m_handler( std::move( handler ) )
    {
    }

    void Bind();
    void Detach();

    /// Selects the one that the pointer is on; true when there is one.
    bool TrackPointer( Math::Vector2 point, const GuiViewData& view );

    /// For when the widget hears no more of the pointer.
    void ForgetPointer();

    /// Whether that is the second; nothing when the pointer is on neither.
    Optional<bool> GetPointed() const { return m_pointed; }

private:
    GuiNavNode* Find( bool forward ) const;
    bool OnActivate( GuiNavNode& node, std::uint32_t, const GuiInputSource& ) override;

    GuiNavNode& m_widget;
    Handler m_handler;
    Optional<bool> m_pointed;
};

/// The direction of a scroll button.
inline GuiInputCode GetScrollDirection( bool horizontal, bool forward )
{
    return horizontal ? ( forward ? GUI_RIGHT : GUI_LEFT ) : ( forward ? GUI_DOWN : GUI_UP );
}

} // namespace Vorl
