#pragma once

#include <vorl/gui/definition/GuiRootGroupDef.h>
#include <vorl/gui/text/GuiTextStyleDef.h>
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

/// A loaded resource, or null. One that is broken is reported, one that does not exist is not.
template<class T>
SharedPtr<T> TryLoad( StringHash name )
{
    const SharedPtr<Resource> resource =
        ResourceManager::Instance()->LoadResource( name, GetTypeHash<T>(), true );
    return resource && resource->IsLoaded() ? std::static_pointer_cast<T>( resource ) : nullptr;
}

} // namespace Vorl
