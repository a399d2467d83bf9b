#pragma once

#include <vorl/gui/definition/GuiScriptDef.h>

namespace Vorl
{

enum GuiNavNodeType : std::int32_t
{
    GUI_NAV_NODE_BUTTON,
    GUI_NAV_NODE_SCROLL_LIST,
    GUI_NAV_NODE_SLIDER,
    GUI_NAV_NODE_TAB,
    GUI_NAV_NODE_TAB_HEADER,
    GUI_NAV_NODE_TEXT_EDIT,
    GUI_NAV_NODE_TEXTBOX_EDIT,
    GUI_NAV_NODE_KNOB,
    GUI_NAV_NODE_SUBGRAPH,
    GUI_NAV_NODE_EXIT,
    GUI_NAV_NODE_COUNT,
    GUI_NAV_NODE_INVALID
};

/// False, and no change, for a name that is none of a kind.
bool TryParseGuiNavNodeType( UtfStringView name, GuiNavNodeType& type );

/// A value that is no kind ends the run.
const char* GuiNavNodeTypeToString( GuiNavNodeType type );

/// What a navigation graph says of one node: which item behaves as which widget. Its entry in a file is named by
/// the item's path and has the kind as its value.
struct GuiNavNodeDef : SelfAware<GuiNavNodeDef>
{
    /// Reads the keys of the node's entry.
    virtual void Load( const PTree& entry );

    /// Whether its entry may have a key or block of that name.
    virtual bool HasKey( UtfStringView key ) const;

    /// Writes the kind and the keys into the node's entry.
    virtual void Save( PTree& entry ) const;

    static void Describe( TypeBuilder<GuiNavNodeDef>& type );

    GuiNavNodeType type = GUI_NAV_NODE_INVALID;
    UtfString path = "INVALID";  ///< of the item, below the group that has the graph
    bool default_effects = true; ///< its events also play the manager's scripts
    GuiScriptDefMap scripts;

private:
    /// Whether a file without "default_effects" means that they are on.
    bool HasEffectsByDefault() const { return type != GUI_NAV_NODE_SCROLL_LIST && type != GUI_NAV_NODE_TAB; }
};

/// Stands in the place of the base of a kind of nodes, and makes its operations from the table of its `GetKeys`.
template<class Self, class Base, GuiNavNodeType kind>
struct GuiNavNodeKind : SelfAware<Self, Base>
{
    static constexpr GuiNavNodeType cKind = kind;

    GuiNavNodeKind() { this->type = kind; }

    static GuiKeys<Self> GetKeys() { return {}; }

    void Load( const PTree& entry ) override
    {
        Base::Load( entry );
        Self::GetKeys().Load( static_cast<Self&>( *this ), entry );
    }

    bool HasKey( UtfStringView key ) const override
    {
        return Self::GetKeys().Has( key ) || Base::HasKey( key );
    }

    void Save( PTree& entry ) const override
    {
        Base::Save( entry );
        Self::GetKeys().Save( static_cast<const Self&>( *this ), entry );
    }

    static void Describe( auto& builder ) { Self::GetKeys().Describe( builder.template Base<Base>() ); }
};

/// Hands the input back to the graph around this one.
struct GuiExitNodeDef : GuiNavNodeKind<GuiExitNodeDef, GuiNavNodeDef, GUI_NAV_NODE_EXIT>
{
};

/// Archives may hold it; GUI files do not, and no node is made from it.
struct GuiSubGraphNodeDef : GuiNavNodeKind<GuiSubGraphNodeDef, GuiNavNodeDef, GUI_NAV_NODE_SUBGRAPH>
{
};

} // namespace Vorl
