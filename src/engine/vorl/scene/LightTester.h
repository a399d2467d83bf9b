#pragma once

#include <vorl/scene/CameraSceneInfo.h>

namespace Vorl
{

/// Places the view from which a light's shadows are drawn for a camera, or says that it has nothing to shade there.
/// It is asked by several threads at once.
class LightTester
{
public:
    virtual ~LightTester() = default;

    /// The view through the light's cone.
    virtual Optional<CameraView> TestSpotLight( const CameraSceneInfo& camera, const Light& light ) const;

    /// A view along the light on the shadow casters that the camera sees, which begins far enough back for all else
    /// in `sceneBounds` that throws shadows on them from up to 10 km away.
    virtual Optional<CameraView> TestDirectionalLight(
        const CameraSceneInfo& camera, const Light& light, const Math::Aabb& sceneBounds ) const;
};

} // namespace Vorl
