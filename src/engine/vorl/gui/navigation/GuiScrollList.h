#pragma once

#include <vorl/gui/animation/GuiAnimation.h>
#include <vorl/gui/definition/GuiWidgetDefs.h>
#include <vorl/gui/navigation/GuiNavMachine.h>
#include <vorl/gui/navigation/GuiScrollArea.h>
#include <vorl/gui/navigation/GuiWidget.h>

namespace Vorl
{

/// A window onto entries that have a machine of their own. It scrolls with their selection, the wheel, its bars and
/// its buttons, or by itself.
///
///     list.GetInnerMachine().Find<GuiButtonNode>( "second" );
///
/// Code fills it with copies of an item, which may lie hidden in the same file:
///
///     const SharedPtr<GuiDef> row = screen.GetDef().FindDef( "row" )->Clone();
///     const auto node = MakeShared<GuiButtonDef>();
///     row->id = node->path = "sword";
///     row->visible = true;
///     row->z_order = float( place );
///     list.GetArea().GetContent().AddChild( *row );
///     last = list.GetInnerMachine().AddNode( node, last, GUI_DOWN );
class GuiScrollList final : public GuiWidget
{
public:
    GuiScrollList( const SharedPtr<const GuiScrollListDef>& def, GuiGroup& item, GuiNavMachine& machine );

    GuiNavMachine& GetInnerMachine() { return m_navMachine; }

    GuiScrollArea& GetArea() { return m_area; }

    /// What a list of choices stands at: the entry that keys went to last, or that was clicked. Others that the pointer
    /// only passes, on its way to a button that does something with it, do not count.
    GuiNavNode* GetChosen() const;

    /// Called in the first frame, and in each when that is another, also because the old one has gone. Null for none.
    CallbackList<void( GuiNavNode* )>& GetChoiceCallbacks() { return m_choiceCallbacks; }

    /// Shows a choice, such as a saved one, whether the list is selected or not.
    void Choose( GuiNavNode& entry );

    /// Moves the selection of the entries along one edge; false where there is none.
    bool StepSelection( GuiInputCode direction );

    bool HandleInput( GuiInputCode code, float value ) override;
    bool HandlePointerMove( Math::Vector2 point, const GuiViewData& view ) override;
    bool HandleScroll( int direction, const GuiViewData& view ) override;
    bool HitTest( Math::Vector2 point, const GuiViewData& view ) override;
    void Show( GuiNavMachineOwner* owner ) override;
    bool SetSelected( bool selected ) override;
    bool CanBeSelected() const override;
    void Update( float seconds, const GuiFrameContext& context ) override;

private:
    void OnDetached() override;

    int GetAxis() const { return !m_list.horizontal; }

    bool IsAlongList( GuiInputCode code ) const;

    /// For one without entries, such as the lines of a chat; false at its end.
    bool ScrollText( GuiInputCode direction );

    /// Notes the entry under the pointer, and answers it.
    GuiNavNode* Hover( Math::Vector2 point, const GuiViewData& view );
    void ForgetPointer();
    void CenterOnNode( const GuiNavNode& node );

    void SetChosen( GuiNavNode* entry );

    /// While keys are used, which may select what is out of view.
    void ShowSelection();
    void BuildAutoScroll();

    const GuiScrollListDef& m_list;
    GuiScrollArea m_area;
    GuiScrollButtons m_buttons;
    GuiNavMachine m_navMachine;
    SharedPtr<GuiAnimation> m_autoScroll;
    std::weak_ptr<GuiNavNode> m_chosen;
    std::weak_ptr<GuiNavNode> m_toldChoice; ///< the one that the callbacks know
    CallbackList<void( GuiNavNode* )> m_choiceCallbacks;
    bool m_remembersSelection = false; ///< an entry had it when the list lost it
};

} // namespace Vorl
