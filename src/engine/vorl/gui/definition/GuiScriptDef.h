#pragma once

#include <vorl/gui/definition/GuiScriptCommand.h>

namespace Vorl
{

/// A step of a script, and those that start when it is complete.
struct GuiScriptNodeDef : SelfAware<GuiScriptNodeDef>
{
    void Save( PTree& parentNode ) const;
    static void Describe( TypeBuilder<GuiScriptNodeDef>& type );

    Vector<SharedPtr<GuiScriptNodeDef>> children;
    SharedPtr<GuiScriptCommandDef> cmd; ///< null in the root
};

/// What happens at one event of an item or node.
struct GuiScriptDef : SelfAware<GuiScriptDef>
{
    void Save( PTree& node ) const { script.Save( node ); }

    IdString GetEventName() const { return event_name; }

    static void Describe( TypeBuilder<GuiScriptDef>& type );

    GuiScriptNodeDef script;
    IdString event_name;
};

/// The scripts of an item or node by their events. In a file:
///
///     scripts { OnShow { wait "0.5" { sound_play "chime" } } }
struct GuiScriptDefMap : SelfAware<GuiScriptDefMap>
{
    GuiScriptDefMap() = default;

    /// The copy has scripts of its own, which share their steps with these.
    GuiScriptDefMap( const GuiScriptDefMap& other );
    GuiScriptDefMap& operator=( const GuiScriptDefMap& ) = delete;

    /// Reads the block "scripts"; those of other events stay.
    void Load( const PTree& block );

    /// Adds that block to a node, unless there are none.
    void Save( PTree& node ) const;

    /// Null when there is none.
    SharedPtr<const GuiScriptDef> Find( IdString event ) const { return FindByHash( event.GetStringHash() ); }

    SharedPtr<const GuiScriptDef> FindByHash( StringHash event ) const;

    static void Describe( TypeBuilder<GuiScriptDefMap>& type );

    FlatMap<IdString, SharedPtr<GuiScriptDef>> scripts;
};

/// Turns nodes that are named after commands into steps.
class GuiScriptParser
{
public:
    explicit GuiScriptParser( const GuiScriptCommandFactories& factories )
        : m_factories( factories )
    {
    }

    /// Appends the children of a node. One that is no command is logged, and its children take its place.
    void Parse( GuiScriptNodeDef& parent, const PTree& node ) const;

private:
    const GuiScriptCommandFactories& m_factories;
};

} // namespace Vorl
