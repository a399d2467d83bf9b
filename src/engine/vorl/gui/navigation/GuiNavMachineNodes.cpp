#include <vorl/gui/navigation/GuiNavMachine.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/gui/navigation/GuiKnobNode.h>
#include <vorl/gui/navigation/GuiScrollList.h>
#include <vorl/gui/navigation/GuiSliderNode.h>
#include <vorl/gui/navigation/GuiTab.h>
#include <vorl/gui/navigation/GuiTextEditNode.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// Reports what a node cannot do without.
static bool Require( GuiItem& item, bool condition, const char* text )
{
    if ( !condition && item.IsNewFault( text ) )
        Assert( text );
    return condition;
}

template<class Node, class Def>
static SharedPtr<GuiNavNode> Make(
    const SharedPtr<const GuiNavNodeDef>& def, GuiGroup& item, GuiNavMachine& machine )
{
    const SharedPtr<const Def> own = std::dynamic_pointer_cast<const Def>( def );
    return Require( item, own != nullptr, "!\"Not implemented\"" ) ? MakeShared<Node>( own, item, machine )
                                                                   : nullptr;
}

SharedPtr<GuiNavNode> GuiNavMachine::MakeNode( const SharedPtr<const GuiNavNodeDef>& def, GuiItem& item )
{
    if ( !Require( item, item.IsOfType( "group" ), "subgroupItem->GetType() == \"group\"" ) )
        return nullptr;
    GuiGroup& group = *item.AsGroup();
    const auto has = [&]( const char* path, const char* text )
    { return Require( group, group.Find<GuiGroup>( path ), text ); };
    switch ( def->type )
    {
    case GUI_NAV_NODE_BUTTON:
        return Make<GuiButtonNode, GuiButtonDef>( def, group, *this );
    case GUI_NAV_NODE_SCROLL_LIST:
        return has( "mask", "m_maskGroup" ) && has( "mask.content_group", "m_contentGroup" )
                   ? Make<GuiScrollList, GuiScrollListDef>( def, group, *this )
                   : nullptr;
    case GUI_NAV_NODE_SLIDER:
        return Make<GuiSliderNode, GuiSliderNodeDef>( def, group, *this );
    case GUI_NAV_NODE_TAB:
        return has( "buttons", "m_headerGroup" ) && has( "subtabs", "m_contentGroup" )
                   ? Make<GuiTab, GuiTabDef>( def, group, *this )
                   : nullptr;
    case GUI_NAV_NODE_TAB_HEADER:
        return Make<GuiTabHeader, GuiTabHeaderDef>( def, group, *this );
    case GUI_NAV_NODE_TEXT_EDIT:
    case GUI_NAV_NODE_TEXTBOX_EDIT:
        return Make<GuiTextEditNode, GuiTextEditNodeDef>( def, group, *this );
    case GUI_NAV_NODE_KNOB:
        if ( const auto* knob = dynamic_cast<const GuiKnobDef*>( def.get() );
             knob && !Require( group, knob->value1 > knob->value0, "m_value1 - m_value0 > 0.f" ) )
            return nullptr;
        return Make<GuiKnobNode, GuiKnobDef>( def, group, *this );
    default:
        Require( group, false, "!\"Not implemented\"" );
        return nullptr;
    }
}

GuiNavNode* GuiNavMachine::AddNode( const SharedPtr<const GuiNavNodeDef>& def )
{
    const GuiReadingScope scope( def->path );
    SharedPtr<GuiNavNode> node;
    GuiItem* item = m_ownerItem.FindItemByPath( def->path );
    if ( !Require( item ? *item : m_ownerItem, !GetNode( def->path.View() ), "GetNode( path ) == nullptr" ) )
        return nullptr;
    if ( item )
        node = MakeNode( def, *item );
    else if ( def->type == GUI_NAV_NODE_EXIT )
        node = MakeShared<GuiExitNode>( def, m_ownerItem, *this );
    else
        m_ownerItem.LogFault( Message( "Error: Missing node at path: ", def->path.View() ) );
    if ( !node )
        return nullptr;
    if ( item )
    {
        // An item has one node: the one before would not learn of its end.
        GuiNavNode* old = item->GetNavNode();
        item->SetNavNode( node.get() );
        if ( old )
            old->Detach();
    }
    return m_nodes.emplace_back( node ).get();
}

