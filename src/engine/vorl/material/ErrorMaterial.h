#pragma once

/// The material "error" and its programs, where no file has them, and the same for the quads of particles.
namespace Vorl
{

inline constexpr const char* cErrorParticleName = "error_particle";

inline constexpr const char* cErrorScriptName = "materials/error.material";
inline constexpr const char* cErrorScript = R"(
vertex_program error_vertex hlsl
{
    source materials/error.hlsl
    entry_point Place
    target vs_5_0
    default_params
    {
        param_named_auto worldViewProjection worldviewproj_matrix
    }
}

vertex_program error_particle_vertex hlsl
{
    source materials/error.hlsl
    entry_point PlaceParticle
    target vs_5_0
    default_params
    {
        param_named_auto view view_matrix
        param_named_auto projection projection_matrix
    }
}

fragment_program error_fragment hlsl
{
    source materials/error.hlsl
    entry_point Paint
    target ps_5_0
}

material error
{
    technique
    {
        pass
        {
            diffuse 1 0 1
            vertex_program_ref error_vertex
            {
            }
            fragment_program_ref error_fragment
            {
            }
            texture_unit
            {
                texture materials/textures/error.dds
            }
        }
    }
}

material error_particle
{
    technique
    {
        pass
        {
            vertex_program_ref error_particle_vertex
            {
            }
            fragment_program_ref error_fragment
            {
            }
        }
    }
}
)";

inline constexpr const char* cErrorSourceName = "materials/error.hlsl";
inline constexpr const char* cErrorSource = R"(
cbuffer Constants : register( b0 )
{
    float4x4 worldViewProjection;
    float4x4 view;
    float4x4 projection;
};

float4 Place( float3 position : POSITION ) : SV_Position
{
    return mul( worldViewProjection, float4( position, 1 ) );
}

float4 PlaceParticle( float3 centre : POSITION, float2 corner : TEXCOORD1 ) : SV_Position
{
    return mul( projection, mul( view, float4( centre, 1 ) ) + float4( corner, 0, 0 ) );
}

float4 Paint() : SV_Target
{
    return float4( 1, 0, 1, 1 );
}
)";

} // namespace Vorl
