// What the programs that place surfaces hand to those that paint them.
struct Corner
{
    float4 place : SV_Position;
    float3 normal : NORMAL;
    float2 uv : TEXCOORD0;
    float4 inShadow : TEXCOORD1;
    float3 inWorld : TEXCOORD2;
};