GuiNavNode* GuiNavMachine::AddNode(
    const SharedPtr<const GuiNavNodeDef>& def, const GuiNavNode* after, GuiInputCode direction )
{
    const GuiScene::UpdateScope scope( m_scene );
    GuiNavNode* node = AddNode( def );
    if ( node && after )
        m_edges.Insert( node->GetPath(), after->GetPath(), direction );
    if ( node && m_isShown )
        node->Show( m_owner );
    return node;
}

GuiNavNode* GuiNavMachine::FindReplacement( const GuiNavNode& node ) const
{
    // In a page that is hidden as a whole, all its entries count.
    const bool isShown = m_ownerItem.IsShownInTree();
    GuiNavNode* nearest = nullptr;
    std::size_t reach = m_nodes.size();
    for ( const GuiInputCode direction : { GUI_DOWN, GUI_RIGHT, GUI_UP, GUI_LEFT } )
    {
        GuiNavNode* next = FindNeighbour( node, direction );
        for ( std::size_t steps = 0; next && steps < reach;
              ++steps, next = FindNeighbour( *next, direction ) )
            if ( next != &node && next->CanBeSelected() && ( !isShown || next->IsShownInTree() ) )
            {
                nearest = next;
                reach = steps;
            }
    }
    return nearest;
}

void GuiNavMachine::RemoveNode( GuiNavNode& node )
{
    const auto found = std::find( m_nodes.begin(), m_nodes.end(), node.shared_from_this() );
    if ( found == m_nodes.end() )
        return;
    const GuiScene::UpdateScope scope( m_scene );
    m_scene.KeepDuringUpdate( *found );
    m_nodes.erase( found );
    node.m_isDetached = true;
    if ( &node == m_selectedNode || &node == m_lastSelectedNode )
        m_lastSelectedNode = FindReplacement( node );
    for ( GuiNavNode** remembered : { &m_selectedNode, &m_lastSelectedNode, &m_hoveredNode } )
        if ( *remembered == &node )
            *remembered = nullptr;
    m_updatedNodes.erase(
        std::remove( m_updatedNodes.begin(), m_updatedNodes.end(), &node ), m_updatedNodes.end() );
    m_edges.Remove( node.GetPath() );
    if ( node.GetItem().GetNavNode() == &node )
        node.GetItem().SetNavNode( nullptr );
    node.OnDetached();
}

void GuiNavMachine::ReportMissingNodes( const GuiNavGraphDef& graph ) const
{
    const UtfString place = m_ownerItem.GetFullPath();
    if ( !GetDefaultNode() && !graph.nodes.empty() && graph.default_id != GuiNavGraphDef().default_id )
        m_ownerItem.LogFault( Message( "ERROR: there is no node '", graph.default_id.View(), "' in ",
            place.View(), " to be selected first" ) );
    m_edges.Visit(
        [&]( const UtfString& from, const char* direction, const UtfString& to )
        {
            if ( !GetNode( to.View() ) )
                m_ownerItem.LogFault( Message( "ERROR: there is no node '", to.View(), "' in ", place.View(),
                    ", where '", direction, "' leads from '", from.View(), "'" ) );
        } );
}

void GuiNavMachine::Clear()
{
    m_edges.Clear();
    while ( !m_nodes.empty() )
        RemoveNode( *m_nodes.back() );
}

GuiNavNode* GuiNavMachine::GetNode( StringHash path ) const
{
    for ( const auto& node : m_nodes )
        if ( node->m_pathHash == path )
            return node.get();
    return nullptr;
}

} // namespace Vorl
