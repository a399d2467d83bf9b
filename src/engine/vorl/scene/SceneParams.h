#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/math/Vector4.h>
#include <vorl/reflection/SelfAwareType.h>

/// The look of a scene, in blocks that shaders get as shared constants. See SceneParamsComponent.
namespace Vorl
{

struct ToneMappingParams : SelfAware<ToneMappingParams>
{
    Math::Vector4 curve{ 1, 1, 1, 0.8f }; ///< not stored
    bool enabled = true;

    static void Describe( TypeBuilder<ToneMappingParams>& type );
};

struct BloomParams : SelfAware<BloomParams>
{
    float min_exposure = 0;
    float max_exposure = 0.5f;
    float scale = 1;
    float threshold = 0.25f;

    static void Describe( TypeBuilder<BloomParams>& type );
};

struct PostParams : SelfAware<PostParams>
{
    Math::Vector4 values{ 0, 0, 1, 0 }; ///< not stored

    static void Describe( TypeBuilder<PostParams>& type );
};

struct FogParams : SelfAware<FogParams>
{
    float density = 0;
    float start = 100;
    float end = 100;
    Math::Vector4 color{ 0, 0, 0, 1 };

    static void Describe( TypeBuilder<FogParams>& type );
};

struct SkyboxParams : SelfAware<SkyboxParams>
{
    UtfString environment = "materials/textures/skybox/default_skybox_env.dds";
    UtfString diffuse = "materials/textures/skybox/default_skybox_diffuse.dds";
    UtfString specular = "materials/textures/skybox/default_skybox_specular.dds";
    float diffuse_intensity = 1;
    float specular_intensity = 1;
    float sun_roll = 0;
    float sun_yaw = 0;

    static void Describe( TypeBuilder<SkyboxParams>& type );
};

struct SkyboxProceduralParams : SelfAware<SkyboxProceduralParams>
{
    float time = 0;
    float clouds = 0;
    float sun_size = 1;
    float sun_convergence = 0.5f;
    float atmosphere_thickness = 1;
    Math::Vector4 sky_tint_color{ 1 };

    static void Describe( TypeBuilder<SkyboxProceduralParams>& type );
};

struct SSAOParams : SelfAware<SSAOParams>
{
    float angle_bias = 0.2f;
    float sample_length = 0.08f;
    float factor = 5;
    float intensity = 0.7f;

    static void Describe( TypeBuilder<SSAOParams>& type );
};

struct ShadowParams : SelfAware<ShadowParams>
{
    float intensity = 0.7f;
    float penumbra = 0.1f;
    float near = 0.6f;

    static void Describe( TypeBuilder<ShadowParams>& type );
};

struct DebugParams : SelfAware<DebugParams>
{
    int debug_mode = 0; ///< which one ingredient of the picture is shown alone; 0 for the whole

    static void Describe( TypeBuilder<DebugParams>& type );
};

struct SceneParamsDesc
{
    ToneMappingParams toneMapping;
    BloomParams bloom;
    PostParams post;
    FogParams fog;
    SkyboxParams skybox;
    SkyboxProceduralParams proceduralSky;
    SSAOParams ssao;
    ShadowParams shadow;
    DebugParams debug;

    static void Describe( TypeBuilder<SceneParamsDesc>& type );
};

} // namespace Vorl
