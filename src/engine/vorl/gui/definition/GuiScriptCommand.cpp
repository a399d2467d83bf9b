#include <vorl/gui/definition/GuiScriptCommand.h>

#include <vorl/base/SplitString.h>
#include <vorl/gui/item/GuiGroup.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

GuiItem* GuiScriptCommand::ResolveTarget( GuiItem& item, UtfStringView path )
{
    GuiItem* current = &item;
    if ( path == "this" || path == "." )
        return current;
    for ( const UtfStringView step : SplitStringAnyOf( path, "@", true ) )
    {
        if ( step == ".." )
            current = current->GetParent();
        else if ( const GuiGroup* group = current->AsGroup();
                  group && !( current = group->FindItemByPath( step ) ) )
        {
            if ( IsLoggingEnabled() )
            {
                LogWithLocation( Message( "GUI script error: Child not found - ", step ) );
                LogWithLocation( Message( " in - ", group->GetFullPath().View() ) );
            }
            Assert( "invalid path" );
        }
        if ( !current )
            break;
    }
    return current;
}

void GuiScriptCommandFactories::Add( IdString type, SharedPtr<GuiScriptCommandFactory> factory )
{
    m_factories[type] = std::move( factory );
}

SharedPtr<GuiScriptCommandDef> GuiScriptCommandFactories::CreateDef( IdString type ) const
{
    const auto found = m_factories.find( type );
    return found != m_factories.end() ? found->second->CreateDef( type ) : nullptr;
}

UniquePtr<GuiScriptCommand> GuiScriptCommandFactories::CreateCommand(
    const GuiScriptCommandDef& def, GuiItem& item ) const
{
    const auto found = m_factories.find( def.type );
    return found != m_factories.end() ? found->second->CreateCommand( def, item ) : nullptr;
}

} // namespace Vorl
