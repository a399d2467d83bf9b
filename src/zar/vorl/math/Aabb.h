#pragma once

#include <vorl/math/Vector3.h>

namespace Vorl::Math
{

/// A box along the axes. A new one is empty: its half extents are negative.
struct Aabb
{
    Vector3 center;
    Vector3 halfExtents{ -1 };

    static constexpr Aabb FromCorners( const Vector3& min, const Vector3& max )
    {
        return { ( min + max ) * 0.5f, ( max - min ) * 0.5f };
    }

    constexpr Vector3 GetMin() const { return center - halfExtents; }

    constexpr Vector3 GetMax() const { return center + halfExtents; }

    constexpr bool IsEmpty() const { return halfExtents.x < 0 || halfExtents.y < 0 || halfExtents.z < 0; }

    /// Grows to hold another box as well; an empty one adds nothing.
    constexpr void Merge( const Aabb& other )
    {
        if ( IsEmpty() )
            *this = other;
        else if ( !other.IsEmpty() )
            *this = FromCorners( Min( GetMin(), other.GetMin() ), Max( GetMax(), other.GetMax() ) );
    }

    /// Grows to hold a point as well.
    constexpr void Merge( const Vector3& point ) { Merge( Aabb{ point, {} } ); }

    constexpr bool operator==( const Aabb& ) const = default;
};

} // namespace Vorl::Math
