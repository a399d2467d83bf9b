#include <vorl/gui/definition/GuiShapeDefs.h>

#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiSolidRingDef, GuiQuadDef>();

GuiKeys<GuiSolidRingDef> GuiSolidRingDef::GetKeys()
{
    static constexpr GuiKey<GuiSolidRingDef> cRows[] = { Key<&GuiSolidRingDef::radius>( "radius", "1" ),
        Key<&GuiSolidRingDef::inner_radius>( "inner_radius", "0" ) };
    return cRows;
}

bool GuiSolidRingDef::Load( const PTree& node )
{
    const bool isSound = GuiDefKind::Load( node );
    if ( inner_radius > radius )
        Assert( "m_radius >= m_innerRadius" );
    return isSound;
}

GuiKeys<GuiQuadDef> GuiQuadDef::GetKeys()
{
    static constexpr GuiKey<GuiQuadDef> cRows[] = {
        ComponentKey<&GuiQuadDef::size, &Math::Vector2::x>( "size_x", "1" ).Field( "size" ),
        ComponentKey<&GuiQuadDef::size, &Math::Vector2::y>( "size_y", "1" ),
        Key<&GuiQuadDef::corner_radius>( "corner_radius", "0" ),
        Key<&GuiQuadDef::corner_cut, GuiForm::ReadAs<int>>( "corner_cut", "0" ),
        Key<&GuiQuadDef::border_color, GuiForm::Rgb<>>( "border_color", nullptr ),
        Key<&GuiQuadDef::border_alpha>( "border_alpha", "1" ),
        Key<&GuiQuadDef::border_width>( "border_width", "0" ) };
    return cRows;
}

} // namespace Vorl
