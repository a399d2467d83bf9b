#pragma once

#include <vorl/math/Matrix3.h>
#include <vorl/math/Radian.h>

namespace Vorl::Math
{

/// A rotation. `a * b` turns by b first and by a then.
struct Quaternion : LinearOperations<Quaternion>
{
    float w = 1;
    float x = 0;
    float y = 0;
    float z = 0;

    constexpr Quaternion() = default;

    constexpr Quaternion( float newW, float newX, float newY, float newZ )
        : w( newW )
        , x( newX )
        , y( newY )
        , z( newZ )
    {
    }

    constexpr Quaternion( float newW, const Vector3& vector )
        : Quaternion( newW, vector.x, vector.y, vector.z )
    {
    }

    /// The rotation about an axis of length 1.
    static Quaternion FromAxis( const Vector3& axis, Radian angle );

    /// The rotation that a rotation matrix makes.
    static Quaternion FromRotationMatrix( const Matrix3& matrix );

    /// The rotation that turns the X axis along a direction and keeps Y horizontal, so that Z points up for a
    /// horizontal direction. Transform::LookAlong keeps Y up instead.
    static Quaternion FromDirection( const Vector3& direction );

    /// The rotation at `t` of the even turn from one to another, the short way round if wanted.
    static Quaternion Slerp(
        const Quaternion& from, const Quaternion& to, float t, bool shortestPath = true );

    Matrix3 ToRotationMatrix() const;

    /// Turns further about an axis of the rotated space.
    void RotateDegrees( const Vector3& axis, float degrees )
    {
        *this = *this * FromAxis( axis, Degree{ degrees } );
    }

    /// The vector part.
    constexpr Vector3 Vector() const { return { x, y, z }; }

    /// The opposite rotation.
    constexpr Quaternion Conjugate() const { return { w, -x, -y, -z }; }

    constexpr Quaternion operator*( const Quaternion& other ) const
    {
        return { w * other.w - x * other.x - y * other.y - z * other.z,
            w * other.x + x * other.w + y * other.z - z * other.y,
            w * other.y + y * other.w + z * other.x - x * other.z,
            w * other.z + z * other.w + x * other.y - y * other.x };
    }

    template<class Operation>
    static constexpr Quaternion Zip( const Quaternion& a, const Quaternion& b, Operation operation )
    {
        return { operation( a.w, b.w ), operation( a.x, b.x ), operation( a.y, b.y ), operation( a.z, b.z ) };
    }

    constexpr float Sum() const { return w + x + y + z; }

    constexpr bool operator==( const Quaternion& ) const = default;
};

/// The vector turned by the rotation: q v q* written out. A quaternion of another length than 1 scales too.
constexpr Vector3 RotateVector( const Quaternion& rotation, const Vector3& vector )
{
    const Vector3 axis = rotation.Vector();
    return vector * ( rotation.w * rotation.w - Dot( axis, axis ) ) + axis * ( 2 * Dot( axis, vector ) ) +
           Cross( axis, vector ) * ( 2 * rotation.w );
}

} // namespace Vorl::Math
