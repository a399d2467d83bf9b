#include <contrib/ogre/material/AutoConstant.h>

#include <mutex>
#include <set>

#include <contrib/ogre/material/AutoValues.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

using namespace AutoValues;
using Extra = AutoConstant::Extra;

template<class Value>
void Write( const ConstantWriter& writer, const Value& value, std::size_t element = 0 )
{
    if constexpr ( std::is_same_v<Value, Matrix4> )
        writer.WriteMatrix( value, element );
    else
        writer.WriteElement<sizeof( Value ) / ShaderConstant::cValueSize>( &value, element );
}

/// What a function takes besides the source says what a script has to give.
template<auto Function>
constexpr Extra GetExtra()
{
    if constexpr ( std::is_invocable_v<decltype( Function ), Source> )
        return Extra::None;
    else if constexpr (
        requires { static_cast<float ( * )( Source, float )>( Function ); } ||
        requires { static_cast<Vector4 ( * )( Source, float )>( Function ); } )
        return Extra::Factor;
    else
        return Extra::Index;
}

template<auto Function>
decltype( auto ) Evaluate( Source source, [[maybe_unused]] AutoArgument argument )
{
    if constexpr ( GetExtra<Function>() == Extra::None )
        return std::invoke( Function, source );
    else if constexpr ( GetExtra<Function>() == Extra::Factor )
        return std::invoke( Function, source, argument.factor );
    else
        return std::invoke( Function, source, argument.index );
}

template<auto Function>
constexpr AutoConstant Row( std::string_view name, std::uint8_t valueCount )
{
    using Value = decltype( Evaluate<Function>( std::declval<Source>(), {} ) );
    return { name, valueCount, GetExtra<Function>(),
        []( Source source, AutoArgument argument, const ConstantWriter& writer )
        { Write( writer, Evaluate<Function>( source, argument ) ); },
        std::is_same_v<Value, std::int32_t> || std::is_same_v<Value, std::array<std::int32_t, 2>> };
}

/// The values for the indices from 0 up to the script's count.
template<auto Function>
constexpr AutoConstant ArrayRow( std::string_view name, std::uint8_t valueCount )
{
    return { name, valueCount, Extra::Index,
        []( Source source, AutoArgument argument, const ConstantWriter& writer )
        {
            for ( Index i = 0; i < std::min( argument.index, writer.GetConstant().elements ); ++i )
                Write( writer, Function( source, i ), i );
        } };
}

void WriteRows( const ConstantWriter& writer, const Matrix4& matrix, std::size_t index )
{
    constexpr std::size_t cThreeRows = 12;
    if ( writer.GetConstant().rows == 1 )
        writer.WriteValues( &matrix, cThreeRows, index * cThreeRows );
    else
        writer.WriteMatrix( matrix, index );
}

void WriteWorldRows( Source source, AutoArgument, const ConstantWriter& writer )
{
    for ( std::size_t index = 0; const Matrix4& matrix : source.GetWorldMatrices() )
        WriteRows( writer, matrix, index++ );
}

void WritePrevWorldRows( Source source, AutoArgument, const ConstantWriter& writer )
{
    const std::span<const Matrix4> current = source.GetWorldMatrices();
    const std::span<const Matrix4> previous = source.GetPrevWorldMatrices();
    for ( std::size_t index = 0; index < current.size(); ++index )
        WriteRows( writer, index < previous.size() ? previous[index] : current[index], index );
}

void WriteWorldMatrices( Source source, AutoArgument, const ConstantWriter& writer )
{
    for ( std::size_t index = 0; const Matrix4& matrix : source.GetWorldMatrices() )
        writer.WriteMatrix( matrix, index++ );
}

/// For what only a draw itself can bring. It is told once for each name, and not with every draw.
void WriteNothing( Source, AutoArgument, const ConstantWriter& writer )
{
    static std::mutex s_mutex;
    static std::set<StringHash> s_reported;
    const IdString name = writer.GetConstant().name;
    std::unique_lock lock( s_mutex );
    const bool isNew = s_reported.insert( name.GetStringHash() ).second;
    lock.unlock();
    if ( isNew )
        Assert( Message( "The shader constant '", name.GetString(),
            "' gets no value: what is drawn has no parameter of that name" ) );
}

