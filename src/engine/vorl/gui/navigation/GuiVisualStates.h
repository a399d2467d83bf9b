#pragma once

#include <vorl/gui/navigation/GuiNavNode.h>

namespace Vorl
{

/// The states of widgets, in the order of cGuiItemStateNames. Only buttons have the active ones.
enum GuiButtonState : std::uint32_t
{
    GUI_BUTTON_STATE_INVALID = 0,
    GUI_BUTTON_STATE_NEUTRAL = 1,
    GUI_BUTTON_STATE_NEUTRAL_SELECTED = 2,
    GUI_BUTTON_STATE_ACTIVE = 4,
    GUI_BUTTON_STATE_ACTIVE_SELECTED = 8,
    GUI_BUTTON_STATE_DISABLED = 16,
    GUI_BUTTON_STATE_DISABLED_SELECTED = 32
};

/// The state of a button, list, slider or tab. It shows the child that is named after the state and raises the events
/// of each change. A state without such a child cannot be entered.
class GuiVisualStates
{
public:
    struct Table;
    static const Table cButton, cScrollList, cSlider, cTab;

    GuiVisualStates( GuiNavNode& node, const Table& table );

    GuiButtonState Get() const { return m_state; }

    /// The same state with the other selection.
    GuiButtonState GetToggled() const;

    bool Has( GuiButtonState state ) const { return m_available & state; }

    /// False when the state cannot be entered. The first state is taken without events.
    bool Set( GuiButtonState state );

    /// Raises the event of a state that stays as it is.
    void FireUnchanged();

    /// Shows the child of the state alone. Without a state it takes the one given.
    void Show( GuiButtonState first );

    /// The child that is shown, or else the node's item.
    GuiItem& GetShownItem() const;

private:
    GuiItem* FindItem( GuiButtonState state ) const;
    void FireTransition( GuiButtonState to );

    GuiNavNode& m_node;
    const Table& m_table;
    std::uint32_t m_available = 0;
    GuiButtonState m_state = GUI_BUTTON_STATE_INVALID;
    GuiButtonState m_visualState = GUI_BUTTON_STATE_INVALID;
};

} // namespace Vorl
