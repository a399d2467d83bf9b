#include "materials/corner.hlsl"

cbuffer Constants : register( b0 )
{
    float4x4 world;
    float4x4 viewProjection;
    float4x4 toShadow;
    float3x4 bones[24];
};

Corner MakeCorner( float3x4 toWorld, float3 place, float3 normal, float2 uv )
{
    const float4 inWorld = float4( mul( toWorld, float4( place, 1 ) ), 1 );
    Corner corner;
    corner.place = mul( viewProjection, inWorld );
    corner.normal = mul( toWorld, float4( normal, 0 ) );
    corner.uv = uv;
    // Two centimetres off the surface, or it would shade itself.
    corner.inShadow = mul( toShadow, inWorld + float4( normalize( corner.normal ) * 0.02, 0 ) );
    corner.inWorld = inWorld.xyz;
    return corner;
}

Corner Place( float3 place : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0 )
{
    return MakeCorner( (float3x4)world, place, normal, uv );
}

// The scale of a decal is its size in metres, so the crate, 100 units each way, is first made a sheet of one unit that
// lies a little above the surface. The sides of a plate would be seen as lines beside what is painted on it.
Corner PlaceDecal( float3 place : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0 )
{
    return Place( float3( place.x * 0.01, 0.1, place.z * 0.01 ), normal, uv );
}

Corner PlaceSkinned( float3 place : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0,
    uint4 index : BLENDINDICES, float4 weight : BLENDWEIGHT )
{
    // Where a mesh has fewer weights, the card makes the fourth 1.
    const float last = 1 - dot( weight.xyz, 1 );
    const float3x4 blended = bones[index.x] * weight.x + bones[index.y] * weight.y + bones[index.z] * weight.z +
                             bones[index.w] * last;
    return MakeCorner( blended, place, normal, uv );
}
