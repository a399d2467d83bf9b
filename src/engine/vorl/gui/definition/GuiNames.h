#pragma once

#include <cstdint>

#include <vorl/base/StringHash.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

class SerializationArchive;

/// The corners of a box, the middles of its sides, and its centre.
enum class GuiAlignment : std::uint8_t
{
    TopLeft,
    Top,
    TopRight,
    Right,
    BottomRight,
    Bottom,
    BottomLeft,
    Left,
    Center
};

/// A text that names none gives TopLeft, and is logged unless it is empty.
GuiAlignment GuiAlignmentFromName( UtfStringView name );
const char* GuiAlignmentName( GuiAlignment alignment );

/// The point in a box of size 1.
Math::Vector2 GetAlignmentPoint( GuiAlignment alignment );

/// Stores a field by its name. One that is missing becomes TopLeft.
bool SerializeGuiAlignment( SerializationArchive& archive, GuiAlignment& alignment, const char* name );

/// What the player can tell a menu. The first four are the directions of a navigation graph.
enum GuiInputCode : std::uint8_t
{
    GUI_RIGHT,
    GUI_DOWN,
    GUI_LEFT,
    GUI_UP,
    GUI_ACCEPT,
    GUI_CANCEL,
    GUI_ALTER_1,
    GUI_ALTER_2,
    GUI_LB,
    GUI_RB,
    GUI_LEFT_TRIGGER,
    GUI_RIGHT_TRIGGER,
    GUI_MOUSE_BUTTON_LEFT,
    GUI_MOUSE_BUTTON_LEFT_DOUBLE,
    GUI_MOUSE_BUTTON_MIDDLE,
    GUI_MOUSE_BUTTON_RIGHT
};

bool GuiInputCodeFromName( UtfStringView name, GuiInputCode& code );

/// "undefined" for a number that is no code.
const char* GuiInputCodeName( GuiInputCode code );

/// The ids of the children that show the states of a widget.
inline constexpr const char* cGuiItemStateNames[] = {
    "neutral", "neutral_selected", "active", "active_selected", "disabled", "disabled_selected" };

} // namespace Vorl
