#include <vorl/scene/CameraBlending.h>

#include <algorithm>
#include <cmath>
#include <functional>

namespace Vorl
{

namespace
{

/// Among things in the order of their lights, the one of the same light; or null.
template<class Item, class GetLight>
const Item* FindSameLight( const Vector<Item>& items, const Light& light, GetLight getLight )
{
    const auto found = std::ranges::lower_bound( items, light, &IsLightBefore, getLight );
    return found != items.end() && !IsLightBefore( light, std::invoke( getLight, *found ) ) ? &*found
                                                                                            : nullptr;
}

void BlendLight( const CameraSceneInfo& olderCamera, Light& light, float weight )
{
    const Light* const older = FindSameLight( olderCamera.lights, light, std::identity() );
    if ( !older )
        return;
    light.Place( Math::Transform::Blend( older->transform, light.transform, weight ) );
    light.colour = older->colour * ( 1 - weight ) + light.colour * weight;
    for ( const auto number : { &Light::range, &Light::size, &Light::attenuationBias, &Light::outerAngle,
              &Light::spotScale, &Light::spotOffset } )
        light.*number = std::lerp( older->*number, light.*number, weight );
}

} // namespace

void BlendCamera( const CameraSceneInfo& older, CameraSceneInfo& camera, float weight )
{
    const bool hasJumped =
        camera.isChanged || camera.entity != older.entity || camera.cameraBit != older.cameraBit;
    if ( !hasJumped )
        camera.view = CameraView::Blend( older.view, camera.view, weight );
    for ( Light& light : camera.lights )
        BlendLight( older, light, weight );
    for ( ShadowCameraSceneInfo& shadow : camera.shadowViews )
    {
        const auto* const before =
            FindSameLight( older.shadowViews, shadow.light, &ShadowCameraSceneInfo::light );
        BlendLight( older, shadow.light, weight );
        // The view of a directional light goes with the camera.
        if ( before && before->isPlaced && shadow.isPlaced &&
             !( hasJumped && shadow.light.type == LightType::Directional ) )
            shadow.view = CameraView::Blend( before->view, shadow.view, weight );
    }
}

} // namespace Vorl
