#pragma once

#include <bit>
#include <cstdint>

#include <vorl/math/Quaternion.h>

namespace Vorl::Math
{

/// Whether a space of that scale is a mirror image of others along some axis.
constexpr bool IsMirrored( const Vector3& scale )
{
    // One test for the three signs: each bone of each skeleton comes here in each frame, and few are mirrored.
    const auto getBits = []( float size ) { return std::bit_cast<std::int32_t>( size ); };
    return ( getBits( scale.x ) | getBits( scale.y ) | getBits( scale.z ) ) < 0;
}

/// What a rotation is in a space of that scale, whose negative signs mirror it. To apply it again undoes it.
constexpr Quaternion Mirror( const Quaternion& rotation, const Vector3& scale )
{
    const Vector3 signs( scale.x < 0 ? -1 : 1, scale.y < 0 ? -1 : 1, scale.z < 0 ? -1 : 1 );
    return { rotation.w, rotation.Vector() * signs * ( signs.x * signs.y * signs.z ) };
}

/// Where something is, how it is turned and how large it is: points are scaled, then turned, then moved.
struct Transform
{
    Quaternion orientation;
    Vector3 position;
    Vector3 scale{ 1 };

    constexpr bool operator==( const Transform& ) const = default;

    /// The child's transform, given in the parent's space, as seen from outside the parent.
    static constexpr Transform Combine( const Transform& parent, const Transform& child )
    {
        if ( IsMirrored( parent.scale ) ) [[unlikely]]
            return CombineMirrored( parent, child );
        return { parent.orientation * child.orientation, parent.TransformPoint( child.position ),
            parent.scale * child.scale };
    }

    /// The transform that Combine brings back to `world` under the parent. Along an axis on which the parent
    /// has the scale 0 there is none: that is reported, and the axis kept as in the world.
    static Transform ToLocal( const Transform& parent, const Transform& world );

    /// The transform that Combine undoes another with: Combine( t.Inverse(), t ) is the identity.
    Transform Inverse() const;

    /// The transform at `t` between two; the orientation goes the short way round.
    static Transform Blend( const Transform& from, const Transform& to, float t );

    constexpr Vector3 TransformPoint( const Vector3& point ) const
    {
        return position + RotateVector( orientation, scale * point );
    }

    /// A point in the space of this position and orientation; the scale plays no part.
    constexpr Vector3 InverseTransformPoint( const Vector3& point ) const
    {
        return RotateVector( orientation.Conjugate(), point - position );
    }

    /// How something here looks: along the X axis of this rotation, with its head along Y, as lights, cameras and
    /// ears do. That is the orientation, but where the scale mirrors one of both axes, half a turn about the other
    /// is added.
    constexpr Quaternion GetGaze() const
    {
        constexpr Quaternion cHalfTurnAboutX( 0, 1, 0, 0 ), cHalfTurnAboutY( 0, 0, 1, 0 );
        const Quaternion ahead = scale.x < 0 ? orientation * cHalfTurnAboutY : orientation;
        return scale.y < 0 ? ahead * cHalfTurnAboutX : ahead;
    }

    /// Where it looks.
    constexpr Vector3 GetForward() const { return RotateVector( GetGaze(), { 1, 0, 0 } ); }

    /// Turns the X axis along a direction and the Y axis as far towards `up` as that allows, whatever the scale.
    /// A direction of length 0 is reported and changes nothing.
    void LookAlong( const Vector3& direction, const Vector3& up = { 0, 1, 0 } );

    /// LookAlong for what is to look there: the X axis gets the opposite direction where the scale mirrors it.
    void SetForward( const Vector3& direction, const Vector3& up = { 0, 1, 0 } )
    {
        LookAlong( scale.x < 0 ? -direction : direction, up );
    }

private:
    static Transform CombineMirrored( const Transform& parent, const Transform& child );
};

} // namespace Vorl::Math
