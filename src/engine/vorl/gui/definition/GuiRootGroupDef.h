#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/gui/definition/GuiGroupDef.h>
#include <vorl/gui/definition/GuiNavGraphDef.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// For an input, the path of the node that it operates.
using GuiShortcuts = UnorderedMap<GuiInputCode, UtfString>;

/// The top of a GUI file: the items of a screen with its settings, navigation graph and shortcuts. It is read from
/// the file's node "GUI", and Save adds one.
class GuiRootGroupDef : public GuiDefKind<GuiRootGroupDef, GuiGroupDef>
{
public:
    static constexpr const char* cKind = "root_group";
    static GuiKeys<GuiRootGroupDef> GetKeys();

    using GuiDefKind::GuiDefKind;
    GuiRootGroupDef( const GuiRootGroupDef& other );

    void CopyFrom( const GuiDef& source ) override;
    bool Load( const PTree& node ) override;
    void Save( PTree& file ) const override;

    static void Describe( TypeBuilder<GuiRootGroupDef>& type );

    float priority = 0; ///< the higher lies on top
    float bg_blur = 0;  ///< not in GUI files
    std::uint8_t full_screen = 1;
    GuiShortcuts shortcuts;
    GuiNavGraphDef navigation;
    StringHash fileText; ///< of the whole file, so that a changed one is known

private:
    void SaveProperties( PTree& node ) const override;
    void CopyScreenValues( const GuiRootGroupDef& source );
    bool LoadLayout( const PTree& layout );
    void LoadShortcuts( const PTree& block );
};

} // namespace Vorl
