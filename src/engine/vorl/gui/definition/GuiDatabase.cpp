#include <vorl/gui/definition/GuiDatabase.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/gui/definition/GuiResources.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

GuiDatabase* GuiDatabase::Instance()
{
    return GetSingleton<GuiDatabase>();
}

SharedPtr<GuiTextStyleDef> GuiDatabase::GetTextStyle( UtfStringView name ) const
{
    if ( const auto file =
             ResourceManager::Instance()->LoadOnce<GuiTextStyleFile>( IdString( name ), false ) )
        return file->style;
    Assert( Message( "Warning: Text style named '", name, "' does not exist!" ) );
    return nullptr;
}

SharedPtr<GuiTextStyleDef> GuiDatabase::CreateTextStyle( UtfStringView name ) const
{
    if ( name.empty() || !ResourceManager::Instance()->FindResource( name, GetTypeHash<GuiTextStyleFile>() ) )
        return MakeShared<GuiTextStyleDef>();
    Assert( Message( "Error: Style with name ", name, " already exist!" ) );
    return nullptr;
}

} // namespace Vorl
