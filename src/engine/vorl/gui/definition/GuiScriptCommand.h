#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/Map.h>
#include <vorl/gui/definition/GuiKey.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

class GuiItem;

/// The parameters of one step of a script, which all its runs share.
struct GuiScriptCommandDef : SelfAware<GuiScriptCommandDef>
{
    explicit GuiScriptCommandDef( IdString type = "unsupported" )
        : type( type )
    {
    }

    /// The parameters are the value of the command's own node.
    virtual bool Load( const PTree& ) { return false; }

    virtual void Save( PTree& ) const {}

    IdString GetType() const { return type; }

    static void Describe( auto& builder ) { builder.Field( "type", &GuiScriptCommandDef::type ); }

    IdString type; ///< the name of the command in files
};

/// One run of a step on one item. Destroying it neither stops nor finishes what it has begun.
class GuiScriptCommand
{
public:
    virtual ~GuiScriptCommand() = default;

    /// Brings it to its end at once.
    virtual void Finish() {}

    /// True when it is complete.
    virtual bool Update( float seconds ) = 0;

    /// Ends it where it stands.
    virtual void Stop() {}

    /// Whether it never completes by itself.
    virtual bool IsEndless() const { return false; }

    /// The item that a path names from the one that runs the script: "this", or steps with "@" between them, each
    /// ".." or a path of ids. One that is missing is reported and gives null.
    static GuiItem* ResolveTarget( GuiItem& item, UtfStringView path );
};

/// Makes the definitions and commands of one or more names.
class GuiScriptCommandFactory
{
public:
    virtual ~GuiScriptCommandFactory() = default;

    /// Null for a name that is not its own.
    virtual SharedPtr<GuiScriptCommandDef> CreateDef( IdString type ) const = 0;
    virtual UniquePtr<GuiScriptCommand> CreateCommand(
        const GuiScriptCommandDef& def, GuiItem& item ) const = 0;
};

/// The factories by the names of commands. It is filled at start-up, and only read afterwards.
class GuiScriptCommandFactories
{
public:
    /// Takes the place of an earlier one of that name.
    void Add( IdString type, SharedPtr<GuiScriptCommandFactory> factory );

    /// Null for a name without factory.
    SharedPtr<GuiScriptCommandDef> CreateDef( IdString type ) const;
    UniquePtr<GuiScriptCommand> CreateCommand( const GuiScriptCommandDef& def, GuiItem& item ) const;

private:
    FlatMap<IdString, SharedPtr<GuiScriptCommandFactory>> m_factories;
};

} // namespace Vorl
