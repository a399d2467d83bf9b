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
    float3 eye;
};

static const float3 cHorizon = float3( 0.95, 0.68, 0.42 );

Texture2D map : register( t0 ); // the shadow, or the film
Texture2D hills : register( t1 );
SamplerState mapSampler : register( s0 );
SamplerState hillSampler : register( s1 );

// From 0 to 1, with a hill or a hole for each unit.
float GetNoise( float2 at )
{
    return hills.Sample( hillSampler, at / 32 ).r;
}

void Dissolve( float2 uv )
{
    clip( frac( sin( dot( floor( uv * 40 ), float2( 12.9898, 78.233 ) ) ) * 43758.5 ) - cDissolveAmount );
}

float4 Light( Corner corner, float shade, float alpha )
{
    Dissolve( corner.uv );
    const float3 normal = normalize( corner.normal );
    const float3 sky = lerp( float3( 0.16, 0.15, 0.13 ), float3( 0.34, 0.42, 0.55 ), 0.5 + 0.5 * normal.y );
    const float3 inShadow = corner.inShadow.xyz / corner.inShadow.w;
    const float isLit = any( inShadow != saturate( inShadow ) )
                            ? 1 // beyond the map
                            : step( inShadow.z, map.Sample( mapSampler, inShadow.xy ).r );
    const float facing = saturate( -dot( normal, sunDirection.xyz ) );
    const float glow = saturate( 1 - distance( corner.inWorld, torchPlace.xyz ) / max( torchRange, 0.001 ) );
    const float3 lit = colour.rgb * shade * ( sky + sunColour.rgb * facing * isLit + torchColour.rgb * glow );
    const float haze = exp( -0.04 * max( distance( corner.inWorld, eye ) - 9, 0 ) );
    return float4( lerp( cHorizon, lit, haze ), alpha );
}

float4 Paint( Corner corner ) : SV_Target
{
    return Light( corner, 1, cAlpha );
}

float4 PaintGrass( Corner corner ) : SV_Target
{
    const float2 at = corner.inWorld.xz;
    return Light( corner, 0.5 + 0.5 * GetNoise( at * 14 ) + 0.5 * GetNoise( at * 1.5 ), cAlpha );
}

// Five boards with long grain. The joints between them get fainter where they are narrower than a pixel.
float4 PaintWood( Corner corner ) : SV_Target
{
    static const float cJoint = 0.03;
    const float grain = 0.7 + 0.6 * GetNoise( corner.uv * float2( 90, 3 ) );
    const float boards = corner.uv.x * 5;
    const float width = max( fwidth( boards ), cJoint );
    const float joint = saturate( 1 - abs( frac( boards + 0.5 ) - 0.5 ) / width ) * cJoint / width;
    return Light( corner, grain * ( 1 - 0.7 * joint ), cAlpha );
}

// Round, with a soft rim.
float4 PaintHole( Corner corner ) : SV_Target
{
    return Light( corner, 1, cAlpha * smoothstep( 0.5, 0.35, distance( corner.uv, 0.5 ) ) );
}

float4 PaintDepth( Corner corner ) : SV_Target
{
    Dissolve( corner.uv );
    return corner.place.z;
}

// The texels of a film are V, U and Y.
float4 PaintFilm( Corner corner ) : SV_Target
{
    const float3 yuv = map.Sample( mapSampler, corner.uv ).bgr - float3( 0.0625, 0.5, 0.5 );
    return float4( 1.164 * yuv.x + float3( 1.596 * yuv.z, -0.392 * yuv.y - 0.813 * yuv.z, 2.017 * yuv.y ), 1 );
}

// Thin clouds, on a box around everything.
float4 PaintSky( Corner corner ) : SV_Target
{
    const float3 way = normalize( corner.inWorld - eye );
    const float height = saturate( way.y );
    const float cloud = GetNoise( way.xz / ( height + 0.12 ) * float2( 1, 2.5 ) );
    const float3 clear = lerp( cHorizon, float3( 0.2, 0.36, 0.62 ), smoothstep( 0, 0.45, height ) );
    return float4( lerp( clear, float3( 0.95, 0.85, 0.75 ), 0.5 * smoothstep( 0.4, 1, cloud ) * saturate( height * 8 ) ), 1 );
}
