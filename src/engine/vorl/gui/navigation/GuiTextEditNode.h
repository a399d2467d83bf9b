#pragma once

#include <vorl/gui/navigation/GuiActionMapper.h>
#include <vorl/gui/navigation/GuiButtonNode.h>
#include <vorl/gui/navigation/GuiTextEditor.h>
#include <vorl/input/InputListener.h>

namespace Vorl
{

/// A button that is typed into while it is active: one line, or several for the kind "textbox_edit". It shows its
/// text in the children "text" of its group and of its states, and moves the child "cursor".
class GuiTextEditNode final
    : public GuiButtonNode
    , private InputListener
{
public:
    GuiTextEditNode( const SharedPtr<const GuiTextEditNodeDef>& def, GuiGroup& item, GuiNavMachine& machine );

    UtfString GetText() const { return m_editor.GetText(); }

    void SetText( UtfStringView text );

    bool IsEditing() const { return m_editing; }

    /// Ends the edit of any other field first. An activation callback that calls it has the edit go on after Enter.
    void StartEditing();
    bool StopEditing();

    bool HandleInput( GuiInputCode code, float value ) override;
    bool HitTest( Math::Vector2 point, const GuiViewData& view ) override;
    void Show( GuiNavMachineOwner* owner ) override;

    /// Called while it is edited.
    void Update( float seconds, const GuiFrameContext& context ) override;

    void TakeTyped();

private:
    void OnDetached() override;

    /// True while events wait for the next frame.
    bool Postpone( InputEvent event );
    void OnKeyDown( const ControllerId&, std::uint32_t key ) override;
    void OnKeyUp( const ControllerId&, std::uint32_t key ) override;
    void OnText( const UtfString& text, const UtfString& ) override;

    /// Moves the cursor or deletes; false when the key does neither.
    bool OnEditingKey( std::uint32_t key );
    void NoteModifier( std::uint32_t key, bool isDown );
    void Press( GuiTextEditor::Key key );
    void Insert( UtfStringView text, bool isTyped );
    bool IsUnderPointer();
    void ClickAtPointer();
    GuiTextLine* GetCurrentTextItem() const;
    Vector<GuiTextLine*> GetTextItems() const;

    /// Shows the text, scrolled so that the cursor is in view.
    void Present();

    /// From the left of the text's group to the text, in pixels of its own.
    static Math::Vector2 GetTextCorner( const GuiTextLine& text );

    /// Scrolls as little as brings a place in the text between the margins.
    void ScrollTo( float x, const GuiTextLine& text );

    const GuiTextEditNodeDef& m_field;
    GuiTextEditor m_editor;
    float m_textBaseX = 0;
    float m_scrollOffset = 0;
    std::uint32_t m_heldKey = 0; ///< one that moves the cursor or deletes
    GuiKeyRepeat m_repeat;
    Vector<InputEvent> m_postponed; ///< a Return that the actions do not have yet, and what follows it
    bool m_hasPostponed = false;    ///< in the frame before: nothing waits twice
    bool m_editing = false;
    bool m_isActivating = false; ///< its callbacks are being called, and an edit may begin after them
    bool m_isWanted = false;     ///< StartEditing has been called since the last press
    bool m_controlDown = false;
    bool m_altDown = false;
};

} // namespace Vorl
