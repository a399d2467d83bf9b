#pragma once

#include <vorl/math/Vector3.h>

namespace Vorl::Math
{

struct Sphere
{
    float r = 1;
    Vector3 center;

    constexpr bool operator==( const Sphere& ) const = default;
};

} // namespace Vorl::Math
