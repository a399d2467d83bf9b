#pragma once

#include <array>

#include <vorl/math/Matrix4.h>

/// The arithmetic on matrices that the automatic constants need.
namespace Vorl
{

inline constexpr Math::Matrix4 cIdentityMatrix{
    { { 1, 0, 0, 0 }, { 0, 1, 0, 0 }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } } };

inline Math::Matrix4 Transposed( const Math::Matrix4& matrix )
{
    const auto& [a, b, c, d] = matrix.rows;
    return {
        { { a.x, b.x, c.x, d.x }, { a.y, b.y, c.y, d.y }, { a.z, b.z, c.z, d.z }, { a.w, b.w, c.w, d.w } } };
}

/// What does `right` first, then `left`.
inline Math::Matrix4 Concatenate( const Math::Matrix4& left, const Math::Matrix4& right )
{
    const auto combine = [&rows = right.rows]( const Math::Vector4& row )
    { return rows[0] * row.x + rows[1] * row.y + rows[2] * row.z + rows[3] * row.w; };
    return { { combine( left.rows[0] ), combine( left.rows[1] ), combine( left.rows[2] ),
        combine( left.rows[3] ) } };
}

inline Math::Vector4 Transformed( const Math::Matrix4& matrix, const Math::Vector4& vector )
{
    const auto& [a, b, c, d] = matrix.rows;
    return { ( a * vector ).Sum(), ( b * vector ).Sum(), ( c * vector ).Sum(), ( d * vector ).Sum() };
}

/// A matrix in double precision, for what compares one frame with the next.
struct PreciseMatrix
{
    std::array<std::array<double, 4>, 4> rows{};

    PreciseMatrix() = default;
    explicit PreciseMatrix( const Math::Matrix4& matrix );

    Math::Matrix4 Narrowed() const;

    /// The identity where there is none.
    PreciseMatrix Inverse() const;

    PreciseMatrix operator*( const PreciseMatrix& right ) const;
};

inline Math::Matrix4 Inverted( const Math::Matrix4& matrix )
{
    return PreciseMatrix( matrix ).Inverse().Narrowed();
}

} // namespace Vorl
