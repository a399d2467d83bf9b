#include <vorl/gui/navigation/GuiScrollList.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/gui/navigation/GuiNavigator.h>

namespace Vorl
{

static constexpr float cScrollStep = 120;

GuiScrollList::GuiScrollList(
    const SharedPtr<const GuiScrollListDef>& def, GuiGroup& item, GuiNavMachine& machine )
    : GuiWidget( def, item, machine, GuiVisualStates::cScrollList )
    , m_list( *def )
    , m_area( item )
    , m_buttons( *this, [this]( bool forward )
          { return StepSelection( GetScrollDirection( m_list.horizontal, forward ) ); } )
    , m_navMachine( def->navigation, machine.GetShortcuts(), m_area.GetContent() )
{
    machine.AddUpdatedNode( *this );
    m_navMachine.SetOpenEnded( true );
    if ( def->list_type == GuiListType::Auto )
        BuildAutoScroll();
}

void GuiScrollList::BuildAutoScroll()
{
    GetItem().GetScene().LayOut();
    const GuiGroup &mask = m_area.GetMask(), &content = m_area.GetContent();
    const Math::Vector2 room = mask.GetSize() - content.GetSize();
    if ( room.x >= 0 && room.y >= 0 )
        return;
    // Until its end meets that of the window.
    const Math::Vector2 start =
        mask.GetViewTransform().Undo( content.GetViewTransform().origin ).value_or( Math::Vector2() );
    GuiAnimationDef keyframes;
    const auto last = std::uint32_t( std::max( m_list.frames, 0 ) );
    Along( keyframes.GetOrAddFrame( last / 2 )->offset, GetAxis() ) = Along( room - start, GetAxis() );
    for ( const std::uint32_t end : { 0u, last } )
        keyframes.GetOrAddFrame( end )->offset = {};
    m_autoScroll =
        GetItem().GetScene().GetAnimationsSystem().StartAnimation( keyframes, m_area.GetContent(), {} );
}

void GuiScrollList::OnDetached()
{
    if ( m_autoScroll )
        m_autoScroll->Stop();
    m_navMachine.Clear();
    m_buttons.Detach();
}

void GuiScrollList::Show( GuiNavMachineOwner* owner )
{
    m_buttons.Bind();
    m_area.Refresh();
    m_navMachine.Show( owner );
    GuiWidget::Show( owner );
}

void GuiScrollList::Update( float seconds, const GuiFrameContext& context )
{
    if ( m_list.list_type != GuiListType::Auto )
        m_area.Refresh();
    const GuiNavNode* before = m_navMachine.GetSelectedNode();
    m_navMachine.Update( seconds, context );
    if ( m_navMachine.GetSelectedNode() != before )
        ShowSelection();
    if ( GuiNavNode* chosen = GetChosen(); chosen != m_toldChoice.lock().get() )
    {
        m_toldChoice = chosen ? chosen->weak_from_this() : std::weak_ptr<GuiNavNode>();
        m_choiceCallbacks.Call( chosen );
    }
}

void GuiScrollList::ShowSelection()
{
    GuiNavNode* entry = m_navMachine.GetSelectedNode();
    if ( !entry || !GetItem().GetScene().GetNavigator().KeepsSelection() )
        return;
    SetChosen( entry );
    if ( m_list.scroll_follow_selection )
        CenterOnNode( *entry );
}

bool GuiScrollList::CanBeSelected() const
{
    // Keys do not care what the pointer has come to rest on.
    const GuiNavNode* entry =
        GetItem().GetScene().GetNavigator().KeepsSelection() ? nullptr : m_navMachine.GetHoveredNode();
    return entry ? entry->CanBeSelected() : GuiWidget::CanBeSelected();
}

bool GuiScrollList::SetSelected( bool selected )
{
    if ( selected == m_selected )
        return false;
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    SetChosen( GetChosen() ); // before the pointer selects others
    GuiWidget::SetSelected( selected );
    m_selected = selected; // also without a child for that state
    const bool usesKeys = GetItem().GetScene().GetNavigator().KeepsSelection();
    if ( !selected )
    {
        m_remembersSelection = m_navMachine.GetSelectedNode();
        ForgetPointer();
    }
    else if ( GuiNavNode* entry = m_navMachine.GetHoveredNode(); entry && !usesKeys )
        m_navMachine.SelectNode( entry );
    else if ( m_remembersSelection && !m_navMachine.GetSelectedNode() )
        m_navMachine.SelectNode( m_navMachine.GetLastSelectedNode() );
    m_navMachine.SetKeepSelection( usesKeys );
    m_navMachine.SetFocused( selected );
    if ( const auto chosen = m_chosen.lock(); chosen && !chosen->IsDetached() && !selected )
        m_navMachine.Prefer( *chosen );
    ShowSelection();
    NotifySelection( selected );
    return true;
}

bool GuiScrollList::IsAlongList( GuiInputCode code ) const
{
    return code <= GUI_UP && ( m_list.list_type == GuiListType::Custom ||
                                 ( code == GUI_LEFT || code == GUI_RIGHT ) == m_list.horizontal );
}

void GuiScrollList::CenterOnNode( const GuiNavNode& node )
{
    for ( const int axis : { 0, 1 } )
        if ( !m_list.animation && ( axis == GetAxis() || m_list.list_type == GuiListType::Custom ) )
            m_area.CenterOn( node, axis );
}

void GuiScrollList::Choose( GuiNavNode& entry )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    m_navMachine.Prefer( entry );
    SetChosen( &entry );
    m_remembersSelection = true;
    CenterOnNode( entry );
}

