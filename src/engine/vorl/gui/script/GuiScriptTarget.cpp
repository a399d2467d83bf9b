#include <vorl/base/SplitString.h>
#include <vorl/gui/definition/GuiScriptCommand.h>
#include <vorl/gui/item/GuiGroup.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

// How the commands of scripts find the items that they name.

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
        else if ( const GuiGroup* group = current->AsGroup(); !group )
        {
            if ( IsLoggingEnabled() )
                LogWithLocation( Message( "GUI script error: there is no '", step, "' in ",
                    current->GetFullPath().View(), ", which is no group" ) );
        }
        else if ( !( current = group->FindItemByPath( step ) ) )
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

} // namespace Vorl
