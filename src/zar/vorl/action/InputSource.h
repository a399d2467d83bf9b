#pragma once

#include <cmath>
#include <cstdint>

namespace Vorl
{

/// One input that gives a number, on whatever device.
struct InputSource
{
    enum class Kind : std::uint8_t
    {
        Key, ///< or a button
        StickAxis,
        Trigger,
        MouseAxis, ///< how far the mouse has moved in this frame
        MouseAbsolute,
        MouseWheel
    };

    Kind kind = Kind::Key;
    std::int32_t number = 0; ///< the code of a key, or which stick or trigger
    std::int32_t axis = 0;

    /// Whether it keeps its value until it is let go.
    bool IsHeld() const { return kind <= Kind::Trigger; }

    /// Whether its value counts for one frame.
    bool IsRelative() const { return kind == Kind::MouseAxis || kind == Kind::MouseWheel; }

    bool operator==( const InputSource& ) const = default;
};

/// The value of the larger magnitude; of equals the first.
inline float GetStronger( float first, float second )
{
    return std::abs( second ) > std::abs( first ) ? second : first;
}

} // namespace Vorl
