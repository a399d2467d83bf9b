#pragma once

#include <vorl/math/VectorOperations.h>

namespace Vorl::Math
{

/// A point, a direction or a scale in space.
struct Vector3 : VectorOperations<Vector3>
{
    float x = 0;
    float y = 0;
    float z = 0;

    constexpr Vector3() = default;

    /// All components alike.
    constexpr explicit Vector3( float all )
        : Vector3( all, all, all )
    {
    }

    constexpr Vector3( float newX, float newY, float newZ )
        : x( newX )
        , y( newY )
        , z( newZ )
    {
    }

    template<class Operation>
    static constexpr Vector3 Zip( const Vector3& a, const Vector3& b, Operation operation )
    {
        return { operation( a.x, b.x ), operation( a.y, b.y ), operation( a.z, b.z ) };
    }

    constexpr float Sum() const { return x + y + z; }

    constexpr bool operator==( const Vector3& ) const = default;
};

constexpr Vector3 Cross( const Vector3& a, const Vector3& b )
{
    return { a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x };
}

/// A direction at a right angle to another.
inline Vector3 Perpendicular( const Vector3& vector )
{
    const Vector3 side( 0, vector.z, -vector.y );
    return ( Dot( side, side ) >= 1.4210855e-14f ? side : Vector3( -vector.z, 0, vector.x ) ).Normalized();
}

} // namespace Vorl::Math
