#pragma once

#include <array>

#include <vorl/base/Variant.h>
#include <vorl/math/Frustum.h>
#include <vorl/math/Matrix4.h>

namespace Vorl
{

/// The places of the planes in the frustum of a view.
enum FrustumPlane : unsigned
{
    PLANE_NEAR,
    PLANE_FAR,
    PLANE_LEFT,
    PLANE_RIGHT,
    PLANE_TOP,
    PLANE_BOTTOM
};

/// From where something is seen, and through which lens. It looks along its -Z axis, with Y up.
///
///     const Math::Frustum frustum = view.GetFrustum();
///     const bool isSeen = frustum.CanSee( box );
struct CameraView
{
    Math::Vector3 position;
    Math::Quaternion orientation;
    float fovY = 0.785f; ///< in radians
    float nearClip = 0.1f;
    float farClip = 100; ///< 0 for as far as it goes
    float aspectRatio = 1;
    float orthoHeight = 100;
    bool isOrthographic = false;
    Optional<Math::Matrix4> customViewMatrix;
    Optional<Math::Matrix4> customProjectionMatrix;

    Math::Matrix4 GetViewMatrix() const;

    /// To depths from -1 to 1, as the rendering library has it.
    Math::Matrix4 GetProjectionMatrix() const;

    /// In the world, with normals of length 1.
    Math::Frustum GetFrustum() const;

    /// The view on the way between two. What cannot be blended is that of the newer one.
    static CameraView Blend( const CameraView& older, const CameraView& newer, float weight );
};

/// The near corners, then the far ones: top right, top left, bottom left, bottom right.
std::array<Math::Vector3, 8> GetCorners( const Math::Frustum& frustum );

} // namespace Vorl
