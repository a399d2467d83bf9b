#pragma once

#include <vorl/gui/definition/GuiScriptDef.h>

namespace Vorl
{

struct GuiTextStyleDef;

/// What reading a GUI file needs beyond the file: the commands of scripts, and the text styles. Once the commands
/// have been filed at start-up, any thread may use it.
class GuiDatabase
{
public:
    static GuiDatabase* Instance();

    GuiScriptCommandFactories& GetCommandFactories() { return m_factories; }

    const GuiScriptParser& GetScriptParser() const { return m_parser; }

    /// The style of the file NAME.textstyle, loaded if need be. That there is none is reported and gives null.
    SharedPtr<GuiTextStyleDef> GetTextStyle( UtfStringView name ) const;

    /// A new default style. That a file has this name is reported and gives null.
    SharedPtr<GuiTextStyleDef> CreateTextStyle( UtfStringView name ) const;

private:
    GuiScriptCommandFactories m_factories;
    GuiScriptParser m_parser{ m_factories };
};

} // namespace Vorl
