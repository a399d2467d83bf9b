#pragma once

#include <vorl/math/Degree.h>

namespace Vorl::Math
{

/// An angle in radians; what takes one takes degrees too.
struct Radian
{
    float radian = 0;

    constexpr Radian() = default;

    constexpr explicit Radian( float radians )
        : radian( radians )
    {
    }

    constexpr Radian( Degree angle )
        : radian( angle.degree * cRadiansPerDegree )
    {
    }

    constexpr bool operator==( const Radian& ) const = default;
};

} // namespace Vorl::Math