constexpr AutoConstant cDictionary[] = {
    Row<World>( "world_matrix", 16 ),
    Row<Inverse<World>>( "inverse_world_matrix", 16 ),
    Row<&AutoParamDataSource::GetPrevWorldMatrix>( "prev_world_matrix", 16 ),
    Row<Transpose<World>>( "transpose_world_matrix", 16 ),
    Row<Transpose<Inverse<World>>>( "inverse_transpose_world_matrix", 16 ),
    { "world_matrix_array_3x4", 12, Extra::None, WriteWorldRows },
    { "prev_world_matrix_array_3x4", 12, Extra::None, WritePrevWorldRows },
    { "world_matrix_array", 16, Extra::None, WriteWorldMatrices },
    Row<View>( "view_matrix", 16 ),
    Row<&AutoParamDataSource::GetInverseViewMatrix>( "inverse_view_matrix", 16 ),
    Row<Transpose<View>>( "transpose_view_matrix", 16 ),
    Row<Transpose<&AutoParamDataSource::GetInverseViewMatrix>>( "inverse_transpose_view_matrix", 16 ),
    Row<Projection>( "projection_matrix", 16 ),
    Row<Inverse<Projection>>( "inverse_projection_matrix", 16 ),
    Row<Transpose<Projection>>( "transpose_projection_matrix", 16 ),
    Row<Transpose<Inverse<Projection>>>( "inverse_transpose_projection_matrix", 16 ),
    Row<ViewProjection>( "viewproj_matrix", 16 ),
    Row<&AutoParamDataSource::GetPrevViewProjectionMatrix>( "prev_viewproj_matrix", 16 ),
    Row<&AutoParamDataSource::GetInverseViewProjectionMatrix>( "inverse_viewproj_matrix", 16 ),
    Row<&AutoParamDataSource::GetReprojectionMatrix>( "reprojection_matrix", 16 ),
    Row<Transpose<ViewProjection>>( "transpose_viewproj_matrix", 16 ),
    Row<Transpose<&AutoParamDataSource::GetInverseViewProjectionMatrix>>(
        "inverse_transpose_viewproj_matrix", 16 ),
    Row<WorldView>( "worldview_matrix", 16 ),
    Row<Inverse<WorldView>>( "inverse_worldview_matrix", 16 ),
    Row<Transpose<WorldView>>( "transpose_worldview_matrix", 16 ),
    Row<Transpose<Inverse<WorldView>>>( "inverse_transpose_worldview_matrix", 16 ),
    Row<WorldViewProjection>( "worldviewproj_matrix", 16 ),
    Row<Inverse<WorldViewProjection>>( "inverse_worldviewproj_matrix", 16 ),
    Row<Transpose<WorldViewProjection>>( "transpose_worldviewproj_matrix", 16 ),
    Row<Transpose<Inverse<WorldViewProjection>>>( "inverse_transpose_worldviewproj_matrix", 16 ),
    Row<Flipping>( "render_target_flipping", 1 ),
    Row<Frame<&FrameValues::fogColour>>( "fog_colour", 4 ),
    Row<&AutoParamDataSource::GetFogParams>( "fog_params", 4 ),
    Row<Ambient>( "surface_ambient_colour", 4 ),
    Row<Diffuse>( "surface_diffuse_colour", 4 ),
    Row<Specular>( "surface_specular_colour", 4 ),
    Row<Emissive>( "surface_emissive_colour", 4 ),
    Row<Surface<&PassSurface::outline>>( "surface_outline_colour", 4 ),
    Row<Surface<&PassSurface::dissolve>>( "surface_dissolve_colour", 4 ),
    Row<Surface<&PassSurface::subsurface>>( "surface_subsurface_colour", 4 ),
    Row<Surface<&PassSurface::glow>>( "surface_glow", 1 ),
    Row<Surface<&PassSurface::alpha>>( "surface_alpha", 1 ),
    Row<Surface<&PassSurface::deform>>( "surface_deform", 2 ),
    Row<Surface<&PassSurface::shadowOcclusion>>( "surface_shadow_occlusion", 1 ),
    Row<PassNumber<&Ogre::Pass::getShininess>>( "surface_shininess", 1 ),
    Row<LightCount>( "light_count", 1 ),
    Row<Frame<&FrameValues::ambientLight>>( "ambient_light_colour", 4 ),
    Row<LightColour>( "light_diffuse_colour", 4 ),
    Row<LightColour>( "light_specular_colour", 4 ),
    Row<Attenuation>( "light_attenuation", 4 ),
    Row<SpotParams>( "spotlight_params", 4 ),
    Row<PbrParams>( "pbrlight_params", 4 ),
    Row<LightPosition>( "light_position", 4 ),
    Row<LightPositionInObject>( "light_position_object_space", 4 ),
    Row<LightPositionInView>( "light_position_view_space", 4 ),
    Row<LightDirection>( "light_direction", 4 ),
    Row<LightDirectionIn<Inverse<World>>>( "light_direction_object_space", 4 ),
    Row<LightDirectionIn<View>>( "light_direction_view_space", 4 ),
    Row<LightDistance>( "light_distance_object_space", 1 ),
    Row<OfLight<&Light::size>>( "light_size", 1 ),
    Row<OfLight<&Light::range>>( "light_range", 1 ),
    Row<OfLight<&Light::outerAngle>>( "spotlight_angle", 1 ),
    Row<LightPower>( "light_power", 1 ),
    Row<LightColour>( "light_diffuse_colour_power_scaled", 4 ),
    Row<LightColour>( "light_specular_colour_power_scaled", 4 ),
    ArrayRow<LightColour>( "light_diffuse_colour_array", 4 ),
    ArrayRow<LightColour>( "light_specular_colour_array", 4 ),
    ArrayRow<LightColour>( "light_diffuse_colour_power_scaled_array", 4 ),
    ArrayRow<LightColour>( "light_specular_colour_power_scaled_array", 4 ),
    ArrayRow<Attenuation>( "light_attenuation_array", 4 ),
    ArrayRow<LightPosition>( "light_position_array", 4 ),
    ArrayRow<LightPositionInObject>( "light_position_object_space_array", 4 ),
    ArrayRow<LightPositionInView>( "light_position_view_space_array", 4 ),
    ArrayRow<LightDirection>( "light_direction_array", 4 ),
    ArrayRow<LightDirectionIn<Inverse<World>>>( "light_direction_object_space_array", 4 ),
    ArrayRow<LightDirectionIn<View>>( "light_direction_view_space_array", 4 ),
    ArrayRow<LightDistance>( "light_distance_object_space_array", 1 ),
    ArrayRow<LightPower>( "light_power_array", 1 ),
    ArrayRow<SpotParams>( "spotlight_params_array", 4 ),
    ArrayRow<PbrParams>( "pbrlight_params_array", 4 ),
    Row<DerivedAmbient>( "derived_ambient_light_colour", 4 ),
    Row<DerivedScene>( "derived_scene_colour", 4 ),
    Row<DerivedDiffuse>( "derived_light_diffuse_colour", 4 ),
    Row<DerivedSpecular>( "derived_light_specular_colour", 4 ),
    ArrayRow<DerivedDiffuse>( "derived_light_diffuse_colour_array", 4 ),
    ArrayRow<DerivedSpecular>( "derived_light_specular_colour_array", 4 ),
    Row<LightNumber>( "light_number", 1 ),
    Row<CastsShadows>( "light_casts_shadows", 1 ),
    Row<ExtrusionDistance>( "shadow_extrusion_distance", 1 ),
    Row<CameraPosition>( "camera_position", 3 ),
    Row<CameraInObjectSpace>( "camera_position_object_space", 3 ),
    Row<ProjectorFocus>( "texture_focal_params", 4 ),
    Row<ProjectorClip>( "texture_near_far_clip_distance", 2 ),
    Row<ProjectorMatrix>( "texture_viewproj_matrix", 16 ),
    ArrayRow<ProjectorMatrix>( "texture_viewproj_matrix_array", 16 ),
    Row<FromObject<ProjectorMatrix>>( "texture_worldviewproj_matrix", 16 ),
    ArrayRow<FromObject<ProjectorMatrix>>( "texture_worldviewproj_matrix_array", 16 ),
    Row<InverseProjector>( "texture_inverse_projection_matrix", 16 ),
    Row<SpotMatrix>( "spotlight_viewproj_matrix", 16 ),
    Row<FromObject<SpotMatrix>>( "spotlight_worldviewproj_matrix", 16 ),
    { "custom", 4, Extra::Index, WriteNothing },
    Row<Time>( "time", 1 ),
    Row<CycleToX>( "time_0_x", 4 ),
    Row<Cos<CycleToX>>( "costime_0_x", 4 ),
    Row<Sin<CycleToX>>( "sintime_0_x", 4 ),
    Row<Tan<CycleToX>>( "tantime_0_x", 4 ),
    Row<Packed<CycleToX>>( "time_0_x_packed", 4 ),
    Row<CycleToOne>( "time_0_1", 4 ),
    Row<Cos<CycleToOne>>( "costime_0_1", 4 ),
    Row<Sin<CycleToOne>>( "sintime_0_1", 4 ),
    Row<Tan<CycleToOne>>( "tantime_0_1", 4 ),
    Row<Packed<CycleToOne>>( "time_0_1_packed", 4 ),
    Row<CycleToTurn>( "time_0_2pi", 4 ),
    Row<Cos<CycleToTurn>>( "costime_0_2pi", 4 ),
    Row<Sin<CycleToTurn>>( "sintime_0_2pi", 4 ),
    Row<Tan<CycleToTurn>>( "tantime_0_2pi", 4 ),
    Row<Packed<CycleToTurn>>( "time_0_2pi_packed", 4 ),
    Row<FrameTime>( "frame_time", 1 ),
    Row<Frame<&FrameValues::frameIndex>>( "frame_index", 1 ),
    Row<FramesPerSecond>( "fps", 1 ),
    Row<Camera<&CameraValues::viewportWidth>>( "viewport_width", 1 ),
    Row<Camera<&CameraValues::viewportHeight>>( "viewport_height", 1 ),
    Row<CameraInverse<&CameraValues::viewportWidth>>( "inverse_viewport_width", 1 ),
    Row<CameraInverse<&CameraValues::viewportHeight>>( "inverse_viewport_height", 1 ),
    Row<ViewportSize>( "viewport_size", 4 ),
    Row<ViewportPixels>( "viewport_size_int", 2 ),
    Row<ViewAxis<2, -1>>( "view_direction", 3 ),
    Row<ViewAxis<0>>( "view_side_vector", 3 ),
    Row<ViewAxis<1>>( "view_up_vector", 3 ),
    Row<Camera<&CameraValues::fieldOfView>>( "fov", 1 ),
    Row<Camera<&CameraValues::nearClip>>( "near_clip_distance", 1 ),
    Row<Camera<&CameraValues::farClip>>( "far_clip_distance", 1 ),
    Row<ClipDistances>( "near_far_clip_distance", 4 ),
    Row<PassNumber<&Ogre::Pass::getIndex>>( "pass_number", 1 ),
    Row<Frame<&FrameValues::shadowChannel>>( "shadow_channel", 1 ),
    Row<PassIteration>( "pass_iteration_number", 1 ),
    { "animation_parametric", 4, Extra::Index, WriteNothing },
    Row<TexelOffsets>( "texel_offsets", 4 ),
    Row<DepthRange>( "scene_depth_range", 4 ),
    Row<ProjectorDepthRange>( "shadow_scene_depth_range", 4 ),
    Row<Frame<&FrameValues::shadowColour>>( "shadow_colour", 4 ),
    Row<&AutoParamDataSource::GetTextureSize>( "texture_size", 4 ),
    Row<InverseTextureSize>( "inverse_texture_size", 4 ),
    Row<PackedTextureSize>( "packed_texture_size", 4 ),
    Row<TextureMatrix>( "texture_matrix", 16 ),
    Row<CameraPosition>( "lod_camera_position", 3 ),
    Row<CameraInObjectSpace>( "lod_camera_position_object_space", 3 ),
    { "light_custom", 4, Extra::Index, WriteNothing },
    Row<AlphaReject>( "alpha_reject_value", 1 ),
    Row<Setting<g_vrsVarianceCutoff>>( "variable_rate_shading_variance_cutoff", 1 ),
    Row<&AutoParamDataSource::instanceInfo>( "instance_info", 4 ),
    Row<&AutoParamDataSource::GetPrevVelocityData>( "prev_velocity_data", 4 ),
    Row<Setting<g_fsrMipBias>>( "mip_bias", 1 ),
    Row<Setting<g_fsrRcasSharpness>>( "cas_sharpness", 1 ),
    Row<Setting<g_fsrBloomScale>>( "bloom_scale", 1 ),
    Row<TaaParams>( "taa_params", 4 ),
};

} // namespace

std::span<const AutoConstant> GetAutoConstants()
{
    return cDictionary;
}

const AutoConstant* FindAutoConstant( std::string_view name )
{
    const auto* found = std::ranges::find( cDictionary, name, &AutoConstant::name );
    return found == std::end( cDictionary ) ? nullptr : found;
}

} // namespace Vorl
