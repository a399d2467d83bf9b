#include <vorl/gui/definition/GuiScriptDef.h>

#include <vorl/config/ConfigVariable.h>
#include <vorl/gui/definition/GuiDatabase.h>
#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiScriptCommandDef, GuiScriptNodeDef, GuiScriptDef, GuiScriptDefMap>();

// Settings files have them; the engine does not read them.
static ConfigVariable<bool> s_gpuBinaryCacheLoad( "enable_gpu_binary_cache_load", 4, true );
static ConfigVariable<bool> s_gpuBinaryCacheSave( "enable_gpu_binary_cache_save", 4, true );

void GuiScriptNodeDef::Save( PTree& parentNode ) const
{
    PTree& node = cmd ? parentNode.AddChild( cmd->type.GetString() ) : parentNode;
    if ( cmd )
        cmd->Save( node );
    for ( const auto& child : children )
        child->Save( node );
}

void GuiScriptNodeDef::Describe( TypeBuilder<GuiScriptNodeDef>& type )
{
    type.Field( "children", &GuiScriptNodeDef::children );
    type.Field( "cmd", &GuiScriptNodeDef::cmd );
}

void GuiScriptDef::Describe( TypeBuilder<GuiScriptDef>& type )
{
    type.Field( "script", &GuiScriptDef::script );
    type.Field( "event_name", &GuiScriptDef::event_name );
}

GuiScriptDefMap::GuiScriptDefMap( const GuiScriptDefMap& other )
    : SelfAware( other )
{
    for ( const auto& [event, script] : other.scripts )
        if ( script )
            scripts[event] = MakeShared<GuiScriptDef>( *script );
}

void GuiScriptDefMap::Load( const PTree& block )
{
    for ( const auto& [event, node] : block )
    {
        const GuiReadingScope scope( event );
        const auto script = MakeShared<GuiScriptDef>();
        script->event_name = event.View();
        GuiDatabase::Instance()->GetScriptParser().Parse( script->script, node );
        scripts[script->event_name] = script;
    }
}

void GuiScriptDefMap::Save( PTree& node ) const
{
    if ( scripts.empty() )
        return;
    PTree& block = node.AddChild( "scripts" );
    for ( const auto& [event, script] : scripts )
        script->Save( block.AddChild( event.GetString() ) );
}

SharedPtr<const GuiScriptDef> GuiScriptDefMap::FindByHash( StringHash event ) const
{
    for ( const auto& [name, script] : scripts )
        if ( name.GetStringHash() == event )
            return script;
    return nullptr;
}

void GuiScriptDefMap::Describe( TypeBuilder<GuiScriptDefMap>& type )
{
    type.Field( "scripts", &GuiScriptDefMap::scripts );
}

void GuiScriptParser::Parse( GuiScriptNodeDef& parent, const PTree& node ) const
{
    for ( const auto& [name, child] : node )
        if ( const SharedPtr<GuiScriptCommandDef> command = m_factories.CreateDef( name.View() ) )
        {
            if ( !command->Load( child ) && IsLoggingEnabled() )
                LogWithLocation( Message(
                    "ERROR: `", name.View(), " \"", child.GetValue().View(), "\"` lacks a parameter" ) );
            GuiScriptNodeDef& step = *parent.children.emplace_back( MakeShared<GuiScriptNodeDef>() );
            step.cmd = command;
            Parse( step, child );
        }
        else
        {
            if ( IsLoggingEnabled() )
                LogWithLocation( Message( "Error: Undefined gui script command: ", name.View() ) );
            Parse( parent, child );
        }
}

} // namespace Vorl
