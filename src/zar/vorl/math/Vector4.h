#pragma once

#include <vorl/math/VectorOperations.h>

namespace Vorl::Math
{

/// Four numbers: a row or column of a matrix, or what a shader takes as one value.
struct Vector4 : VectorOperations<Vector4>
{
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 0;

    constexpr Vector4() = default;

    /// All components alike.
    constexpr explicit Vector4( float all )
        : Vector4( all, all, all, all )
    {
    }

    constexpr Vector4( float newX, float newY, float newZ, float newW )
        : x( newX )
        , y( newY )
        , z( newZ )
        , w( newW )
    {
    }

    template<class Operation>
    static constexpr Vector4 Zip( const Vector4& a, const Vector4& b, Operation operation )
    {
        return { operation( a.x, b.x ), operation( a.y, b.y ), operation( a.z, b.z ), operation( a.w, b.w ) };
    }

    constexpr float operator[]( int index ) const { return this->*cComponents[index]; }

    constexpr float& operator[]( int index ) { return this->*cComponents[index]; }

    constexpr float Sum() const { return x + y + z + w; }

    constexpr bool operator==( const Vector4& ) const = default;

private:
    static constexpr float Vector4::*cComponents[] = { &Vector4::x, &Vector4::y, &Vector4::z, &Vector4::w };
};

} // namespace Vorl::Math
