#pragma once

#include <vorl/gui/definition/GuiRootGroupDef.h>
#include <vorl/gui/definition/GuiTextStyleDef.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

// The files of the interface, each named without its folder and extension.

/// NAME.gui: a screen.
struct GuiFile : SelfAware<GuiFile, Resource>
{
    using SelfAware::SelfAware;

    SharedPtr<const GuiRootGroupDef> def;
};

/// NAME.textstyle: the keys of a text style.
struct GuiTextStyleFile : SelfAware<GuiTextStyleFile, Resource>
{
    using SelfAware::SelfAware;

    SharedPtr<GuiTextStyleDef> style;
};

/// The screen in the text of a GUI file. Null, after a report, when that is broken.
SharedPtr<GuiRootGroupDef> ReadGuiFile( UtfStringView text );

} // namespace Vorl
