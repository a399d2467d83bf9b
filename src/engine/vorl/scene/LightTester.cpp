#include <vorl/scene/LightTester.h>

#include <algorithm>

#include <vorl/component/BoundsComponent.h>
#include <vorl/component/CameraControllers.h>

namespace Vorl
{

namespace
{

/// A perspective view cannot open much wider; in radians.
constexpr float cWidestView = 3;
/// The part of a spot's range in which nothing throws a shadow.
constexpr float cNearPartOfRange = 0.005f;
/// Room around what a directional light looks at, so that flat things have a volume too.
constexpr float cMargin = 0.01f;
/// What stands farther towards a directional light than this from what is seen throws no shadow on it. Else one thing
/// that is parked far away would take all depth from the others.
constexpr float cLongestShadow = 10'000;

CameraView LookAlong( const Light& light )
{
    return { .position = light.position, .orientation = light.orientation * GetCameraNodeCorrection() };
}

} // namespace

Optional<CameraView> LightTester::TestSpotLight( const CameraSceneInfo&, const Light& light ) const
{
    if ( !( light.range > 0 && light.outerAngle > 0 ) )
        return {};
    CameraView view = LookAlong( light );
    view.fovY = std::min( 2 * light.outerAngle, cWidestView );
    view.nearClip = light.range * cNearPartOfRange;
    view.farClip = light.range;
    return view;
}

Optional<CameraView> LightTester::TestDirectionalLight(
    const CameraSceneInfo& camera, const Light& light, const Math::Aabb& sceneBounds ) const
{
    if ( camera.shadowCasterBounds.IsEmpty() )
        return {};
    CameraView view = LookAlong( light );

    // In the space of the view, where the light comes from +Z.
    const Math::Transform toView{ view.orientation.Conjugate() };
    const Math::Aabb casters = TransformAabb( camera.shadowCasterBounds, toView );
    Math::Aabb scene = TransformAabb( sceneBounds, toView ), seen;
    scene.Merge( casters );
    for ( const Math::Vector3& corner : GetCorners( camera.view.GetFrustum() ) )
        seen.Merge( toView.TransformPoint( corner ) );

    // What stands beside the camera's view throws no shadow into it, and none is seen behind it.
    Math::Vector3 min = Max( casters.GetMin(), seen.GetMin() ), max = Min( casters.GetMax(), seen.GetMax() );
    min.z = std::max( scene.GetMin().z, seen.GetMin().z );
    max.z = std::min( scene.GetMax().z, max.z + cLongestShadow );
    const Math::Aabb shown =
        Math::Aabb::FromCorners( min - Math::Vector3( cMargin ), max + Math::Vector3( cMargin ) );
    if ( shown.IsEmpty() )
        return {};

    view.isOrthographic = true;
    view.orthoHeight = 2 * shown.halfExtents.y;
    view.aspectRatio = shown.halfExtents.x / shown.halfExtents.y;
    view.nearClip = 1;
    view.farClip = view.nearClip + 2 * shown.halfExtents.z;
    view.position = RotateVector(
        view.orientation, { shown.center.x, shown.center.y, shown.GetMax().z + view.nearClip } );
    return view;
}

} // namespace Vorl
