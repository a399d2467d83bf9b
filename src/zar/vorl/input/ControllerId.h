#pragma once

#include <compare>
#include <cstdint>

#include <vorl/base/UtfString.h>

namespace Vorl
{

enum InputDeviceType : std::uint8_t
{
    INPUT_DEVICE_KEYBOARD = 0,
    INPUT_DEVICE_PAD = 1,
    INPUT_DEVICE_MOUSE = 2,
    INPUT_DEVICE_MULTITOUCH = 3,
    INPUT_DEVICE_INVALID = 4
};

/// Tells one input device from all others.
struct ControllerId
{
    InputDeviceType type = INPUT_DEVICE_INVALID;
    std::uint64_t index = 0; ///< 0 for the keyboard and the mouse

    InputDeviceType GetType() const { return type; }

    /// "ControllerId( PAD, 1 )".
    UtfString ToString() const;

    auto operator<=>( const ControllerId& ) const = default;
};

} // namespace Vorl
