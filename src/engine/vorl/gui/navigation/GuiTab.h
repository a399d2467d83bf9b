#pragma once

#include <vorl/gui/navigation/GuiButtonNode.h>
#include <vorl/gui/navigation/GuiNavMachine.h>

namespace Vorl
{

/// The button that shows one page of a tab.
class GuiTabHeader final : public GuiButtonNode
{
public:
    using GuiButtonNode::GuiButtonNode;

    const UtfString& GetSubTabId() const { return static_cast<const GuiTabHeaderDef&>( GetDef() ).subtab_id; }
};

/// A row of headers and their pages, each with a machine of its own. The shoulder buttons, a click or the scroll
/// buttons change the page; other input goes to the one that is shown.
///
///     tab.GetPageMachine( "sound" )->Find<GuiSliderNode>( "volume" );
class GuiTab final : public GuiWidget
{
public:
    GuiTab( const SharedPtr<const GuiTabDef>& def, GuiGroup& item, GuiNavMachine& machine );

    /// Null where there is no such page.
    GuiNavMachine* GetPageMachine( UtfStringView id ) const;

    /// Shows the page of a header. That it has none is reported.
    void SelectHeader( GuiTabHeader& header, bool focusPage );

    bool HandleInput( GuiInputCode code, float value ) override;
    bool HandlePointerMove( Math::Vector2 point, const GuiViewData& view ) override;
    bool HandleScroll( int direction, const GuiViewData& view ) override;
    bool HitTest( Math::Vector2 point, const GuiViewData& view ) override;
    void Show( GuiNavMachineOwner* owner ) override;
    bool SetSelected( bool selected ) override;
    bool CanBeSelected() const override;
    void Update( float seconds, const GuiFrameContext& context ) override;

private:
    struct Page
    {
        SharedPtr<GuiItem> item;
        UniquePtr<GuiNavMachine> machine;
    };

    void OnDetached() override;
    void FocusPage( bool focused );
    void ForgetPointer();

    /// Highlights the header under the pointer, or none: then what the page has selected gets its tooltip back.
    void HoverHeader( GuiNavNode* header );
    bool MoveHeader( bool forward );

    SharedPtr<GuiItem> m_headerGroup;
    GuiNavMachine m_headerNavMachine;
    GuiScrollButtons m_buttons;
    Vector<Page> m_pages;
    GuiNavMachine* m_currentPage = nullptr;
    std::weak_ptr<GuiNavNode> m_currentHeader;
    std::weak_ptr<GuiItem> m_itemBeforeHeaders; ///< selected in the scene when the pointer came to them
};

} // namespace Vorl
