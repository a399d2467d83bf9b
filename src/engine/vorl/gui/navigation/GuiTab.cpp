#include <vorl/gui/navigation/GuiTab.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/gui/navigation/GuiNavigator.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

GuiTab::GuiTab( const SharedPtr<const GuiTabDef>& def, GuiGroup& item, GuiNavMachine& machine )
    : GuiWidget( def, item, machine, GuiVisualStates::cTab )
    , m_headerGroup( item.FindChild( "buttons" )->shared_from_this() )
    , m_headerNavMachine( def->navigation, machine.GetShortcuts(), *m_headerGroup->AsGroup() )
    , m_buttons( *this, [this]( bool forward ) { return MoveHeader( forward ); } )
{
    for ( const auto& [id, page] : def->subtabs )
        if ( GuiGroup* group = item.Find<GuiGroup>( "subtabs" )->Find<GuiGroup>( page.path ) )
            m_pages.push_back( { group->shared_from_this(),
                MakeUnique<GuiNavMachine>( page.navigation, GuiShortcuts(), *group ) } );
        else
            item.LogFault(
                Message( "ERROR: there is no group 'subtabs.", page.path.View(), "' for the page" ) );
    for ( const Page& page : m_pages )
        page.machine->SetOpenEnded( true );
    machine.AddUpdatedNode( *this );
}

void GuiTab::OnDetached()
{
    m_headerNavMachine.Clear();
    for ( const Page& page : m_pages )
        page.machine->Clear();
}

GuiNavMachine* GuiTab::GetPageMachine( UtfStringView id ) const
{
    for ( const Page& page : m_pages )
        if ( page.item->GetIdText() == id )
            return page.machine.get();
    return nullptr;
}

void GuiTab::FocusPage( bool focused )
{
    if ( !m_currentPage )
        return;
    m_currentPage->SetKeepSelection( GetItem().GetScene().GetNavigator().KeepsSelection() );
    m_currentPage->SetFocused( focused );
}

void GuiTab::SelectHeader( GuiTabHeader& header, bool focusPage )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    m_currentHeader = header.weak_from_this();
    m_currentPage = GetPageMachine( header.GetSubTabId() );
    for ( const Page& page : m_pages )
    {
        if ( page.machine.get() != m_currentPage )
            page.machine->SetFocused( false );
        page.item->SetVisible( page.machine.get() == m_currentPage );
    }
    if ( focusPage )
        FocusPage( true );
    for ( const auto& node : m_headerNavMachine.GetNodes() )
        if ( auto* each = dynamic_cast<GuiTabHeader*>( node.get() ) )
            each->SetActive( each == &header && m_currentPage );
    if ( !m_currentPage )
        Assert( Message( "No tab with name: ", header.GetSubTabId().View(),
            " corelated with item:", header.GetItem().GetIdText().View() ) );
}

bool GuiTab::MoveHeader( bool forward )
{
    if ( const auto current = m_currentHeader.lock() )
        if ( auto* next = dynamic_cast<GuiTabHeader*>(
                 m_headerNavMachine.FindNeighbour( *current, forward ? GUI_RIGHT : GUI_LEFT ) );
             next && next != current.get() )
            SelectHeader( *next, GetMachine().GetSelectedNode() == this );
    return true;
}

void GuiTab::Show( GuiNavMachineOwner* owner )
{
    m_headerNavMachine.Show( owner );
    for ( const Page& page : m_pages )
        page.machine->Show( owner );
    auto* first = dynamic_cast<GuiTabHeader*>( m_headerNavMachine.GetDefaultNode() );
    for ( const auto& node : m_headerNavMachine.GetNodes() )
        if ( !first )
            first = dynamic_cast<GuiTabHeader*>( node.get() );
    if ( first )
        SelectHeader( *first, false );
    m_buttons.Bind();
    GuiWidget::Show( owner );
}

bool GuiTab::HandleInput( GuiInputCode code, float value )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    if ( value != 0 && ( code == GUI_LB || code == GUI_RB ) )
        MoveHeader( code == GUI_RB );
    else if ( const Optional<bool> forward = m_buttons.GetPointed();
              forward && value != 0 && code == GUI_MOUSE_BUTTON_LEFT )
        return MoveHeader( *forward );
    else if ( auto* header = dynamic_cast<GuiTabHeader*>( m_headerNavMachine.GetHoveredNode() );
              header && value != 0 && code == GUI_MOUSE_BUTTON_LEFT )
    {
        m_headerNavMachine.SelectNode( header );
        SelectHeader( *header, true );
        return true;
    }
    if ( !m_currentPage )
        return false;
    return m_currentPage->HandleInput( code, value );
}

bool GuiTab::HandleScroll( int direction, const GuiViewData& view )
{
    return m_currentPage && m_currentPage->OfferScroll( direction, view );
}

bool GuiTab::HitTest( Math::Vector2 point, const GuiViewData& view )
{
    m_headerNavMachine.SetHoveredNode( m_headerNavMachine.FindNodeAt( point, view ) );
    if ( m_currentPage )
        m_currentPage->SetHoveredNode( m_currentPage->FindNodeAt( point, view ) );
    return m_headerNavMachine.GetHoveredNode() || ( m_currentPage && m_currentPage->GetHoveredNode() );
}

void GuiTab::ForgetPointer()
{
    m_buttons.ForgetPointer();
    m_headerNavMachine.SetHoveredNode( nullptr );
    HoverHeader( nullptr );
}

void GuiTab::HoverHeader( GuiNavNode* header )
{
    GuiScene& scene = GetItem().GetScene();
    if ( !m_headerNavMachine.GetSelectedNode() )
    {
        GuiItem* const item = scene.GetSelectedItem();
        m_itemBeforeHeaders = item ? item->GetWeak() : std::weak_ptr<GuiItem>();
    }
    if ( m_headerNavMachine.SelectNode( header ) && !header )
        scene.SetSelectedItem( m_itemBeforeHeaders.lock().get() );
}

bool GuiTab::HandlePointerMove( Math::Vector2 point, const GuiViewData& view )
{
    if ( m_currentPage && m_currentPage->OfferPointerToSelected( point, view ) )
    {
        ForgetPointer();
        return true;
    }
    if ( m_buttons.TrackPointer( point, view ) )
        return true;
    const bool isHit = HitTest( point, view );
    HoverHeader( m_headerNavMachine.GetHoveredNode() );
    if ( GuiNavNode* node = m_currentPage ? m_currentPage->GetHoveredNode() : nullptr;
         node && m_currentPage->SelectNode( node ) && m_currentPage )
        m_currentPage->OfferPointerToSelected( point, view );
    return isHit;
}

bool GuiTab::SetSelected( bool selected )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    if ( !GuiWidget::SetSelected( selected ) )
        return false;
    if ( !selected )
        ForgetPointer();
    FocusPage( selected );
    NotifySelection( selected );
    return true;
}

bool GuiTab::CanBeSelected() const
{
    return GuiWidget::CanBeSelected() && ( m_currentPage || !GetState() );
}

void GuiTab::Update( float seconds, const GuiFrameContext& context )
{
    if ( m_currentPage )
        m_currentPage->Update( seconds, context );
}

} // namespace Vorl
