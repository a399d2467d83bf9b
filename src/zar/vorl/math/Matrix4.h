#pragma once

#include <vorl/math/Transform.h>
#include <vorl/math/Vector4.h>

namespace Vorl::Math
{

/// A transform as the graphics card takes it. It acts on column vectors: row after row, with the position in
/// the last column. A new one is all zeros.
struct Matrix4
{
    Vector4 rows[4];

    /// The matrix that scales, turns and then moves.
    static Matrix4 MakeTransform(
        const Quaternion& orientation, const Vector3& position, const Vector3& scale );

    constexpr Vector4 GetColumn( int column ) const
    {
        return { rows[0][column], rows[1][column], rows[2][column], rows[3][column] };
    }

    constexpr void SetColumn( int column, const Vector4& value )
    {
        for ( int row = 0; row < 4; ++row )
            rows[row][column] = value[row];
    }

    constexpr bool operator==( const Matrix4& ) const = default;
};

} // namespace Vorl::Math
