#pragma once

#include <algorithm>
#include <cmath>
#include <compare>
#include <limits>

/// The vectors, rotations, poses and boxes that the physics interface speaks in.
///
///     const PxTransform pose{ .p = { 0, 1, 0 } };
///     const PxVec3 inWorld = pose.transform( local );
namespace physx
{

template<class T>
struct PxVector3
{
    T x = 0, y = 0, z = 0;

    template<class U>
    explicit operator PxVector3<U>() const
    {
        return { U( x ), U( y ), U( z ) };
    }

    T& operator[]( int axis ) { return axis == 0 ? x : axis == 1 ? y : z; }

    T operator[]( int axis ) const { return axis == 0 ? x : axis == 1 ? y : z; }

    auto operator<=>( const PxVector3& ) const = default;

    PxVector3 operator-() const { return { -x, -y, -z }; }

    PxVector3 operator+( const PxVector3& v ) const { return { x + v.x, y + v.y, z + v.z }; }

    PxVector3 operator-( const PxVector3& v ) const { return { x - v.x, y - v.y, z - v.z }; }

    PxVector3 operator*( T factor ) const { return { x * factor, y * factor, z * factor }; }

    PxVector3 operator/( T divisor ) const { return { x / divisor, y / divisor, z / divisor }; }

    PxVector3& operator+=( const PxVector3& v ) { return *this = *this + v; }

    PxVector3& operator-=( const PxVector3& v ) { return *this = *this - v; }

    T dot( const PxVector3& v ) const { return x * v.x + y * v.y + z * v.z; }

    PxVector3 cross( const PxVector3& v ) const
    {
        return { y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x };
    }

    T magnitudeSquared() const { return dot( *this ); }

    T magnitude() const { return std::sqrt( magnitudeSquared() ); }

    bool isZero() const { return x == 0 && y == 0 && z == 0; }

    bool isFinite() const { return std::isfinite( x ) && std::isfinite( y ) && std::isfinite( z ); }

    /// Zero stays zero.
    PxVector3 getNormalized() const
    {
        const T length = magnitude();
        return length > 0 ? *this / length : PxVector3();
    }

    // Axis by axis.
    PxVector3 multiply( const PxVector3& v ) const { return { x * v.x, y * v.y, z * v.z }; }

    PxVector3 divide( const PxVector3& v ) const { return { x / v.x, y / v.y, z / v.z }; }

    PxVector3 minimum( const PxVector3& v ) const
    {
        return { std::min( x, v.x ), std::min( y, v.y ), std::min( z, v.z ) };
    }

    PxVector3 maximum( const PxVector3& v ) const
    {
        return { std::max( x, v.x ), std::max( y, v.y ), std::max( z, v.z ) };
    }

    PxVector3 abs() const { return { std::abs( x ), std::abs( y ), std::abs( z ) }; }

    T minElement() const { return std::min( { x, y, z } ); }

    T maxElement() const { return std::max( { x, y, z } ); }
};

using PxVec3 = PxVector3<float>;

/// A rotation; of unit length.
struct PxQuat
{
    float x = 0, y = 0, z = 0, w = 1;

    bool operator==( const PxQuat& ) const = default;

    PxQuat operator*( const PxQuat& q ) const
    {
        return { w * q.x + x * q.w + y * q.z - z * q.y, w * q.y + y * q.w + z * q.x - x * q.z,
            w * q.z + z * q.w + x * q.y - y * q.x, w * q.w - x * q.x - y * q.y - z * q.z };
    }

    float dot( const PxQuat& q ) const { return x * q.x + y * q.y + z * q.z + w * q.w; }

    PxQuat getConjugate() const { return { -x, -y, -z, w }; }

    PxQuat getNormalized() const
    {
        const float length = std::sqrt( dot( *this ) );
        return { x / length, y / length, z / length, w / length };
    }

    PxVec3 rotate( const PxVec3& v ) const
    {
        const PxVec3 axis{ x, y, z }, turn = axis.cross( v ) * 2;
        return v + turn * w + axis.cross( turn );
    }

    PxVec3 rotateInv( const PxVec3& v ) const { return getConjugate().rotate( v ); }
};

/// A rotation, and then a move.
struct PxTransform
{
    PxVec3 p;
    PxQuat q;

    bool operator==( const PxTransform& ) const = default;

    PxTransform operator*( const PxTransform& child ) const { return { transform( child.p ), q * child.q }; }

    PxVec3 transform( const PxVec3& v ) const { return q.rotate( v ) + p; }

    PxVec3 transformInv( const PxVec3& v ) const { return q.rotateInv( v - p ); }

    PxTransform getInverse() const { return { q.rotateInv( -p ), q.getConjugate() }; }

    bool isValid() const { return p.isFinite() && std::abs( q.dot( q ) - 1 ) < 1e-2f; }
};

/// The pose at `share` (0 to 1) of the short way from one to the other.
inline PxTransform interpolate( const PxTransform& from, const PxTransform& to, float share )
{
    const float a = 1 - share, b = from.q.dot( to.q ) < 0 ? -share : share;
    const PxQuat q{ from.q.x * a + to.q.x * b, from.q.y * a + to.q.y * b, from.q.z * a + to.q.z * b,
        from.q.w * a + to.q.w * b };
    return { from.p + ( to.p - from.p ) * share, q.getNormalized() };
}

/// How far planes reach, and rays, sweeps and dynamic actors at most.
constexpr float PxMaxExtent = 1e6f;

/// A box along the axes; empty at first.
struct PxBounds3
{
    static constexpr float cFar = std::numeric_limits<float>::max();

    PxVec3 minimum{ cFar, cFar, cFar };
    PxVec3 maximum{ -cFar, -cFar, -cFar };

    static PxBounds3 centerExtents( const PxVec3& center, const PxVec3& extents )
    {
        return { center - extents, center + extents };
    }

    PxVec3 getCenter() const { return ( minimum + maximum ) * 0.5f; }

    PxVec3 getExtents() const { return ( maximum - minimum ) * 0.5f; }

    void include( const PxVec3& point ) { include( PxBounds3{ point, point } ); }

    void include( const PxBounds3& other )
    {
        *this = { minimum.minimum( other.minimum ), maximum.maximum( other.maximum ) };
    }

    bool intersects( const PxBounds3& other ) const
    {
        return minimum.x <= other.maximum.x && other.minimum.x <= maximum.x && minimum.y <= other.maximum.y &&
               other.minimum.y <= maximum.y && minimum.z <= other.maximum.z && other.minimum.z <= maximum.z;
    }

    PxBounds3 fattened( float by ) const
    {
        return { minimum - PxVec3{ by, by, by }, maximum + PxVec3{ by, by, by } };
    }

    /// All that the box passes through on this way.
    PxBounds3 swept( const PxVec3& way ) const
    {
        return { minimum + way.minimum( {} ), maximum + way.maximum( {} ) };
    }

    PxBounds3 scaled( const PxVec3& scale ) const
    {
        const PxVec3 a = minimum.multiply( scale ), b = maximum.multiply( scale );
        return { a.minimum( b ), a.maximum( b ) };
    }

    PxBounds3 transformed( const PxTransform& pose ) const
    {
        const PxVec3 half = getExtents();
        return centerExtents( pose.transform( getCenter() ), pose.q.rotate( { half.x, 0, 0 } ).abs() +
                                                                 pose.q.rotate( { 0, half.y, 0 } ).abs() +
                                                                 pose.q.rotate( { 0, 0, half.z } ).abs() );
    }
};

} // namespace physx
