#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Variant.h>
#include <vorl/input/ControllerId.h>

/// What input devices tell. Key codes are one number space for all devices: 0 to 255 are the keyboard's
/// virtual keys, 256 to 282 the buttons of pads, 512 to 519 those of the mouse, from 769 on those of other
/// game controllers.
namespace Vorl
{

struct MouseMoveEvent
{
    float x, y; ///< from (0, 0) at the top left of the window to (1, 1) at its bottom right
    float dx, dy;
};

struct MouseWheelEvent
{
    float steps; ///< 1 for a notch away from the user
};

struct KeyDownEvent
{
    ControllerId controller;
    std::uint32_t key;
};

struct KeyUpEvent
{
    ControllerId controller;
    std::uint32_t key;
};

/// Comes before every text.
struct BeforeTextEvent
{
};

struct ReservedTextEvent
{
    UtfString first, second;
};

struct TextEvent
{
    UtfString first, second; ///< the same text twice for typed characters
};

template<int Number>
struct ReservedEvent
{
    ControllerId controller;
    std::uint32_t first, second, third;
};

struct StickEvent
{
    ControllerId controller;
    std::uint32_t stick; ///< 0 left, 1 right
    float x, y;          ///< from -1 to 1
};

struct TriggerEvent
{
    ControllerId controller;
    std::uint32_t trigger; ///< 0 left, 1 right
    float value;           ///< from 0 to 1
};

struct ControllerConnectionEvent
{
    static constexpr std::uint32_t cConnected = 0, cDisconnected = 1;

    ControllerId controller;
    std::uint32_t state;
};

/// One event. Its index is the number of its kind, from 1 for the movement of the mouse to 13.
using InputEvent = Variant<MouseMoveEvent, MouseWheelEvent, KeyDownEvent, KeyUpEvent, BeforeTextEvent,
    ReservedTextEvent, TextEvent, ReservedEvent<8>, ReservedEvent<9>, ReservedEvent<10>, StickEvent,
    TriggerEvent, ControllerConnectionEvent>;

} // namespace Vorl
