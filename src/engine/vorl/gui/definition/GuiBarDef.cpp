#include <vorl/gui/definition/GuiBarDef.h>

#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiBarDef, GuiCircleBarDef>();

static constexpr const char* cDirections[] = { "left", "right", "up", "down" };
static constexpr const char* cMaterialTypes[] = { "atlas", "single" };
static constexpr const char* cBehaviors[] = { "clamp", "repeat" };

GuiKeys<GuiBarDef> GuiBarDef::GetKeys()
{
    using GuiForm::Named;
    static constexpr GuiKey<GuiBarDef> cRows[] = {
        Key<&GuiBarDef::direction, Named<cDirections, Direction::Right>>( "direction", "right" ),
        Key<&GuiBarDef::material_type, Named<cMaterialTypes, MaterialType::Atlas>>( "material_type", "atlas" )
            .Means( "With `atlas` the picture has a strip for each segment" ),
        Key<&GuiBarDef::behavior, Named<cBehaviors, Behavior::Clamp>>( "behavior", "clamp" )
            .Means( "With `repeat` the picture keeps its size" ),
        Key<&GuiBarDef::rawData>( "data", "1" )
            .Field( "rawData" )
            .Means( "the lengths of its segments as parts of the whole, as in `0.75,0.25`. Bound to a model, "
                    "it takes such a text" ) };
    return cRows;
}

GuiBarDef::GuiBarDef( UtfStringView id, GuiGroupDef* parent )
    : GuiDefKind( id, parent )
{
    material = "default_bar_1x2";
}

void GuiBarDef::Describe( TypeBuilder<GuiBarDef>& type )
{
    type.Base<GuiImageDef>();
    GetKeys().Describe( type, { "rawData", "direction", "material_type", "behavior" } );
}

GuiKeys<GuiCircleBarDef> GuiCircleBarDef::GetKeys()
{
    static constexpr GuiKey<GuiCircleBarDef> cRows[] = { Key<&GuiCircleBarDef::angle>( "angle", "0" ) };
    return cRows;
}

} // namespace Vorl
