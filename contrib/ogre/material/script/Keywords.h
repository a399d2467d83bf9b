#pragma once

#include <OgreTechnique.h>

#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/material/script/ScriptValues.h>

/// The words by which scripts name the values of enumerations.
namespace Vorl
{

template<>
inline constexpr Keyword<Ogre::CompareFunction> cKeywords<Ogre::CompareFunction>[] = {
    { "always_fail", Ogre::CMPF_ALWAYS_FAIL }, { "always_pass", Ogre::CMPF_ALWAYS_PASS },
    { "less", Ogre::CMPF_LESS }, { "less_equal", Ogre::CMPF_LESS_EQUAL }, { "equal", Ogre::CMPF_EQUAL },
    { "not_equal", Ogre::CMPF_NOT_EQUAL }, { "greater_equal", Ogre::CMPF_GREATER_EQUAL },
    { "greater", Ogre::CMPF_GREATER } };

template<>
inline constexpr Keyword<Ogre::StencilOperation> cKeywords<Ogre::StencilOperation>[] = {
    { "keep", Ogre::SOP_KEEP }, { "zero", Ogre::SOP_ZERO }, { "replace", Ogre::SOP_REPLACE },
    { "increment", Ogre::SOP_INCREMENT }, { "decrement", Ogre::SOP_DECREMENT },
    { "increment_wrap", Ogre::SOP_INCREMENT_WRAP }, { "decrement_wrap", Ogre::SOP_DECREMENT_WRAP },
    { "invert", Ogre::SOP_INVERT } };

template<>
inline constexpr Keyword<Ogre::SceneBlendType> cKeywords<Ogre::SceneBlendType>[] = { { "add", Ogre::SBT_ADD },
    { "modulate", Ogre::SBT_MODULATE }, { "colour_blend", Ogre::SBT_TRANSPARENT_COLOUR },
    { "alpha_blend", Ogre::SBT_TRANSPARENT_ALPHA }, { "replace", Ogre::SBT_REPLACE } };

template<>
inline constexpr Keyword<Ogre::SceneBlendFactor> cKeywords<Ogre::SceneBlendFactor>[] = {
    { "one", Ogre::SBF_ONE }, { "zero", Ogre::SBF_ZERO }, { "dest_colour", Ogre::SBF_DEST_COLOUR },
    { "src_colour", Ogre::SBF_SOURCE_COLOUR }, { "one_minus_dest_colour", Ogre::SBF_ONE_MINUS_DEST_COLOUR },
    { "one_minus_src_colour", Ogre::SBF_ONE_MINUS_SOURCE_COLOUR }, { "dest_alpha", Ogre::SBF_DEST_ALPHA },
    { "src_alpha", Ogre::SBF_SOURCE_ALPHA }, { "one_minus_dest_alpha", Ogre::SBF_ONE_MINUS_DEST_ALPHA },
    { "one_minus_src_alpha", Ogre::SBF_ONE_MINUS_SOURCE_ALPHA } };

template<>
inline constexpr Keyword<Ogre::SceneBlendOperation> cKeywords<Ogre::SceneBlendOperation>[] = {
    { "add", Ogre::SBO_ADD }, { "subtract", Ogre::SBO_SUBTRACT },
    { "reverse_subtract", Ogre::SBO_REVERSE_SUBTRACT }, { "min", Ogre::SBO_MIN }, { "max", Ogre::SBO_MAX } };

template<>
inline constexpr Keyword<Ogre::IlluminationStage> cKeywords<Ogre::IlluminationStage>[] = {
    { "ambient", Ogre::IS_AMBIENT }, { "per_light", Ogre::IS_PER_LIGHT } };

template<>
inline constexpr Keyword<Ogre::CullingMode> cKeywords<Ogre::CullingMode>[] = {
    { "clockwise", Ogre::CULL_CLOCKWISE }, { "anticlockwise", Ogre::CULL_ANTICLOCKWISE },
    { "none", Ogre::CULL_NONE } };

template<>
inline constexpr Keyword<Ogre::ManualCullingMode> cKeywords<Ogre::ManualCullingMode>[] = {
    { "back", Ogre::MANUAL_CULL_BACK }, { "front", Ogre::MANUAL_CULL_FRONT },
    { "none", Ogre::MANUAL_CULL_NONE } };

template<>
inline constexpr Keyword<Ogre::ShadeOptions> cKeywords<Ogre::ShadeOptions>[] = {
    { "flat", Ogre::SO_FLAT }, { "gouraud", Ogre::SO_GOURAUD }, { "phong", Ogre::SO_PHONG } };

template<>
inline constexpr Keyword<Ogre::PolygonMode> cKeywords<Ogre::PolygonMode>[] = {
    { "solid", Ogre::PM_SOLID }, { "wireframe", Ogre::PM_WIREFRAME }, { "points", Ogre::PM_POINTS } };

template<>
inline constexpr Keyword<Ogre::FogMode> cKeywords<Ogre::FogMode>[] = { { "none", Ogre::FOG_NONE },
    { "linear", Ogre::FOG_LINEAR }, { "exp", Ogre::FOG_EXP }, { "exp2", Ogre::FOG_EXP2 } };

template<>
inline constexpr Keyword<Ogre::Light::LightTypes> cKeywords<Ogre::Light::LightTypes>[] = {
    { "point", Ogre::Light::LT_POINT }, { "directional", Ogre::Light::LT_DIRECTIONAL },
    { "spot", Ogre::Light::LT_SPOTLIGHT } };

template<>
inline constexpr Keyword<Ogre::Technique::IncludeOrExclude> cKeywords<Ogre::Technique::IncludeOrExclude>[] = {
    { "include", Ogre::Technique::INCLUDE }, { "exclude", Ogre::Technique::EXCLUDE } };

template<>
inline constexpr Keyword<Ogre::TextureType> cKeywords<Ogre::TextureType>[] = { { "1d", Ogre::TEX_TYPE_1D },
    { "2d", Ogre::TEX_TYPE_2D }, { "3d", Ogre::TEX_TYPE_3D }, { "cubic", Ogre::TEX_TYPE_CUBE_MAP },
    { "2darray", Ogre::TEX_TYPE_2D_ARRAY } };

template<>
inline constexpr Keyword<Ogre::TextureAddressingMode> cKeywords<Ogre::TextureAddressingMode>[] = {
    { "wrap", Ogre::TAM_WRAP }, { "clamp", Ogre::TAM_CLAMP }, { "mirror", Ogre::TAM_MIRROR },
    { "border", Ogre::TAM_BORDER } };

template<>
inline constexpr Keyword<Ogre::TextureFilterOptions> cKeywords<Ogre::TextureFilterOptions>[] = {
    { "none", Ogre::TFO_NONE }, { "bilinear", Ogre::TFO_BILINEAR }, { "trilinear", Ogre::TFO_TRILINEAR },
    { "anisotropic", Ogre::TFO_ANISOTROPIC } };

template<>
inline constexpr Keyword<Ogre::FilterOptions> cKeywords<Ogre::FilterOptions>[] = { { "none", Ogre::FO_NONE },
    { "point", Ogre::FO_POINT }, { "linear", Ogre::FO_LINEAR }, { "anisotropic", Ogre::FO_ANISOTROPIC } };

template<>
inline constexpr Keyword<Ogre::LayerBlendOperation> cKeywords<Ogre::LayerBlendOperation>[] = {
    { "replace", Ogre::LBO_REPLACE }, { "add", Ogre::LBO_ADD }, { "modulate", Ogre::LBO_MODULATE },
    { "alpha_blend", Ogre::LBO_ALPHA_BLEND } };

template<>
inline constexpr Keyword<Ogre::LayerBlendOperationEx> cKeywords<Ogre::LayerBlendOperationEx>[] = {
    { "source1", Ogre::LBX_SOURCE1 }, { "source2", Ogre::LBX_SOURCE2 }, { "modulate", Ogre::LBX_MODULATE },
    { "modulate_x2", Ogre::LBX_MODULATE_X2 }, { "modulate_x4", Ogre::LBX_MODULATE_X4 },
    { "add", Ogre::LBX_ADD }, { "add_signed", Ogre::LBX_ADD_SIGNED }, { "add_smooth", Ogre::LBX_ADD_SMOOTH },
    { "subtract", Ogre::LBX_SUBTRACT }, { "blend_diffuse_alpha", Ogre::LBX_BLEND_DIFFUSE_ALPHA },
    { "blend_texture_alpha", Ogre::LBX_BLEND_TEXTURE_ALPHA },
    { "blend_current_alpha", Ogre::LBX_BLEND_CURRENT_ALPHA }, { "blend_manual", Ogre::LBX_BLEND_MANUAL },
    { "dotproduct", Ogre::LBX_DOTPRODUCT }, { "blend_diffuse_colour", Ogre::LBX_BLEND_DIFFUSE_COLOUR } };

template<>
inline constexpr Keyword<Ogre::LayerBlendSource> cKeywords<Ogre::LayerBlendSource>[] = {
    { "src_current", Ogre::LBS_CURRENT }, { "src_texture", Ogre::LBS_TEXTURE },
    { "src_diffuse", Ogre::LBS_DIFFUSE }, { "src_specular", Ogre::LBS_SPECULAR },
    { "src_manual", Ogre::LBS_MANUAL } };

template<>
inline constexpr Keyword<Ogre::WaveformType> cKeywords<Ogre::WaveformType>[] = { { "sine", Ogre::WFT_SINE },
    { "triangle", Ogre::WFT_TRIANGLE }, { "square", Ogre::WFT_SQUARE }, { "sawtooth", Ogre::WFT_SAWTOOTH },
    { "inverse_sawtooth", Ogre::WFT_INVERSE_SAWTOOTH } };

template<>
inline constexpr Keyword<Ogre::TextureUnitState::EnvMapType> cKeywords<Ogre::TextureUnitState::EnvMapType>[] =
    { { "spherical", Ogre::TextureUnitState::ENV_CURVED }, { "planar", Ogre::TextureUnitState::ENV_PLANAR },
        { "cubic_reflection", Ogre::TextureUnitState::ENV_REFLECTION },
        { "cubic_normal", Ogre::TextureUnitState::ENV_NORMAL } };

template<>
inline constexpr Keyword<Ogre::TextureUnitState::TextureTransformType>
    cKeywords<Ogre::TextureUnitState::TextureTransformType>[] = {
        { "scroll_x", Ogre::TextureUnitState::TT_TRANSLATE_U },
        { "scroll_y", Ogre::TextureUnitState::TT_TRANSLATE_V },
        { "scale_x", Ogre::TextureUnitState::TT_SCALE_U }, { "scale_y", Ogre::TextureUnitState::TT_SCALE_V },
        { "rotate", Ogre::TextureUnitState::TT_ROTATE } };

template<>
inline constexpr Keyword<UnitRecord::Binding> cKeywords<UnitRecord::Binding>[] = {
    { "fragment", UnitRecord::Binding::Fragment }, { "vertex", UnitRecord::Binding::Vertex },
    { "geometry", UnitRecord::Binding::Geometry }, { "compute", UnitRecord::Binding::Compute } };

template<>
inline constexpr Keyword<UnitRecord::Content> cKeywords<UnitRecord::Content>[] = {
    { "named", UnitRecord::Content::Named }, { "shadow", UnitRecord::Content::Shadow },
    { "compositor", UnitRecord::Content::Compositor }, { "shared", UnitRecord::Content::Shared } };

template<>
inline constexpr Keyword<PassSlot> cKeywords<PassSlot>[] = { { "vertex_program_ref", PassSlot::Vertex },
    { "fragment_program_ref", PassSlot::Fragment }, { "geometry_program_ref", PassSlot::Geometry },
    { "compute_program_ref", PassSlot::Compute }, { "raytracing_program_ref", PassSlot::RayTracing },
    { "shadow_caster_vertex_program_ref", PassSlot::ShadowCasterVertex },
    { "shadow_caster_fragment_program_ref", PassSlot::ShadowCasterFragment },
    { "shadow_receiver_vertex_program_ref", PassSlot::ShadowReceiverVertex },
    { "shadow_receiver_fragment_program_ref", PassSlot::ShadowReceiverFragment } };

} // namespace Vorl
