#include <vorl/scene/LightComponent.h>

#include <algorithm>
#include <numbers>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/math/Cone.h>
#include <vorl/reflection/Attribute.h>
#include <vorl/reflection/Explain.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/AfterLoading.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void LightComponent::FillLight( const Math::Transform& transform, Light& light ) const
{
    const bool isDirectional = desc.type == LightType::Directional;
    const Math::Vector3 sizes = Max( transform.scale, -transform.scale ); // a mirrored lamp shines as far
    const float scale = isDirectional ? 1 : std::max( { sizes.x, sizes.y, sizes.z } );
    light.index = std::int32_t( entity.GetId() );
    light.isActive = desc.isActive;
    light.Place( transform );
    light.colour = desc.color * std::max( desc.factor, 0.0f ); // the last step of a fade may lead below
    light.range = desc.range * scale;
    light.size = desc.size * scale;
    light.attenuationBias = desc.attenuationBias;
    light.isShadowCaster = desc.isShadowCaster;
    light.type = isDirectional || desc.type == LightType::Spot ? desc.type : LightType::Point;
    if ( light.type != LightType::Spot )
        return;
    constexpr float cSharpestEdge = 0.001f;
    light.outerAngle = Math::Radian( desc.spotOuterAngle ).radian;
    const float inner = std::cos( Math::Radian( desc.spotInnerAngle ).radian ),
                outer = std::cos( light.outerAngle );
    light.spotScale = 1 / std::max( inner - outer, cSharpestEdge );
    light.spotOffset = -light.spotScale * outer;
}

bool CanReach( const Light& light, const Math::Frustum& frustum )
{
    if ( light.type == LightType::Directional )
        return true;
    if ( light.type == LightType::Point ||
         light.outerAngle >= std::numbers::pi_v<float> / 2 ) // no cone is that wide
        return frustum.CanSee( Math::Sphere{ light.range, light.position } );
    return frustum.CanSee(
        Math::Cone( light.position, light.direction * light.range, Math::Radian( 2 * light.outerAngle ) )
            .GetBounds() );
}

static void TellIfDark( const LightDesc& light )
{
    if ( light.type != LightType::Directional && light.range <= 0 && IsLoggingEnabled() )
        LogWithLocation( "A point or spot light without `light_range` shines on nothing" );
}

void LightDesc::Describe( TypeBuilder<LightDesc>& type )
{
    Explain( type, "It shines along X." );
    static constexpr int cPoint = int( LightType::Point ), cSpot = int( LightType::Spot );
    static constexpr int cDirectional = int( LightType::Directional );
    const auto unlessDirectional = []( auto field )
    { field.template Attribute<VisibleIfNotEqualAttribute>( "type", cDirectional ); };
    const auto forSpots = []( auto field )
    { field.template Attribute<VisibleIfEqualAttribute>( "type", cSpot ); };

    type.Field( "light_color", &LightDesc::color ).Attribute<SemanticAttribute>( 2 );
    type.Field( "light_size", &LightDesc::size ).Attribute<DescriptionAttribute>( "of what shines" );
    unlessDirectional(
        type.Field( "light_range", &LightDesc::range )
            .Attribute<DescriptionAttribute>( "how far it reaches; a point or spot light needs one" ) );
    unlessDirectional( type.Field( "attenuation_bias", &LightDesc::attenuationBias ) );
    unlessDirectional( type.Field( "is_active", &LightDesc::isActive ) );
    type.Field( "camera_visibility_mask", &LightDesc::cameraVisibilityMask )
        .Attribute<HiddenFieldAttribute>();
    forSpots( type.Field( "spotlight_inner_angle", &LightDesc::spotInnerAngle ) );
    forSpots( type.Field( "spotlight_outer_angle", &LightDesc::spotOuterAngle ) );
    type.FieldAs<int>( "type", &LightDesc::type )
        .Attribute<EnumAttribute>( Vector<EnumEntry>{
            { "Point", cPoint }, { "Directional", cDirectional }, { "Spot light", cSpot } } );
    type.Field( "is_shadow_caster", &LightDesc::isShadowCaster );
    type.Field( "light_factor", &LightDesc::factor )
        .Attribute<DescriptionAttribute>( "brightness; affectors change it" );
    type.Serializer<&SerializeFieldsAndThen<LightDesc, &TellIfDark>>();
}

void LightComponent::Describe( TypeBuilder<LightComponent>& type )
{
    type.Field( "desc", &LightComponent::desc );
    type.RestIsRunTime();
}

static const bool s_filed =
    FileTypes<LightDesc>() && FileComponents<DescribedComponentManager<LightComponent, LightDesc>>();

} // namespace Vorl
