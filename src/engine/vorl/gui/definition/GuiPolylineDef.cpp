#include <vorl/gui/definition/GuiPolylineDef.h>

#include <vorl/base/SplitString.h>
#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiPolylineDefAbstract, GuiPolylineDef, GuiPolylineNoTextureDef>();

namespace
{

/// "0,0;100,50;"
struct Points
{
    static void Read( UtfStringView text, Vector<Math::Vector2>& points )
    {
        const auto pieces = SplitStringAnyOf( text, ",;\t" );
        for ( std::size_t i = 0; i + 1 < pieces.size(); i += 2 )
            points.push_back( { ReadGuiNumber<float>( pieces[i] ), ReadGuiNumber<float>( pieces[i + 1] ) } );
    }

    static UtfString Write( const Vector<Math::Vector2>& points )
    {
        UtfString text;
        for ( const Math::Vector2& point : points )
            text += WriteValue( point.x ) + "," + WriteValue( point.y ) + ";";
        return text;
    }
};

using Line = GuiPolylineDefAbstract;

template<class Def>
constexpr GuiKey<Def> cPoints =
    ComponentKey<&Def::polyline, &Line::points, Points>( "points", "0.0,0.0;0.0,0.0" ).Field( "polyline" );

template<class Def>
constexpr GuiKey<Def> cWidth = ComponentKey<&Def::polyline, &Line::width>( "width", "1" );

template<class Def>
constexpr GuiKey<Def> cLineType = ComponentKey<&Def::polyline, &Line::line_type, GuiForm::ReadAs<unsigned>>(
    "line_type", "0" );

} // namespace

void GuiPolylineDefAbstract::Describe( TypeBuilder<GuiPolylineDefAbstract>& type )
{
    type.Field( "points", &Line::points );
    type.Field( "width", &Line::width );
    type.Field( "line_type", &Line::line_type );
}

GuiKeys<GuiPolylineDef> GuiPolylineDef::GetKeys()
{
    using Def = GuiPolylineDef;
    static constexpr GuiKey<Def> cRows[] = { cPoints<Def>, cWidth<Def>, cLineType<Def>,
        Key<&Def::texture_strech, GuiForm::StrictBool>( "texture_strech", "0" ) };
    return cRows;
}

void GuiPolylineDef::Describe( TypeBuilder<GuiPolylineDef>& type )
{
    type.Base<GuiImageDef>();
    GetKeys().Describe( type, { "texture_strech", "polyline" } );
}

GuiKeys<GuiPolylineNoTextureDef> GuiPolylineNoTextureDef::GetKeys()
{
    using Def = GuiPolylineNoTextureDef;
    static constexpr GuiKey<Def> cRows[] = { cPoints<Def>, cWidth<Def>, cLineType<Def> };
    return cRows;
}

} // namespace Vorl
