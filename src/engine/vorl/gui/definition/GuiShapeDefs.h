#pragma once

#include <vorl/gui/definition/GuiImageDef.h>
#include <vorl/math/Vector3.h>

namespace Vorl
{

/// A ring in a plain colour; without an inner radius a disc.
class GuiSolidRingDef : public GuiDefKind<GuiSolidRingDef, GuiItemNoTextureDef>
{
public:
    static constexpr const char* cKind = "solid_ring";
    static GuiKeys<GuiSolidRingDef> GetKeys();

    using GuiDefKind::GuiDefKind;

    bool Load( const PTree& node ) override;

    float radius = 1;
    float inner_radius = 0;
};

/// A rectangle in a plain colour, with a border along the inside of its edge.
class GuiQuadDef : public GuiDefKind<GuiQuadDef, GuiItemNoTextureDef>
{
public:
    static constexpr const char* cKind = "quad";
    static GuiKeys<GuiQuadDef> GetKeys();

    using GuiDefKind::GuiDefKind;

    GuiQuadDef() { size = {}; }

    Math::Vector2 size{ 1 };
    float corner_radius = 0;
    std::uint8_t corner_cut = 0; ///< unless it is 0, the corners are cut straight in place of rounded
    Math::Vector3 border_color;
    float border_alpha = 1;
    float border_width = 0;
};

} // namespace Vorl
