#pragma once

#include <vorl/graphics/ErrorMesh.h>
#include <vorl/scene/MeshComponent.h>

inline constexpr const char* cTestPrograms = R"(
cbuffer Constants : register( b0 ) { float4x4 world; float4x4 before; float4x4 viewProjection; float4 tint; };
StructuredBuffer<float4> instances : register( t0 );
float4 Place( float3 p : POSITION ) : SV_Position { return mul( viewProjection, mul( world, float4( p, 1 ) ) ); }
float4 PlaceMany( float3 p : POSITION, uint i : SV_InstanceID ) : SV_Position { return tint + instances[i] * p.x; }
Texture2D map : register( t0 ); Texture2D second : register( t1 ); SamplerState linear0 : register( s0 );
float4 Paint( float4 p : SV_Position ) : SV_Target { return map.Sample( linear0, p.xy ) + second.Sample( linear0, p.xy ); }
float4 PaintDepth( float4 p : SV_Position ) : SV_Target { return p.z; }
)";

inline const std::string cTestMaterials = []
{
    const auto program = []( const char* kind, std::string name, const char* target, const char* more = "" )
    {
        return kind + ( " " + name ) + " hlsl\n{\nsource test.hlsl\ntarget " + target + "\nentry_point " +
               name.substr( 0, name.find( '_' ) ) + "\n" + more + "}\n";
    };
    const auto pass =
        []( const std::string& more = "", const std::string& vertex = "Place", const std::string& unit = "" )
    {
        return "pass\n{\n" + more + "\nvertex_program_ref " + vertex +
               "\n{\n}\nfragment_program_ref Paint\n{\n}\n" + "texture_unit\n{\n}\ntexture_unit\n{\n" + unit +
               "\n}\n}\n";
    };
    const auto material = []( const char* name, const std::string& passes, const std::string& more = "" )
    { return "material " + ( name + ( "\n{\n" + more ) ) + "\ntechnique\n{\n" + passes + "}\n}\n"; };
    const std::string casts =
        "shadow_caster_vertex_program_ref Place\n{\n}\nshadow_caster_fragment_program_ref PaintDepth\n{\n}";
    return program( "vertex_program", "Place", "vs_5_0",
               "default_params\n{\nparam_named_auto world world_matrix\nparam_named_auto viewProjection "
               "viewproj_matrix\n}\n" ) +
           program( "vertex_program", "Place_blurred", "vs_5_0",
               "default_params\n{\nparam_named_auto world world_matrix\nparam_named_auto before "
               "prev_world_matrix\n}\n" ) +
           program( "vertex_program", "PlaceMany", "vs_5_0",
               "includes_instance_data true\ndefault_params\n{\nparam_named_auto tint "
               "instance_info\ninstanced_param_named glow float4 1 2 3 4\n}\n" ) +
           program( "fragment_program", "Paint", "ps_5_0" ) +
           program( "fragment_program", "PaintDepth", "ps_5_0" ) + material( "plain", pass() ) +
           material( "shaded", pass( casts, "Place", "content_type shadow" ) ) +
           material( "sky", pass( "", "Place", "content_type shared sky" ), "render_group 90" ) +
           material( "glass", pass( "scene_blend alpha_blend" ) ) +
           material( "blurred", pass( "", "Place_blurred" ) ) + material( "stone", pass( "", "PlaceMany" ) ) +
           material( "layered", pass() + pass( "cull_hardware none" ) ) +
           material( "grass", pass( "raytracing_feature vegetation\nalpha_rejection greater 128" ) );
}();

inline Vorl::MeshComponent MakeCube( const char* material )
{
    Vorl::MeshComponent cube( Vorl::cErrorMeshName );
    cube.SetMaterial( material );
    return cube;
}
