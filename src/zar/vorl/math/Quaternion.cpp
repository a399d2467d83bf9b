#include <vorl/math/Quaternion.h>

#include <vorl/report/Report.h>

namespace Vorl::Math
{

Quaternion Quaternion::FromAxis( const Vector3& axis, Radian angle )
{
    const float half = angle.radian * 0.5f;
    return { std::cos( half ), axis * std::sin( half ) };
}

Quaternion Quaternion::FromRotationMatrix( const Matrix3& matrix )
{
    const auto& [row0, row1, row2] = matrix.rows;
    const float trace = row0.x + row1.y + row2.z;
    if ( trace > 0 )
    {
        const float scale = 0.5f / std::sqrt( trace + 1 );
        return { scale * ( trace + 1 ), ( row2.y - row1.z ) * scale, ( row0.z - row2.x ) * scale,
            ( row1.x - row0.y ) * scale };
    }
    // The largest of the diagonal keeps the root away from 0.
    if ( row0.x > row1.y && row0.x > row2.z )
    {
        const float square = row0.x - row1.y - row2.z + 1;
        const float scale = 0.5f / std::sqrt( square );
        return { ( row2.y - row1.z ) * scale, scale * square, ( row0.y + row1.x ) * scale,
            ( row0.z + row2.x ) * scale };
    }
    if ( row1.y > row2.z )
    {
        const float square = row1.y - row0.x - row2.z + 1;
        const float scale = 0.5f / std::sqrt( square );
        return { ( row0.z - row2.x ) * scale, ( row0.y + row1.x ) * scale, scale * square,
            ( row1.z + row2.y ) * scale };
    }
    const float square = row2.z - row0.x - row1.y + 1;
    const float scale = 0.5f / std::sqrt( square );
    return { ( row1.x - row0.y ) * scale, ( row0.z + row2.x ) * scale, ( row1.z + row2.y ) * scale,
        scale * square };
}

Quaternion Quaternion::FromDirection( const Vector3& direction )
{
    const Vector3 front = direction.Normalized();
    if ( front.Length() <= cLengthEpsilon )
    {
        Assert( "A direction of length 0 has no orientation" );
        return {};
    }
    const Vector3 side( front.z, 0, -front.x );
    // Straight up and down every side is horizontal.
    const Vector3 y = side.Length() > cLengthEpsilon ? side.Normalized() : Perpendicular( front );
    return FromRotationMatrix( Matrix3::FromColumns( front, y, Cross( front, y ).Normalized() ) );
}

Quaternion Quaternion::Slerp( const Quaternion& from, const Quaternion& to, float t, bool shortestPath )
{
    float cosine = Dot( from, to );
    Quaternion target = to;
    if ( cosine < 0 && shortestPath )
    {
        cosine = -cosine;
        target = -to;
    }
    if ( std::abs( cosine ) >= 0.99999988f )
    {
        // Half-way between a rotation and its negative nothing is left to normalise.
        const Quaternion blend = from * ( 1 - t ) + target * t;
        return blend.Length() > cLengthEpsilon ? blend.Normalized() : from;
    }
    const float sine = std::sqrt( 1 - cosine * cosine );
    const float angle = std::atan2( sine, cosine );
    return from * ( std::sin( ( 1 - t ) * angle ) / sine ) + target * ( std::sin( t * angle ) / sine );
}

Matrix3 Quaternion::ToRotationMatrix() const
{
    return { { { 1 - 2 * ( y * y + z * z ), 2 * ( x * y - w * z ), 2 * ( x * z + w * y ) },
        { 2 * ( x * y + w * z ), 1 - 2 * ( x * x + z * z ), 2 * ( y * z - w * x ) },
        { 2 * ( x * z - w * y ), 2 * ( y * z + w * x ), 1 - 2 * ( x * x + y * y ) } } };
}

} // namespace Vorl::Math
