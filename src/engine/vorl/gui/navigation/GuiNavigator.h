#pragma once

#include <vorl/gui/navigation/GuiNavMachine.h>
#include <vorl/gui/navigation/GuiTypedAhead.h>

namespace Vorl
{

class ActionMapperStack;
class GuiActionMapper;
class GuiTextEditNode;

/// The part of a scene that owns the machines of its screens. The topmost shown screen with something to press has the
/// focus and gets the player's input; while there is one, the game does not. It also opens the popups of buttons.
///
/// A game with panels lays its own action mapper above that, and lists in `non_blocking_action_set` the actions of the
/// mouse, and of other inputs that panels need too. It asks GuiItem::ContainsPoint whether a click was meant for a
/// panel, and disables the mapper while a menu is open:
///
///     GetActionMapperStack( "" )->AddMapper( "orders", mapper, ACTION_LAYER_MENU + 1 );
class GuiNavigator final : public GuiNavMachineOwner
{
public:
    explicit GuiNavigator( GuiScene& scene );
    ~GuiNavigator() override;

    /// Builds and shows the machine of a screen that has been laid out.
    void AddScreen( GuiRootGroup& screen );

    /// Takes away the nodes of an item that is being removed, and of all below it.
    void Forget( GuiItem& top );

    void Update( float seconds );

    /// Whether keys or a pad have been used since the pointer last moved.
    bool KeepsSelection() const;

    /// One has been hidden or removed: others may have come to lie under the pointer.
    void NoteLostNode() { m_hasLostNodes = true; }

    /// The one field of all machines that is being typed into, or null.
    GuiTextEditNode* GetEditedField() const { return m_editedField; }

    void SetEditedField( GuiTextEditNode* field );

    /// Whether the key to accept has arrived among the actions, too.
    bool IsAcceptDown() const;

    /// What was typed in this frame after the press that begins an edit.
    Vector<InputEvent> TakeTypedAhead();

private:
    struct Popup
    {
        std::weak_ptr<GuiItem> screen;
        GuiButtonNode* button; ///< it closes its popup before it goes
    };

    bool HandleInput( GuiInputCode code, float value ) override;
    bool OpenPopup( UtfStringView guiId, UtfStringView confirmationNode, GuiButtonNode& button ) override;
    void ClosePopup( GuiButtonNode& button ) override;

    /// Gives a code to the button whose popup a screen is; false when it is none.
    bool Answer( const GuiItem* screen, GuiInputCode code );
    void UpdateFocus();

    GuiScene& m_scene;
    SharedPtr<GuiActionMapper> m_mapper;
    SharedPtr<ActionMapperStack> m_stack;  ///< while the mapper lies on it
    SharedPtr<GuiTypedAhead> m_typedAhead; ///< as long
    GuiRootGroup* m_focused = nullptr;
    GuiTextEditNode* m_editedField = nullptr;
    bool m_hasLostNodes = false;
    Vector<Popup> m_popups;
};

} // namespace Vorl
