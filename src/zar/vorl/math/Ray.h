#pragma once

#include <vorl/math/Vector3.h>

namespace Vorl::Math
{

/// A point to start from and the way to go from there.
struct Ray
{
    Vector3 p0;
    Vector3 d;

    constexpr bool operator==( const Ray& ) const = default;
};

} // namespace Vorl::Math
