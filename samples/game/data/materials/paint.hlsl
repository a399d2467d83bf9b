#include "materials/corner.hlsl"

cbuffer Constants : register( b0 )
{
    float4 colour;
    float4 sunDirection;
    float4 sunColour;
    float cAlpha;          // decals fade by it
    float cDissolveAmount; // from 0, which is whole, to 1
    float torchRange;      // 0 while none is near
    float4 torchPlace;
    float4 torchColour;
};

Texture2D map : register( t0 ); // the shadow, or the film
SamplerState mapSampler : register( s0 );

float4 Paint( Corner corner ) : SV_Target
{
    clip( frac( sin( dot( corner.uv, float2( 13, 78 ) ) ) * 43758 ) - cDissolveAmount );
    const float3 inShadow = corner.inShadow.xyz / corner.inShadow.w;
    const float isLit = step( inShadow.z - 0.002, map.Sample( mapSampler, inShadow.xy ).r );
    const float facing = saturate( -dot( normalize( corner.normal ), sunDirection.xyz ) );
    const float glow = saturate( 1 - distance( corner.inWorld, torchPlace.xyz ) / max( torchRange, 0.001 ) );
    return float4( colour.rgb * ( 0.3 + sunColour.rgb * facing * isLit + torchColour.rgb * glow ), cAlpha );
}

float4 PaintDepth( Corner corner ) : SV_Target
{
    return corner.place.z;
}

// The texels of a film are V, U and Y.
float4 PaintFilm( Corner corner ) : SV_Target
{
    const float3 yuv = map.Sample( mapSampler, corner.uv ).bgr - float3( 0.0625, 0.5, 0.5 );
    return float4( 1.164 * yuv.x + float3( 1.596 * yuv.z, -0.392 * yuv.y - 0.813 * yuv.z, 2.017 * yuv.y ), 1 );
}
