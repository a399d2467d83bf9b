#pragma once

#include <vorl/math/Vector3.h>

namespace Vorl::Math
{

/// A rotation or another linear map of space. It acts on column vectors, so that its columns are the images
/// of the three axes.
struct Matrix3
{
    Vector3 rows[3] = { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 } };

    static constexpr Matrix3 FromColumns( const Vector3& x, const Vector3& y, const Vector3& z )
    {
        return { { { x.x, y.x, z.x }, { x.y, y.y, z.y }, { x.z, y.z, z.z } } };
    }

    constexpr bool operator==( const Matrix3& ) const = default;

    constexpr Vector3 operator*( const Vector3& vector ) const
    {
        return { Dot( rows[0], vector ), Dot( rows[1], vector ), Dot( rows[2], vector ) };
    }

    constexpr Matrix3 Transposed() const { return FromColumns( rows[0], rows[1], rows[2] ); }

    constexpr Matrix3 operator*( const Matrix3& other ) const
    {
        const Matrix3 columns = other.Transposed();
        return FromColumns( *this * columns.rows[0], *this * columns.rows[1], *this * columns.rows[2] );
    }

    constexpr float Determinant() const { return Dot( rows[0], Cross( rows[1], rows[2] ) ); }
};

} // namespace Vorl::Math
