#pragma once

namespace Vorl::Math
{

/// What one degree measures in radians, and the half of it exactly what it measures as a half angle.
inline constexpr float cRadiansPerDegree = 0.017453294f;

/// An angle in degrees.
struct Degree
{
    float degree = 0;

    constexpr bool operator==( const Degree& ) const = default;
};

} // namespace Vorl::Math
