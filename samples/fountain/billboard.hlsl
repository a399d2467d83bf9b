// Round particles that face whichever view draws them.

cbuffer Constants : register( b0 )
{
    float4x4 view;
    float4x4 projection;
};

struct Corner
{
    float4 place : SV_Position;
    float4 colour : COLOR;
    float2 uv : TEXCOORD0;
};

Corner Place( float3 centre : POSITION, float4 colour : COLOR, float2 uv : TEXCOORD0, float2 offset : TEXCOORD1 )
{
    Corner corner;
    corner.place = mul( projection, mul( view, float4( centre, 1 ) ) + float4( offset, 0, 0 ) );
    corner.colour = colour;
    corner.uv = uv;
    return corner;
}

float4 Paint( Corner corner ) : SV_Target
{
    return float4( corner.colour.rgb, corner.colour.a * saturate( 1 - length( corner.uv * 2 - 1 ) ) );
}
