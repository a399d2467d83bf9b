#include <vorl/scene/SceneParamsComponent.h>

#include <contrib/ogre/material/SharedParameters.h>
#include <vorl/material/GpuProgramPlugin.h>
#include <vorl/material/Texture.h>
#include <vorl/reflection/Explain.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

ConfigVariable<bool> g_disableFog( "r_disable_fog", 4, false );
ConfigVariable<UtfString> g_skyboxBrdfTexture(
    "r_skybox_brdf_texture", 4, "materials/textures/skybox/skybox_brdf.dds" );

namespace
{

struct SharedConstant
{
    StringHash set;
    StringHash name;
    Math::Vector4 value; ///< a constant takes as many of the four as it holds
};

/// One of four switches, for the modes from `first` on.
Math::Vector4 SelectMode( int mode, int first )
{
    return { float( mode == first ), float( mode == first + 1 ), float( mode == first + 2 ),
        float( mode == first + 3 ) };
}

void WriteSharedConstants( const SceneParamsDesc& desc )
{
    using V = Math::Vector4;
    const auto& [tone, bloom, post, fog, skybox, sky, ssao, shadow, debug] = desc;
    // A debug view shows its ingredient as it is.
    const bool isDebugView = debug.debug_mode != 0 && FindSharedParameters( "debug_pbr_shared_params" );
    const SharedConstant constants[] = {
        { "debug_pbr_shared_params", "cDebugPBRParams", SelectMode( debug.debug_mode, 5 ) },
        { "debug_pbr_shared_params", "cDebugGbufferParams", SelectMode( debug.debug_mode, 1 ) },
        { "bloom_shared_params", "cBloomParams",
            isDebugView ? V() : V( bloom.min_exposure, bloom.max_exposure, bloom.scale, bloom.threshold ) },
        { "postprocess_shared_params", "cPostParams", isDebugView ? V( 0, 1, 1, 1 ) : post.values },
        { "pbr_shared_params", "cPBREnvParams",
            { skybox.specular_intensity, skybox.diffuse_intensity, shadow.intensity, ssao.intensity } },
        { "shadow_shared_params", "cShadowParams", { shadow.penumbra, shadow.near, shadow.intensity, 1 } },
        { "ssao_shared_params", "cSSAOParams",
            isDebugView ? V() : V( ssao.angle_bias, ssao.sample_length, ssao.factor, 1 ) },
        { "tone_mapping_shared_params", "cToneParams",
            { tone.curve.x, tone.curve.z, tone.curve.y, tone.curve.w } },
        { "tone_mapping_shared_params", "cToneMapping", { float( tone.enabled && !isDebugView ), 0, 0, 0 } },
        { "skybox_procedural_shared_params", "cSkyboxParams",
            { sky.sun_size, sky.sun_convergence, sky.atmosphere_thickness, sky.clouds } },
        { "skybox_procedural_shared_params", "cSkyboxTime", { sky.time, 0, 0, 0 } },
        { "skybox_procedural_shared_params", "cSkyboxClouds", { sky.clouds, 0, 0, 0 } },
        { "skybox_procedural_shared_params", "cSkyTintColor", sky.sky_tint_color },
    };
    for ( const auto& [setName, name, value] : constants )
        if ( const SharedPtr<SharedParameters> set = FindSharedParameters( setName ) )
            set->SetNamedConstant( name, std::array{ value.x, value.y, value.z, value.w } );
}

/// A missing file is reported once, and not at all while nobody has chosen another than the default.
void BindTexture( GraphicsScene& scene, const char* slot, const UtfString& name, const UtfString& defaultName,
    const char* fallback )
{
    ResourceManager& resources = *ResourceManager::Instance();
    const SharedPtr<Texture> texture = resources.LoadOnce<Texture>( IdString( name ), name != defaultName );
    scene.SetGlobalTexture( slot, texture ? texture : resources.Load<Texture>( fallback ) );
}

void BindSkybox( GraphicsScene& scene, const SkyboxParams& sky )
{
    BindTexture( scene, "skybox_brdf", g_skyboxBrdfTexture.Get(), g_skyboxBrdfTexture.DefaultToString(),
        Texture::cErrorName );
    const SkyboxParams defaults;
    const auto bindCube = [&]( const char* slot, UtfString SkyboxParams::*name )
    { BindTexture( scene, slot, sky.*name, defaults.*name, Texture::cErrorCubeName ); };
    bindCube( "skybox_diffuse", &SkyboxParams::diffuse );
    bindCube( "skybox_specular", &SkyboxParams::specular );
    bindCube( "skybox", &SkyboxParams::environment );
}

} // namespace

void UpdateSceneUniformsGraphicsCmd::Execute( GraphicsScene& scene ) const
{
    WriteSharedConstants( desc );

    FogParams fog = desc.fog;
    if ( !isFogEnabled || g_disableFog.Get() )
        fog.density = 0;
    scene.SetFogParams( fog );

    BindSkybox( scene, desc.skybox );
    scene.SetSkybox( desc.skybox );
}

void RefreshSkyboxGraphicsCmd::Execute( GraphicsScene& scene ) const
{
    if ( const Optional<SkyboxParams>& sky = scene.GetSkybox() )
        BindSkybox( scene, *sky );
}

void SceneParamsComponent::RequestSceneUniformsUpdate( GraphicsScene& scene )
{
    const bool isFogSwitchedOff = g_disableFog.Get();
    if ( isDirty || isFogSwitchedOff || m_wasFogSwitchedOff )
        scene.GetCommandBuffer().Emplace<UpdateSceneUniformsGraphicsCmd>( !isFogDisabled, desc );
    isDirty = false;
    m_wasFogSwitchedOff = isFogSwitchedOff;
}

void SceneParamsComponent::Describe( TypeBuilder<SceneParamsComponent>& type )
{
    Explain( type,
        "Numbers and pictures for the programs of materials; by itself it changes nothing. Programs get the "
        "fog as `fog_colour` and `fog_params`, the pictures of the sky by `content_type shared skybox` (or "
        "`skybox_diffuse`, `skybox_specular`, `skybox_brdf`), and the rest from blocks such as "
        "`shared_params bloom_shared_params`, see [Materials](#materials)." );
    type.Field( "scene_params_desc", &SceneParamsComponent::desc );
    type.Field( "is_dirty", &SceneParamsComponent::isDirty ).Flags( FF_RUN_TIME );
    type.Field( "is_fog_disabled", &SceneParamsComponent::isFogDisabled ).Flags( FF_RUN_TIME );
    type.RestIsRunTime();
}

static const bool s_filed = FileComponents<SceneParamsComponent>();

} // namespace Vorl
