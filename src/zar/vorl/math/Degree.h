#pragma once

namespace Vorl::Math
{

/// What a degree measures in radians: the float next above the exact value, which all angles are turned with.
inline constexpr float cRadiansPerDegree = 0.017453294f;

/// An angle in degrees.
struct Degree
{
    float degree = 0;

    constexpr bool operator==( const Degree& ) const = default;
};

} // namespace Vorl::Math
