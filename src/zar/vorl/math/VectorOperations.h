#pragma once

#include <cmath>

namespace Vorl::Math
{

/// Below this length a direction says nothing, and is left as it is instead of normalised.
inline constexpr float cLengthEpsilon = 1.1920929e-7f;

/// What vectors and quaternions do alike. A type gives its components through
/// `static V Zip( a, b, operation )` and their sum through `Sum()`. The arithmetic is that of plain floats: a
/// division by 0 gives infinities or NaN.
template<class V>
struct LinearOperations
{
    constexpr bool operator==( const LinearOperations& ) const = default;

    friend constexpr V operator+( const V& a, const V& b )
    {
        return V::Zip( a, b, []( float x, float y ) { return x + y; } );
    }

    friend constexpr V operator-( const V& a, const V& b )
    {
        return V::Zip( a, b, []( float x, float y ) { return x - y; } );
    }

    friend constexpr V operator-( const V& a )
    {
        return V::Zip( a, a, []( float x, float ) { return -x; } );
    }

    friend constexpr V operator*( const V& a, float factor )
    {
        return V::Zip( a, a, [factor]( float x, float ) { return x * factor; } );
    }

    friend constexpr V operator/( const V& a, float divisor )
    {
        return V::Zip( a, a, [divisor]( float x, float ) { return x / divisor; } );
    }

    friend constexpr V& operator+=( V& a, const V& b ) { return a = a + b; }

    friend constexpr V& operator-=( V& a, const V& b ) { return a = a - b; }

    friend constexpr V& operator*=( V& a, float factor ) { return a = a * factor; }

    friend constexpr V& operator/=( V& a, float divisor ) { return a = a / divisor; }

    friend constexpr float Dot( const V& a, const V& b )
    {
        return V::Zip( a, b, []( float x, float y ) { return x * y; } ).Sum();
    }

    float Length() const { return std::sqrt( Dot( Self(), Self() ) ); }

    /// With length 1, or unchanged when too short for it.
    V Normalized() const
    {
        const float length = Length();
        return length > cLengthEpsilon ? Self() / length : Self();
    }

private:
    constexpr const V& Self() const { return static_cast<const V&>( *this ); }
};

/// LinearOperations with the operators that take vectors component by component.
template<class V>
struct VectorOperations : LinearOperations<V>
{
    constexpr bool operator==( const VectorOperations& ) const = default;

    friend constexpr V operator*( const V& a, const V& b )
    {
        return V::Zip( a, b, []( float x, float y ) { return x * y; } );
    }

    friend constexpr V operator/( const V& a, const V& b )
    {
        return V::Zip( a, b, []( float x, float y ) { return x / y; } );
    }

    friend constexpr V Min( const V& a, const V& b )
    {
        return V::Zip( a, b, []( float x, float y ) { return y < x ? y : x; } );
    }

    friend constexpr V Max( const V& a, const V& b )
    {
        return V::Zip( a, b, []( float x, float y ) { return x < y ? y : x; } );
    }
};

} // namespace Vorl::Math
