#pragma once

#include <vorl/gui/definition/GuiImageDef.h>

namespace Vorl
{

/// A picture that is cut into segments which follow each other: a health bar, or that of a slider.
class GuiBarDef : public GuiDefKind<GuiBarDef, GuiImageDef>
{
public:
    enum class Direction : std::uint8_t
    {
        Left,
        Right,
        Up,
        Down
    };

    enum class MaterialType : std::uint8_t
    {
        Atlas, ///< the picture has one strip for each segment
        Single ///< each shows all of it
    };

    enum class Behavior : std::uint8_t
    {
        Clamp, ///< the picture is stretched over a segment
        Repeat ///< it keeps its size, and begins again
    };

    static constexpr const char* cKind = "bar";
    static GuiKeys<GuiBarDef> GetKeys();

    GuiBarDef() = default;
    explicit GuiBarDef( UtfStringView id, GuiGroupDef* parent = nullptr );

    static void Describe( TypeBuilder<GuiBarDef>& type );

    UtfString rawData; ///< the lengths of the segments as parts of the whole: "0.25,0.75"
    Direction direction = Direction::Right;
    MaterialType material_type = MaterialType::Atlas;
    Behavior behavior = Behavior::Clamp;
};

/// A sector of a picture, clockwise from the top.
class GuiCircleBarDef : public GuiDefKind<GuiCircleBarDef, GuiImageDef>
{
public:
    static constexpr const char* cKind = "circle_bar";
    static GuiKeys<GuiCircleBarDef> GetKeys();

    using GuiDefKind::GuiDefKind;

    float angle = 0; ///< in degrees
};

} // namespace Vorl
