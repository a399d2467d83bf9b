#include <vorl/scene/CameraView.h>

#include <cmath>

#include <contrib/ogre/material/MatrixMath.h>

namespace Vorl
{

namespace
{

/// What stands for a far clip of 0.
constexpr float cFarthest = 100'000;

float GetFar( const CameraView& view )
{
    return view.farClip != 0 ? view.farClip : cFarthest;
}

Math::Vector3 Intersect( const Math::Plane& a, const Math::Plane& b, const Math::Plane& c )
{
    const Math::Vector3 bc = Cross( b.normal, c.normal );
    return ( bc * a.d + Cross( c.normal, a.normal ) * b.d + Cross( a.normal, b.normal ) * c.d ) /
           -Dot( a.normal, bc );
}

} // namespace

Math::Matrix4 CameraView::GetViewMatrix() const
{
    if ( customViewMatrix )
        return *customViewMatrix;
    const Math::Quaternion back = orientation.Normalized().Conjugate();
    return Math::Matrix4::MakeTransform( back, RotateVector( back, -position ), Math::Vector3( 1 ) );
}

Math::Matrix4 CameraView::GetProjectionMatrix() const
{
    if ( customProjectionMatrix )
        return *customProjectionMatrix;
    const float far = GetFar( *this ), depth = far - nearClip;
    const float y = isOrthographic ? 2 / orthoHeight : 1 / std::tan( fovY / 2 );
    Math::Matrix4 matrix{ { { y / aspectRatio, 0, 0, 0 }, { 0, y, 0, 0 } } };
    matrix.rows[2] = isOrthographic ? Math::Vector4( 0, 0, -2, -far - nearClip ) / depth
                                    : Math::Vector4( 0, 0, -far - nearClip, -2 * far * nearClip ) / depth;
    matrix.rows[3] = isOrthographic ? Math::Vector4( 0, 0, 0, 1 ) : Math::Vector4( 0, 0, -1, 0 );
    return matrix;
}

Math::Frustum CameraView::GetFrustum() const
{
    const auto [x, y, z, w] = GetProjectionMatrix().rows;
    Math::Vector4 planes[Math::Frustum::PLANE_COUNT] = { w + z, w - z, w + x, w - x, w - y, w + y };
    if ( !customProjectionMatrix ) // a matrix of floats says little about its far end
    {
        planes[PLANE_NEAR] = { 0, 0, -1, -nearClip };
        planes[PLANE_FAR] = { 0, 0, 1, GetFar( *this ) };
    }
    const Math::Matrix4 toWorld = Transposed( GetViewMatrix() );
    Math::Frustum frustum;
    for ( unsigned i = 0; i < Math::Frustum::PLANE_COUNT; ++i )
    {
        const Math::Vector4 plane = Transformed( toWorld, planes[i] );
        const Math::Vector3 normal( plane.x, plane.y, plane.z );
        const float length = normal.Length();
        frustum.planes[i] =
            length > 0 ? Math::Plane{ normal / length, plane.w / length } : Math::Plane{ normal, plane.w };
    }
    return frustum;
}

CameraView CameraView::Blend( const CameraView& older, const CameraView& newer, float weight )
{
    CameraView view = newer;
    if ( older.isOrthographic != newer.isOrthographic )
        return view;
    const Math::Transform place = Math::Transform::Blend(
        { older.orientation, older.position }, { newer.orientation, newer.position }, weight );
    view.position = place.position;
    view.orientation = place.orientation;
    for ( const auto number :
        { &CameraView::fovY, &CameraView::nearClip, &CameraView::orthoHeight, &CameraView::aspectRatio } )
        view.*number = std::lerp( older.*number, newer.*number, weight );
    if ( older.farClip != 0 && newer.farClip != 0 )
        view.farClip = std::lerp( older.farClip, newer.farClip, weight );
    return view;
}

std::array<Math::Vector3, 8> GetCorners( const Math::Frustum& frustum )
{
    constexpr std::pair<FrustumPlane, FrustumPlane> cEdges[] = { { PLANE_TOP, PLANE_RIGHT },
        { PLANE_TOP, PLANE_LEFT }, { PLANE_BOTTOM, PLANE_LEFT }, { PLANE_BOTTOM, PLANE_RIGHT } };
    std::array<Math::Vector3, 8> corners;
    auto corner = corners.begin();
    for ( const FrustumPlane end : { PLANE_NEAR, PLANE_FAR } )
        for ( const auto& [across, side] : cEdges )
            *corner++ = Intersect( frustum.planes[end], frustum.planes[across], frustum.planes[side] );
    return corners;
}

} // namespace Vorl
