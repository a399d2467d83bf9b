// Particles: soft dots, turned to whichever view draws them.

float4x4 view;
float4x4 projection;

float4 Place( float3 centre : POSITION, inout float4 colour : COLOR, inout float2 uv : TEXCOORD0,
    float2 offset : TEXCOORD1 ) : SV_Position
{
    return mul( projection, mul( view, float4( centre, 1 ) ) + float4( offset, 0, 0 ) );
}

float4 PaintSpark( float4 colour : COLOR, float2 uv : TEXCOORD0 ) : SV_Target
{
    return float4( colour.rgb, colour.a * smoothstep( 0.5, 0, distance( uv, 0.5 ) ) );
}
