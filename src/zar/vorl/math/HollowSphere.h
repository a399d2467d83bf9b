#pragma once

#include <vorl/math/Vector3.h>

namespace Vorl::Math
{

/// The space between two spheres around one centre.
struct HollowSphere
{
    float rMin = 1;
    float rMax = 1;
    Vector3 center;

    constexpr bool operator==( const HollowSphere& ) const = default;
};

} // namespace Vorl::Math
