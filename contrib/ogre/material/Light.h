#pragma once

#include <cstdint>

#include <vorl/math/Transform.h>
#include <vorl/math/Vector4.h>

namespace Vorl
{

enum class LightType : std::int32_t
{
    Point = 0,
    Spot = 1,
    Directional = 2
};

/// A light as it is in one frame: what the scene finds for a camera, and what shaders are told of it.
struct Light
{
    std::int32_t index = -1;
    bool isActive = true;
    Math::Vector3 position;
    Math::Quaternion orientation;
    Math::Vector3 direction{ 1, 0, 0 };
    Math::Vector4 colour{ 1 }; ///< the fourth is its power
    float range = 0;
    float size = 0.01f;
    float attenuationBias = 0; ///< added to the range where the falloff is computed
    float outerAngle = 0;      ///< of a spot, in radians
    float spotScale = 1; ///< cos( angle ) * spotScale + spotOffset goes from 0 to 1 across a spot's edge
    float spotOffset = 0;
    LightType type = LightType::Point;
    bool isShadowCaster = false;
    Math::Transform transform;

    /// It shines where things there look.
    void Place( const Math::Transform& place )
    {
        transform = place;
        position = place.position;
        orientation = place.GetGaze();
        direction = place.GetForward();
    }
};

} // namespace Vorl
