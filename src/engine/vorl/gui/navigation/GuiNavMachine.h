#pragma once

#include <vorl/gui/definition/GuiRootGroupDef.h>
#include <vorl/gui/navigation/GuiNavNode.h>

namespace Vorl
{

class GuiButtonNode;

/// Is told what happens in a machine, and shows its popups.
class GuiNavMachineOwner
{
public:
    virtual ~GuiNavMachineOwner() = default;

    /// True consumes it before the machine sees it.
    virtual bool HandleInput( GuiInputCode, float /*value*/ ) { return false; }

    virtual void OnPointerMoved( Math::Vector2 ) {}

    /// Null when the edit ends.
    virtual void OnTextEditActivated( GuiNavMachine* ) {}

    virtual void OnNodeEvent( GuiItem&, GuiNavEvent ) {}

    /// False when it could not be opened.
    virtual bool OpenPopup( UtfStringView /*guiId*/, UtfStringView /*confirmationNode*/, GuiButtonNode& )
    {
        return true;
    }

    virtual void ClosePopup( GuiButtonNode& ) {}
};

/// The nodes of one navigation graph. It keeps the selection, moves it along the edges and with the pointer, and
/// gives input to the node that has it. Every screen has one, and so do lists, tabs and their pages.
///
///     machine.HandleInput( GUI_DOWN, 1 );
///     machine.HandleInput( GUI_ACCEPT, 1 );
class GuiNavMachine
{
public:
    /// Nodes that cannot be made are reported and left out.
    GuiNavMachine( const GuiNavGraphDef& graph, GuiShortcuts shortcuts, GuiGroup& ownerItem );

    /// Null after a report.
    GuiNavNode* AddNode( const SharedPtr<const GuiNavNodeDef>& def );

    /// For lists that change while they are open: the direction leads from `after`, if that is any, to the new node,
    /// from there to what came next, and the opposite one back.
    GuiNavNode* AddNode(
        const SharedPtr<const GuiNavNodeDef>& def, const GuiNavNode* after, GuiInputCode direction );

    /// Makes the direction lead from one node to another, and the opposite one back: for grids.
    void Link( const GuiNavNode& from, GuiInputCode direction, const GuiNavNode& to )
    {
        m_edges.Link( from.GetPath(), direction, to.GetPath() );
    }

    /// Its neighbours become those of each other, and one of them gets the selection that it had.
    void RemoveNode( GuiNavNode& node );
    void Clear();

    GuiNavNode* GetNode( StringHash path ) const;

    template<class Node>
    Node* Find( StringHash path ) const
    {
        return dynamic_cast<Node*>( GetNode( path ) );
    }

    /// A copy, as what is done with one may remove others.
    Vector<SharedPtr<GuiNavNode>> GetNodes() const { return m_nodes; }

    /// Whether there is anything to press: a node that is shown, or a shortcut, which presses hidden ones too.
    bool WantsInput() const;

    GuiNavNode* FindNodeAt( Math::Vector2 point, const GuiViewData& view ) const;
    GuiNavNode* FindNeighbour( const GuiNavNode& node, GuiInputCode direction ) const;

    GuiNavNode* GetDefaultNode() const { return GetNode( m_defaultId.View() ); }

    GuiNavNode* GetSelectedNode() const { return m_selectedNode; }

    GuiNavNode* GetLastSelectedNode() const { return m_lastSelectedNode; }

    GuiNavNode* GetHoveredNode() const { return m_hoveredNode; }

    void SetHoveredNode( GuiNavNode* node ) { m_hoveredNode = node; }

    GuiNavMachineOwner* GetOwner() const { return m_owner; }

    const GuiShortcuts& GetShortcuts() const { return m_shortcuts; }

    /// False when it has the selection already or cannot have it. Null selects none.
    bool SelectNode( GuiNavNode* node );
    void SetFocused( bool focused );

    /// Then the selection stays when the pointer leaves all nodes, and comes back with the focus.
    void SetKeepSelection( bool keep ) { m_keepsSelection = keep; }

    /// Makes it the node that gets the selection: now, if the machine has the focus, or else with that.
    void Prefer( GuiNavNode& node );

    /// Then a direction without an edge leads out of the graph, as if to an exit.
    void SetOpenEnded( bool isOpen ) { m_isOpenEnded = isOpen; }

    /// False leaves it to the machine around this one.
    bool HandleInput( GuiInputCode code, float value );
    void HandlePointerMove( Math::Vector2 point, const GuiViewData& view );
    void HandleScroll( int direction, const GuiViewData& view );

    /// To the node under the pointer, and then to the selected one; false when neither can scroll.
    bool OfferScroll( int direction, const GuiViewData& view );

    /// Tells the selected node of the pointer; true when it holds it, and so counts as the one it is on.
    bool OfferPointerToSelected( Math::Vector2 point, const GuiViewData& view );

    void Show( GuiNavMachineOwner* owner );
    void NotifyOwner( GuiItem& item, GuiNavEvent event );

    /// Has the node updated in every frame, until it is removed.
    void AddUpdatedNode( GuiNavNode& node ) { m_updatedNodes.push_back( &node ); }

    void Update( float seconds, const GuiFrameContext& context );

private:
    SharedPtr<GuiNavNode> MakeNode( const SharedPtr<const GuiNavNodeDef>& def, GuiItem& item );

    /// Logs the edges and the default id that lead to no node.
    void ReportMissingNodes( const GuiNavGraphDef& graph ) const;

    /// The nearest neighbour that can take the selection of a node that goes or is hidden, or null.
    GuiNavNode* FindReplacement( const GuiNavNode& node ) const;

    /// The last selected node or the default one; null when neither is shown.
    GuiNavNode* FindPreferred() const;

    /// The preferred node, or else the first that is shown.
    GuiNavNode* FindFirstSelectable() const;

    /// What gets the selection of a node that is hidden or gone: the preferred node, or else the nearest that is shown.
    GuiNavNode* FindHeir() const;

    /// While keys are used, something that is shown is selected as soon as there is any.
    void ReviewSelection();

    /// False when no node has that path, or it cannot be selected.
    bool PressShortcut( UtfStringView path );

    bool HandleDirection( GuiInputCode direction, float value );

    /// False when the way leads out of the graph.
    bool Walk( GuiNavNode& start, GuiInputCode direction );

    GuiScene& m_scene;
    GuiGroup& m_ownerItem;
    GuiNavMachineOwner* m_owner = nullptr;
    GuiShortcuts m_shortcuts;
    UtfString m_defaultId;
    EdgeMap m_edges;
    Vector<SharedPtr<GuiNavNode>> m_nodes;
    Vector<GuiNavNode*> m_updatedNodes;
    GuiNavNode* m_selectedNode = nullptr;
    GuiNavNode* m_lastSelectedNode = nullptr;
    GuiNavNode* m_hoveredNode = nullptr;
    bool m_isFocused = false;
    bool m_isShown = false;
    bool m_keepsSelection = false;
    bool m_isOpenEnded = false;
};

} // namespace Vorl
