#pragma once

#include <cmath>

#include <vorl/math/Aabb.h>

namespace Vorl::Math
{

/// A plane that parts space into the side its normal points to and the other.
struct Plane
{
    Vector3 normal;
    float d = 0;

    /// Positive on the normal's side, negative on the other; the distance if the normal has length 1.
    constexpr float GetSignedValue( const Vector3& point ) const { return Dot( normal, point ) + d; }

    /// 1 for a box that lies wholly on the normal's side, -1 for one on the other, 0 for one that straddles.
    float GetSide( const Aabb& box ) const
    {
        const Vector3 reach = normal * box.halfExtents;
        const float radius = std::abs( reach.x ) + std::abs( reach.y ) + std::abs( reach.z );
        const float value = GetSignedValue( box.center );
        return value > radius ? 1.0f : value < -radius ? -1.0f : 0.0f;
    }

    constexpr bool operator==( const Plane& ) const = default;
};

} // namespace Vorl::Math
