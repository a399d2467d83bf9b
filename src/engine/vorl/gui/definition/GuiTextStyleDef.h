#pragma once

#include <vorl/base/IdString.h>
#include <vorl/gui/definition/GuiKey.h>
#include <vorl/math/Vector3.h>

namespace Vorl
{

/// How text looks: the "style" of an item, or what a file NAME.textstyle holds. Shadow, glow, gradient and stroke
/// are left to whoever draws the list.
struct GuiTextStyleDef
{
    void Load( const PTree& node );
    void Save( PTree& node ) const;

    void SetFont( UtfStringView name ) { font = name; }

    /// Fonts whose name ends in "df" are distance fields of the one without.
    bool IsDistanceField() const { return UtfStringView( font.GetString() ).ends_with( "df" ); }

    static void Describe( TypeBuilder<GuiTextStyleDef>& type );

    IdString font = "arial";
    float alpha = 1;
    Math::Vector3 color{ 1 };
    float char_height = 20;
    float space_size = 0; ///< the width of a blank; 0 is that of the font
    bool color_enabled = false;

    bool shadow_enabled = false;
    Math::Vector3 shadow_color;
    float shadow_alpha = 0;
    float shadow_distance = 0;
    float shadow_angle = 0;
    float shadow_spread = 0;
    float shadow_size = 0;

    bool glow_enabled = false;
    Math::Vector3 glow_color;
    float glow_alpha = 0;
    float glow_spread = 0;
    float glow_size = 0;

    bool gradient_enabled = false;
    Math::Vector3 gradient_start;
    Math::Vector3 gradient_end;

    bool stroke_enabled = false;
    Math::Vector3 stroke_color;
    float stroke_alpha = 0;
    float stroke_position = 0;
    float stroke_size = 0;
};

} // namespace Vorl
