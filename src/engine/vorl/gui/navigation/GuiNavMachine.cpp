#include <vorl/gui/navigation/GuiNavMachine.h>

#include <vorl/config/ConfigVariable.h>
#include <vorl/gui/GuiScene.h>
#include <vorl/gui/navigation/GuiNavigator.h>
#include <vorl/gui/navigation/GuiTextEditNode.h>
#include <vorl/report/Report.h>

namespace Vorl
{

// For a program that shows its frame rate; the engine does not read them.
static ConfigVariable<unsigned> s_showFps( "r_show_fps", 4, 0 );
static ConfigVariable<UtfString> s_showFpsConfig( "r_show_fps_config", 4, "" );
static ConfigVariable<Math::Vector2> s_showFpsPosition( "r_show_fps_pos", 4, { 20, 20 } );

GuiNavMachine::GuiNavMachine( const GuiNavGraphDef& graph, GuiShortcuts shortcuts, GuiGroup& ownerItem )
    : m_scene( ownerItem.GetScene() )
    , m_ownerItem( ownerItem )
    , m_shortcuts( std::move( shortcuts ) )
    , m_defaultId( graph.default_id )
    , m_edges( graph.edges )
{
    for ( const auto& def : graph.nodes )
        if ( def )
            AddNode( def );
    ReportMissingNodes( graph );
    m_lastSelectedNode = FindFirstSelectable();
}

static bool IsReachable( const GuiNavNode* node )
{
    return node && node->IsShownInTree() && node->CanBeSelected();
}

GuiNavNode* GuiNavMachine::FindPreferred() const
{
    for ( GuiNavNode* preferred : { m_lastSelectedNode, GetDefaultNode() } )
        if ( IsReachable( preferred ) )
            return preferred;
    return nullptr;
}

GuiNavNode* GuiNavMachine::FindFirstSelectable() const
{
    if ( GuiNavNode* preferred = FindPreferred() )
        return preferred;
    const auto found =
        std::ranges::find_if( m_nodes, []( const auto& node ) { return IsReachable( node.get() ); } );
    return found != m_nodes.end() ? found->get() : nullptr;
}

GuiNavNode* GuiNavMachine::FindHeir() const
{
    if ( GuiNavNode* preferred = FindPreferred() )
        return preferred;
    if ( const GuiNavNode* former = m_selectedNode ? m_selectedNode : m_lastSelectedNode )
        return FindReplacement( *former );
    return GetDefaultNode() ? nullptr : FindFirstSelectable(); // of a list that is filled while it is open
}

void GuiNavMachine::ReviewSelection()
{
    if ( !m_isFocused || ( m_selectedNode && m_selectedNode->IsShownInTree() ) )
        return;
    GuiNavigator& navigator = m_scene.GetNavigator();
    GuiNavNode* const next = navigator.KeepsSelection() ? FindHeir() : nullptr;
    if ( m_selectedNode )
        navigator.NoteLostNode();
    if ( next || m_selectedNode )
        SelectNode( next );
}

bool GuiNavMachine::WantsInput() const
{
    return std::ranges::any_of(
        m_nodes, [this]( const auto& node ) { return !m_shortcuts.empty() || node->IsShownInTree(); } );
}

GuiNavNode* GuiNavMachine::FindNodeAt( Math::Vector2 point, const GuiViewData& view ) const
{
    GuiNavNode* best = nullptr;
    for ( const auto& node : GetNodes() )
        if ( node->IsShownInTree() && node->HitTest( point, view ) &&
             ( !best || node->GetItem().GetZOrder() > best->GetItem().GetZOrder() ) && node->CanBeSelected() )
            best = node.get();
    return best && !best->IsDetached() ? best : nullptr;
}

GuiNavNode* GuiNavMachine::FindNeighbour( const GuiNavNode& node, GuiInputCode direction ) const
{
    UtfString path;
    return m_edges.FindNeighbour( path, node.GetPath(), direction ) ? GetNode( path.View() ) : nullptr;
}

bool GuiNavMachine::SelectNode( GuiNavNode* node )
{
    if ( node == m_selectedNode || ( node && ( node->IsDetached() || !node->CanBeSelected() ) ) )
        return false;
    const GuiScene::UpdateScope scope( m_scene );
    if ( GuiNavNode* previous = std::exchange( m_selectedNode, node ) )
    {
        m_lastSelectedNode = previous;
        previous->SetSelected( false );
    }
    if ( m_selectedNode != node )
        return true; // a callback has removed it, or chosen another
    m_scene.SetSelectedItem( node ? &node->GetItem() : nullptr );
    if ( node )
        node->SetSelected( true );
    return true;
}

void GuiNavMachine::Prefer( GuiNavNode& node )
{
    if ( m_isFocused )
        SelectNode( &node );
    else
        m_lastSelectedNode = &node;
}

void GuiNavMachine::SetFocused( bool focused )
{
    m_isFocused = focused;
    if ( !focused )
        SelectNode( nullptr );
    else if ( !m_selectedNode && !m_nodes.empty() )
    {
        // What a script shows later is selected then.
        if ( std::ranges::none_of( m_nodes, []( const auto& node ) { return node->CanBeSelected(); } ) &&
             m_ownerItem.IsNewFault( "unselectable" ) )
            Assert( "Warning: Unable to find selectable menu node, keyboard/dpad navigation may be "
                    "unavailable!" );
        if ( GuiNavNode* first = FindFirstSelectable() )
        {
            m_lastSelectedNode = first;
            if ( m_keepsSelection )
                SelectNode( first );
        }
    }
}

bool GuiNavMachine::HandleInput( GuiInputCode code, float value )
{
    const GuiScene::UpdateScope scope( m_scene );
    if ( GuiTextEditNode* field = m_scene.GetNavigator().GetEditedField() )
    {
        if ( code < GUI_MOUSE_BUTTON_LEFT )
            return field->HandleInput( code, value );
        if ( value != 0 )
            field->TakeTyped(); // it counts before what is pressed now
    }
    if ( m_owner && m_owner->HandleInput( code, value ) )
        return true;
    if ( const auto shortcut = m_shortcuts.find( code );
         value != 0 && shortcut != m_shortcuts.end() && PressShortcut( shortcut->second ) )
        return true;
    ReviewSelection();
    if ( m_selectedNode )
        m_selectedNode->GetInputCallbacks().Call( code, value );

    if ( code <= GUI_UP && value != 0 )
        return HandleDirection( code, value );
    return !m_selectedNode || m_selectedNode->HandleInput( code, value ) || value == 0;
}

bool GuiNavMachine::PressShortcut( UtfStringView path )
{
    const auto node = std::ranges::find( m_nodes, StringHash( path ), &GuiNavNode::m_pathHash );
    if ( node == m_nodes.end() )
        return false;
    // A hidden button may be there just for its shortcut, and is pressed without being selected.
    const SharedPtr<GuiNavNode> pressed = *node;
    if ( pressed->IsShownInTree() && pressed.get() != m_selectedNode && !SelectNode( pressed.get() ) )
        return false;
    if ( !pressed->IsDetached() )
        pressed->HandleInput( GUI_ACCEPT, 1 );
    return true;
}

bool GuiNavMachine::HandleDirection( GuiInputCode direction, float value )
{
    const bool hadSelection = m_selectedNode;
    GuiNavNode* acting = hadSelection ? m_selectedNode : m_lastSelectedNode;
    if ( !acting )
        return SelectNode( FindFirstSelectable() ) || !m_isOpenEnded;
    if ( !( acting->IsShownInTree() && acting->HandleInput( direction, value ) ) &&
         !Walk( *acting, direction ) )
        return false;
    // Keys that take over from the pointer need something to accept.
    if ( !hadSelection && !m_selectedNode )
        SelectNode( FindFirstSelectable() );
    return true;
}

bool GuiNavMachine::Walk( GuiNavNode& start, GuiInputCode direction )
{
    // A way that is longer than the list of nodes goes round in a ring.
    GuiNavNode* node = &start;
    for ( std::size_t steps = m_nodes.size(); steps > 0; --steps )
    {
        node = FindNeighbour( *node, direction );
        if ( !node )
            return !m_isOpenEnded;
        if ( node == &start )
            break;
        if ( node->GetDef().type == GUI_NAV_NODE_EXIT )
            return false;
        if ( node->IsShownInTree() && SelectNode( node ) )
            break;
    }
    return true;
}

bool GuiNavMachine::OfferPointerToSelected( Math::Vector2 point, const GuiViewData& view )
{
    const GuiScene::UpdateScope scope( m_scene );
    if ( !m_selectedNode || !m_selectedNode->HandlePointerMove( point, view ) )
        return false;
    m_hoveredNode = m_selectedNode;
    return true;
}

void GuiNavMachine::HandlePointerMove( Math::Vector2 point, const GuiViewData& view )
{
    const GuiScene::UpdateScope scope( m_scene );
    m_scene.SetPointer( point );
    if ( OfferPointerToSelected( point, view ) )
        return;
    m_hoveredNode = FindNodeAt( point, view );
    // What is selected now has to know where on it the pointer is, or a click would be lost.
    if ( ( m_hoveredNode || !m_keepsSelection ) && SelectNode( m_hoveredNode ) )
        OfferPointerToSelected( point, view );
    if ( m_owner )
        m_owner->OnPointerMoved( point );
}

bool GuiNavMachine::OfferScroll( int direction, const GuiViewData& view )
{
    const GuiScene::UpdateScope scope( m_scene );
    GuiNavNode* const pointed = FindNodeAt( m_scene.GetPointer(), view );
    return ( pointed && pointed->HandleScroll( direction, view ) ) ||
           ( m_selectedNode && m_selectedNode->HandleScroll( direction, view ) );
}

void GuiNavMachine::HandleScroll( int direction, const GuiViewData& view )
{
    const GuiScene::UpdateScope scope( m_scene );
    if ( OfferScroll( direction, view ) || !m_selectedNode || direction == 0 )
        return;
    for ( const float value : { 1.0f, 0.0f } )
        HandleInput( direction > 0 ? GUI_UP : GUI_DOWN, value );
}

void GuiNavMachine::Show( GuiNavMachineOwner* owner )
{
    const GuiScene::UpdateScope scope( m_scene );
    m_owner = owner;
    m_isShown = true;
    for ( const auto& node : GetNodes() )
        if ( !node->IsDetached() )
        {
            const GuiReadingScope place( node->GetPath() );
            node->Show( owner );
        }
}

void GuiNavMachine::NotifyOwner( GuiItem& item, GuiNavEvent event )
{
    if ( m_owner )
        m_owner->OnNodeEvent( item, event );
}

void GuiNavMachine::Update( float seconds, const GuiFrameContext& context )
{
    const GuiScene::UpdateScope scope( m_scene );
    for ( std::size_t i = 0; i < m_updatedNodes.size(); ++i )
        m_updatedNodes[i]->Update( seconds, context );
    ReviewSelection();
}

} // namespace Vorl
