#pragma once

#include <vorl/gui/definition/GuiImageDef.h>

namespace Vorl
{

/// A line through points, as both kinds of lines have it. Its keys stand in the node of the item.
struct GuiPolylineDefAbstract
{
    Vector<Math::Vector2> points;
    float width = 1;
    std::uint8_t line_type = 0;

    static void Describe( TypeBuilder<GuiPolylineDefAbstract>& type );
};

/// A line that is drawn with the picture of a material.
class GuiPolylineDef : public GuiDefKind<GuiPolylineDef, GuiImageDef>
{
public:
    static constexpr const char* cKind = "polyline";
    static GuiKeys<GuiPolylineDef> GetKeys();

    using GuiDefKind::GuiDefKind;

    static void Describe( TypeBuilder<GuiPolylineDef>& type );

    bool texture_strech = false; ///< the picture lies once over the whole line, and does not repeat
    GuiPolylineDefAbstract polyline;
};

/// A line in a plain colour.
class GuiPolylineNoTextureDef : public GuiDefKind<GuiPolylineNoTextureDef, GuiItemNoTextureDef>
{
public:
    static constexpr const char* cKind = "polyline_no_texture";
    static GuiKeys<GuiPolylineNoTextureDef> GetKeys();

    using GuiDefKind::GuiDefKind;

    GuiPolylineDefAbstract polyline;
};

} // namespace Vorl