void GuiScrollList::SetChosen( GuiNavNode* entry )
{
    if ( entry )
        m_chosen = entry->weak_from_this();
}

GuiNavNode* GuiScrollList::GetChosen() const
{
    if ( const auto chosen = m_chosen.lock(); chosen && !chosen->IsDetached() )
        return chosen.get();
    GuiNavNode* selected = m_navMachine.GetSelectedNode();
    return selected ? selected : m_navMachine.GetLastSelectedNode();
}

bool GuiScrollList::StepSelection( GuiInputCode direction )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    const GuiNavNode* from =
        m_navMachine.GetSelectedNode() ? m_navMachine.GetSelectedNode() : m_navMachine.GetLastSelectedNode();
    GuiNavNode* to =
        from && IsAlongList( direction ) ? m_navMachine.FindNeighbour( *from, direction ) : nullptr;
    if ( !to || to->GetDef().type == GUI_NAV_NODE_EXIT )
        return false;
    if ( m_list.scroll_follow_selection )
    {
        CenterOnNode( *to );
        m_navMachine.SelectNode( to );
        SetChosen( to );
    }
    return true;
}

bool GuiScrollList::ScrollText( GuiInputCode direction )
{
    const Math::Vector2 before = m_area.GetContent().GetOffset();
    for ( const bool forward : { false, true } )
        if ( direction == GetScrollDirection( m_list.horizontal, forward ) )
            m_area.ScrollBy( forward ? -cScrollStep : cScrollStep, GetAxis() );
    return m_area.GetContent().GetOffset() != before;
}

bool GuiScrollList::HandleInput( GuiInputCode code, float value )
{
    const GuiScene::UpdateScope scope( GetItem().GetScene() );
    if ( code == GUI_MOUSE_BUTTON_LEFT )
    {
        if ( value == 0 )
        {
            m_area.Release();
            m_navMachine.HandleInput( code, value ); // an entry may be dragged too
        }
        else if ( const Optional<bool> forward = m_buttons.GetPointed() )
        {
            HandleInput( GetScrollDirection( m_list.horizontal, *forward ), value );
            return true;
        }
        else
            m_area.Press();
    }
    const bool isClick = code == GUI_MOUSE_BUTTON_LEFT || code == GUI_MOUSE_BUTTON_LEFT_DOUBLE;
    if ( value == 0 || ( isClick && !m_navMachine.GetHoveredNode() ) )
        return false;
    if ( m_list.list_type != GuiListType::Auto && !m_navMachine.WantsInput() && ScrollText( code ) )
        return true;

    SetChosen( m_navMachine.GetSelectedNode() );
    const bool isTaken = m_navMachine.HandleInput( code, value );
    SetChosen( m_navMachine.GetSelectedNode() );
    if ( code <= GUI_UP )
        ShowSelection(); // the wheel may have moved it out of view, also where the way ends
    if ( isTaken && m_navMachine.GetSelectedNode() )
        GetMachine().SelectNode( this );
    if ( !MayActivate( GUI_BUTTON_STATE_INVALID ) || !isTaken || !m_navMachine.GetSelectedNode() )
        return false;
    if ( !IsAlongList( code ) )
        return true;
    if ( m_list.list_type == GuiListType::Custom )
        ScrollText( code );
    if ( m_list.scroll_follow_selection )
        CenterOnNode( *m_navMachine.GetSelectedNode() );
    return true;
}

bool GuiScrollList::HandleScroll( int direction, const GuiViewData& view )
{
    if ( m_list.list_type == GuiListType::Auto )
        return false;
    m_area.ScrollBy( float( direction ) * cScrollStep, GetAxis() );
    if ( m_navMachine.GetSelectedNode() )
    {
        GetItem().GetScene().LayOut();
        HandlePointerMove( GetItem().GetScene().GetPointer(), view );
    }
    return true;
}

GuiNavNode* GuiScrollList::Hover( Math::Vector2 point, const GuiViewData& view )
{
    const bool isInside = m_area.GetMask().AllowsOverflow() || m_area.GetMask().ContainsPoint( point, view );
    m_navMachine.SetHoveredNode( isInside ? m_navMachine.FindNodeAt( point, view ) : nullptr );
    return m_navMachine.GetHoveredNode();
}

void GuiScrollList::ForgetPointer()
{
    m_area.ForgetPointer();
    m_buttons.ForgetPointer();
}

bool GuiScrollList::HandlePointerMove( Math::Vector2 point, const GuiViewData& view )
{
    if ( !m_area.IsDragged() && m_navMachine.OfferPointerToSelected( point, view ) )
    {
        ForgetPointer();
        return true;
    }
    if ( const bool isOnButton = m_buttons.TrackPointer( point, view );
         m_area.TrackPointer( point, view ) || isOnButton )
    {
        m_navMachine.SetHoveredNode( nullptr );
        return true;
    }
    GuiNavNode* entry = Hover( point, view );
    if ( !entry || !m_selected || !m_navMachine.SelectNode( entry ) )
        return false;
    m_navMachine.OfferPointerToSelected( point, view );
    return true;
}

bool GuiScrollList::HitTest( Math::Vector2 point, const GuiViewData& view )
{
    return Hover( point, view ) || m_area.TrackPointer( point, view ) ||
           ( !m_area.GetMask().AllowsOverflow() &&
               ( m_area.GetMask().ContainsPoint( point, view ) || GetItem().HitTest( point, view ) ) );
}

} // namespace Vorl
