#pragma once

#include <cstdint>

namespace Vorl
{

/// The key codes beyond the keyboard, whose own are the virtual keys from 0 to 255.
enum InputCode : std::uint32_t
{
    PAD_DPAD_UP = 256,
    PAD_DPAD_DOWN = 257,
    PAD_DPAD_RIGHT = 258,
    PAD_DPAD_LEFT = 259,
    PAD_A = 260,
    PAD_B = 261,
    PAD_X = 263,
    PAD_Y = 264,
    PAD_START = 266,
    PAD_BACK = 267,
    PAD_RIGHT_THUMB = 269,
    PAD_LEFT_THUMB = 274,
    PAD_RIGHT_SHOULDER = 279,
    PAD_LEFT_SHOULDER = 280,
    PAD_RIGHT_TRIGGER = 281, ///< pulled more than half-way
    PAD_LEFT_TRIGGER = 282,

    MOUSE_RIGHT = 512,
    MOUSE_LEFT = 513,
    MOUSE_MIDDLE = 514,
    MOUSE_EXTRA1 = 515,
    MOUSE_EXTRA2 = 516,
    MOUSE_DOUBLE_CLICK = 519, ///< comes before the second press of the left button, and is never released

    JOYSTICK_FIRST_BUTTON = 769 ///< of a DirectInput pad, which has 128
};

/// The numbers of sticks and of triggers.
enum PadSide : std::uint32_t
{
    PAD_LEFT = 0,
    PAD_RIGHT = 1
};

} // namespace Vorl
