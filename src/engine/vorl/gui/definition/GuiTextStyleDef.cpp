#include <vorl/gui/definition/GuiTextStyleDef.h>

#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiTextStyleDef>();

using Style = GuiTextStyleDef;
using Rgb = GuiForm::Rgb<>;
using Switch = GuiForm::TrueIfInteger;

static constexpr GuiKey<Style> cRows[] = { Key<&Style::font>( "font", "arial" ),
    Key<&Style::alpha>( "alpha", "1" ), Key<&Style::color, Rgb>( "color", "255,255,255" ),
    Key<&Style::char_height>( "char_height", "20" ), Key<&Style::space_size>( "space_size", "0" ),
    Key<&Style::color_enabled, Switch>( "color_enabled", "1" ),
    Key<&Style::shadow_enabled, Switch>( "shadow_enabled", "0" ),
    Key<&Style::shadow_color, Rgb>( "shadow_color", "0,0,0" ),
    Key<&Style::shadow_alpha>( "shadow_alpha", "1" ), Key<&Style::shadow_distance>( "shadow_distance", "0" ),
    Key<&Style::shadow_angle>( "shadow_angle", "0" ), Key<&Style::shadow_spread>( "shadow_spread", "0" ),
    Key<&Style::shadow_size>( "shadow_size", "0" ), Key<&Style::glow_enabled, Switch>( "glow_enabled", "0" ),
    Key<&Style::glow_color, Rgb>( "glow_color", "0,0,0" ), Key<&Style::glow_alpha>( "glow_alpha", "1" ),
    Key<&Style::glow_spread>( "glow_spread", "0" ), Key<&Style::glow_size>( "glow_size", "0" ),
    Key<&Style::gradient_enabled, Switch>( "gradient_enabled", "0" ),
    Key<&Style::gradient_start, Rgb>( "gradient_start", "0,0,0" ),
    Key<&Style::gradient_end, Rgb>( "gradient_end", "0,0,0" ),
    Key<&Style::stroke_enabled, Switch>( "stroke_enabled", "0" ),
    Key<&Style::stroke_color, Rgb>( "stroke_color", "0,0,0" ),
    Key<&Style::stroke_alpha>( "stroke_alpha", "1" ), Key<&Style::stroke_position>( "stroke_position", "0" ),
    Key<&Style::stroke_size>( "stroke_size", "0" ) };
static constexpr GuiKeys cKeys( cRows );

void GuiTextStyleDef::Load( const PTree& node )
{
    cKeys.LoadAll( *this, node, "text style" );
}

void GuiTextStyleDef::Save( PTree& node ) const
{
    cKeys.Save( *this, node );
}

void GuiTextStyleDef::Describe( TypeBuilder<GuiTextStyleDef>& type )
{
    cKeys.Describe( type );
}

} // namespace Vorl
