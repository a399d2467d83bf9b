#pragma once

#include <contrib/ogre/material/Light.h>
#include <vorl/entity/Entity.h>
#include <vorl/math/Frustum.h>
#include <vorl/scene/SharedValue.h>

namespace Vorl
{

struct LightDesc
{
    LightType type = LightType::Directional;
    Math::Vector4 color{ 1 };
    float size = 0.01f; ///< of what shines; like the range it grows with the entity's scale
    float factor = 1;   ///< of the colour
    float range = 0;
    float attenuationBias = 0;
    std::uint32_t cameraVisibilityMask = ~0u;
    Math::Degree spotInnerAngle{ 30 }; ///< from the axis
    Math::Degree spotOuterAngle{ 60 };
    bool isShadowCaster = false;
    bool isActive = true;

    static void Describe( TypeBuilder<LightDesc>& type );
};

/// Lets an entity with a transform shine, along its X axis.
///
///     world.AddComponent( lamp, LightComponent{ { .type = LightType::Spot, .range = 10, .isShadowCaster = true } } );
struct LightComponent
{
    LightDesc desc;
    Entity entity; ///< its own, from its first synchronisation on
    SharedValue<std::uint32_t> visibleCameras =
        0; ///< the bits of those whose view it reached in the last frame

    /// The light as it is at that place.
    void FillLight( const Math::Transform& transform, Light& light ) const;

    void Unpack( const LightDesc& description ) { desc = description; }

    void Pack( LightDesc& description ) const { description = desc; }

    static void Describe( TypeBuilder<LightComponent>& type );
};

/// Whether a light may shine into a frustum.
bool CanReach( const Light& light, const Math::Frustum& frustum );

} // namespace Vorl
