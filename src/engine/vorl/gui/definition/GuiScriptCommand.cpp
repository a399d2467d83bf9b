#include <vorl/gui/definition/GuiScriptCommand.h>

namespace Vorl
{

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
