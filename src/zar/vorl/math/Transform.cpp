#include <vorl/math/Transform.h>

#include <vorl/report/Report.h>

namespace Vorl::Math
{

namespace
{

/// The scale to divide by: an axis of size 0 is reported and left alone.
Vector3 UsableScale( const Vector3& scale )
{
    VORL_ASSERT( scale.x != 0 && scale.y != 0 && scale.z != 0 );
    const auto usable = []( float size ) { return size != 0 ? size : 1; };
    return { usable( scale.x ), usable( scale.y ), usable( scale.z ) };
}

} // namespace

Transform Transform::CombineMirrored( const Transform& parent, const Transform& child )
{
    return { parent.orientation * Mirror( child.orientation, parent.scale ),
        parent.TransformPoint( child.position ), parent.scale * child.scale };
}

Transform Transform::ToLocal( const Transform& parent, const Transform& world )
{
    const Vector3 scale = UsableScale( parent.scale );
    return { Mirror( ( parent.orientation.Conjugate() * world.orientation ).Normalized(), scale ),
        parent.InverseTransformPoint( world.position ) / scale, world.scale / scale };
}

Transform Transform::Inverse() const
{
    const Vector3 usable = UsableScale( scale );
    const Quaternion back = Mirror( orientation.Conjugate(), usable );
    return { back, RotateVector( back, -( position / usable ) ), Vector3( 1 ) / usable };
}

Transform Transform::Blend( const Transform& from, const Transform& to, float t )
{
    const float turn = Dot( from.orientation, to.orientation ) >= 0 ? t : -t;
    return { ( from.orientation * ( 1 - t ) + to.orientation * turn ).Normalized(),
        from.position * ( 1 - t ) + to.position * t, from.scale * ( 1 - t ) + to.scale * t };
}

void Transform::LookAlong( const Vector3& direction, const Vector3& up )
{
    const Vector3 x = direction.Normalized();
    const Vector3 side = Cross( x, up );
    const Vector3 z = side.Length() < 0.001f ? Perpendicular( x ) : side.Normalized();
    const Matrix3 m = Matrix3::FromColumns( x, Cross( z, x ).Normalized(), z );
    if ( !( m.Determinant() > 0.95f ) )
        return Assert( "m.Determinant( ) > 0.95f" );
    orientation = Quaternion::FromRotationMatrix( m );
}

} // namespace Vorl::Math
