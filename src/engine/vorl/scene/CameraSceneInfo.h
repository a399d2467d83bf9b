#pragma once

#include <contrib/ogre/material/Light.h>
#include <vorl/base/IdString.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/entity/Entity.h>
#include <vorl/scene/CameraView.h>
#include <vorl/scene/RenderableType.h>

/// What a camera sees, as plain values: once in each logic state, and blended in each render frame.
namespace Vorl
{

class SynchronizableRenderable;
struct FrameNode;

/// One thing in a view.
struct VisibleRecord
{
    SynchronizableRenderable* renderable;
    const FrameNode* node; ///< the prepared one in a render frame; null in a logic state
    RenderableType type;
};

struct GraphicsCamera
{
    UtfString name;
    IdString nameId;
    IdString viewId;             ///< by which the program says how it is drawn
    std::uint32_t cameraBit = 1; ///< it sees what shares a bit with this
    bool isChanged = false;      ///< it has jumped since the state before
    CameraView view;
    Vector<VisibleRecord> visible; ///< in a render frame, ordered by kind
};

/// What throws shadows for one light of one camera. Its `nameId` has no text.
struct ShadowCameraSceneInfo : GraphicsCamera
{
    Light light;
    bool isPlaced =
        false; ///< else it has no view and sees nothing: a point light, or one with nothing to shade

    /// Makes it that of a camera's light.
    void Assign( const GraphicsCamera& camera, const Light& newLight );

private:
    IdString m_cameraName;
};

struct CameraSceneInfo : GraphicsCamera
{
    Entity entity;
    Vector<Light> lights;
    Vector<ShadowCameraSceneInfo> shadowViews; ///< one for each light that casts shadows, in their order
    Math::Aabb shadowCasterBounds;
    bool receivesShadows = true; ///< else the bounds stay empty

    void SortLights();
};

/// The order of a camera's lights: directional ones, then spots, then points; by entity among their like.
bool IsLightBefore( const Light& a, const Light& b );

/// "shadow_spotlight_main" for a spot of the camera "main", "shadow_main" for its other lights.
UtfString ShadowViewName( UtfStringView cameraName, const Light& light );

/// ShadowViewName with the light's entity: "shadow_spotlight_main_3".
UtfString IndexedShadowViewName( UtfStringView cameraName, const Light& light );

/// The camera of a name, or null.
const CameraSceneInfo* FindCameraSceneInfo( const Vector<CameraSceneInfo>& cameras, IdString name );

} // namespace Vorl
