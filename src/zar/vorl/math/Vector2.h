#pragma once

#include <vorl/math/VectorOperations.h>

namespace Vorl::Math
{

/// A point, a size or a direction in the plane.
struct Vector2 : VectorOperations<Vector2>
{
    float x = 0;
    float y = 0;

    constexpr Vector2() = default;

    /// All components alike.
    constexpr explicit Vector2( float all )
        : Vector2( all, all )
    {
    }

    constexpr Vector2( float newX, float newY )
        : x( newX )
        , y( newY )
    {
    }

    template<class Operation>
    static constexpr Vector2 Zip( const Vector2& a, const Vector2& b, Operation operation )
    {
        return { operation( a.x, b.x ), operation( a.y, b.y ) };
    }

    constexpr float Sum() const { return x + y; }

    constexpr bool operator==( const Vector2& ) const = default;
};

} // namespace Vorl::Math
