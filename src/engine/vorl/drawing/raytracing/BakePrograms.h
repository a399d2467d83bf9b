#pragma once

namespace Vorl
{

/// The compute programs that write where vertices are in the world, as three floats each. With BONES they skin;
/// without, they take a plant to its place.
inline constexpr const char* cBakeSource = R"(
cbuffer Constants : register( b0 )
{
    uint4 strides; // of positions, weights and indices; then the number of vertices
    uint4 offsets; // of the same
#ifdef BONES
    float4 rows[BONES * 3];
#else
    float4x4 world;
#endif
};

ByteAddressBuffer positions : register( t0 );
RWByteAddressBuffer baked : register( u0 );

#ifdef BONES
ByteAddressBuffer weights : register( t1 );
ByteAddressBuffer indices : register( t2 );

float3 Place( float4 position, uint vertex )
{
    // The weights are the last of their vertex.
    const uint count = min( ( strides.y - offsets.y ) / 4, 4 );
    const uint bones = indices.Load( vertex * strides.z + offsets.z );
    float3 sum = 0;
    for ( uint i = 0; i < count; ++i )
    {
        const uint row = 3 * ( bones >> 8 * i & 255 );
        sum += asfloat( weights.Load( vertex * strides.y + offsets.y + 4 * i ) ) *
               float3( dot( rows[row], position ), dot( rows[row + 1], position ), dot( rows[row + 2], position ) );
    }
    return sum;
}
#else
float3 Place( float4 position, uint vertex )
{
    return mul( world, position ).xyz;
}
#endif

[numthreads( 64, 1, 1 )]
void main( uint3 thread : SV_DispatchThreadID )
{
    if ( thread.x >= strides.w )
        return;
    const float3 position = asfloat( positions.Load3( thread.x * strides.x + offsets.x ) );
    baked.Store3( thread.x * 12, asuint( Place( float4( position, 1 ), thread.x ) ) );
}
)";

} // namespace Vorl
