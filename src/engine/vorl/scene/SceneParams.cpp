#include <vorl/scene/SceneParams.h>

#include <vorl/material/Texture.h>
#include <vorl/reflection/Attribute.h>
#include <vorl/resource/ResourceNameRecorder.h>

namespace Vorl
{

namespace
{

void Limit( FieldBuilder<float> field, float min, float max, float step, Optional<double> usual = {} )
{
    field.Attribute<ConstraintWithRangeAttribute>( min, max, step, usual );
}

void OfferTextures( FieldBuilder<UtfString> field, const char* filter )
{
    field.Serializer<&SerializeResourceName<Texture, UtfString>>()
        .Attribute<ItemsSourceAttribute>( GetTypeHash<Texture>() )
        .Attribute<ItemsSourceFilterAttribute>( filter );
}

} // namespace

void ToneMappingParams::Describe( TypeBuilder<ToneMappingParams>& type )
{
    type.Field( "enabled", &ToneMappingParams::enabled );
    type.RestIsRunTime();
}

void BloomParams::Describe( TypeBuilder<BloomParams>& type )
{
    Limit( type.Field( "min_exposure", &BloomParams::min_exposure ), 0, 1, 0.05f );
    Limit( type.Field( "max_exposure", &BloomParams::max_exposure ), 0, 2, 0.05f );
    Limit( type.Field( "scale", &BloomParams::scale ), 0, 2, 0.1f );
    Limit( type.Field( "threshold", &BloomParams::threshold ), 0, 1, 0.05f );
}

void PostParams::Describe( TypeBuilder<PostParams>& type )
{
    type.RestIsRunTime();
}

void FogParams::Describe( TypeBuilder<FogParams>& type )
{
    type.Field( "color", &FogParams::color ).Attribute<SemanticAttribute>( 1 );
    Limit( type.Field( "density", &FogParams::density ), 0, 1, 0.05f );
    type.Field( "start", &FogParams::start );
    type.Field( "end", &FogParams::end );
}

void SkyboxParams::Describe( TypeBuilder<SkyboxParams>& type )
{
    OfferTextures(
        type.Field( "environment", &SkyboxParams::environment ), "materials/textures/skybox/*_env.*" );
    OfferTextures( type.Field( "diffuse", &SkyboxParams::diffuse ), "materials/textures/skybox/*_diffuse.*" );
    OfferTextures(
        type.Field( "specular", &SkyboxParams::specular ), "materials/textures/skybox/*_specular.*" );
    Limit( type.Field( "diffuse_intensity", &SkyboxParams::diffuse_intensity ), 0, 1, 0.05f, 1 );
    Limit( type.Field( "specular_intensity", &SkyboxParams::specular_intensity ), 0, 1, 0.05f, 1 );
    Limit( type.Field( "sun_yaw", &SkyboxParams::sun_yaw ), -80, 80, 0.1f, 0 );
    Limit( type.Field( "sun_roll", &SkyboxParams::sun_roll ), -80, 80, 0.1f, 0 );
}

void SkyboxProceduralParams::Describe( TypeBuilder<SkyboxProceduralParams>& type )
{
    using P = SkyboxProceduralParams;
    Limit( type.Field( "sun_size", &P::sun_size ), 0, 2, 0.05f );
    Limit( type.Field( "sun_convergence", &P::sun_convergence ), 0, 0.95f, 0.05f );
    Limit( type.Field( "atmosphere_thickness", &P::atmosphere_thickness ), 0, 10, 0.05f );
    type.Field( "sky_tint_color", &P::sky_tint_color ).Attribute<SemanticAttribute>( 0 );
    Limit( type.Field( "time", &P::time ), 0, 1, 0.05f );
    Limit( type.Field( "clouds", &P::clouds ), 0, 1, 0.05f );
}

void SSAOParams::Describe( TypeBuilder<SSAOParams>& type )
{
    Limit( type.Field( "angle_bias", &SSAOParams::angle_bias ), 0, 1, 0.05f );
    Limit( type.Field( "sample_length", &SSAOParams::sample_length ), 0.01f, 0.2f, 0.01f );
    Limit( type.Field( "factor", &SSAOParams::factor ), 0, 10, 0.1f );
    Limit( type.Field( "intensity", &SSAOParams::intensity ), 0, 2, 0.05f );
}

void ShadowParams::Describe( TypeBuilder<ShadowParams>& type )
{
    Limit( type.Field( "intensity", &ShadowParams::intensity ), 0, 2, 0.05f );
    Limit( type.Field( "penumbra", &ShadowParams::penumbra ), 0, 1, 0.01f );
    Limit( type.Field( "near", &ShadowParams::near ), 0, 1, 0.01f );
}

void DebugParams::Describe( TypeBuilder<DebugParams>& type )
{
    Vector<EnumEntry> modes;
    for ( const char* name : { "None", "Albedo", "Roughness", "Metalness", "Occlusion", "Normal",
              "Directional", "Specular Env", "Diffuse Env" } )
        modes.push_back( { name, int( modes.size() ) } );
    type.Field( "debug_mode", &DebugParams::debug_mode ).Attribute<EnumAttribute>( modes );
}

void SceneParamsDesc::Describe( TypeBuilder<SceneParamsDesc>& type )
{
    type.Field( "tone_mapping_params", &SceneParamsDesc::toneMapping );
    type.Field( "bloom_params", &SceneParamsDesc::bloom );
    type.Field( "poost_params", &SceneParamsDesc::post ); // so files have it
    type.Field( "fog_params", &SceneParamsDesc::fog );
    type.Field( "skybox_params", &SceneParamsDesc::skybox );
    type.Field( "skybox_procedural_params", &SceneParamsDesc::proceduralSky );
    type.Field( "ssao_params", &SceneParamsDesc::ssao );
    type.Field( "shadow_params", &SceneParamsDesc::shadow );
    type.Field( "debug_params", &SceneParamsDesc::debug );
}

static const bool s_filed = FileTypes<ToneMappingParams, BloomParams, PostParams, FogParams, SkyboxParams,
    SkyboxProceduralParams, SSAOParams, ShadowParams, DebugParams, SceneParamsDesc>();

} // namespace Vorl
