// What programs compute, as Direct3D documents it.

#include "RenderSystems.h"

using namespace Ogre;

namespace
{

/// Numbers that expressions may use: once as the card gets them, and once as constants, which the compiler works out.
constexpr const char* cGiven = "float4 v; int4 n; row_major float2x2 m; row_major float2x2 k;";
constexpr const char* cConstants = R"(
    static const float4 v = { -5.5, 2, 0.25, 3 }; static const int4 n = { -5, 3, 8, 2 };
    static const float2x2 m = { 1, 2, 3, 4 }; static const float2x2 k = { 5, 6, 7, 8 };)";

struct Given
{
    float v[4] = { -5.5, 2, 0.25, 3 };
    std::int32_t n[4] = { -5, 3, 8, 2 };
    float m[2][4] = { { 1, 2 }, { 3, 4 } };
    float k[2][4] = { { 5, 6 }, { 7, 8 } };
};

constexpr const char* cFunctions = R"(
    ByteAddressBuffer bytes : register( t0 ); StructuredBuffer<float2> list : register( t1 );
    RWStructuredBuffer<float4> results : register( u0 );
    float2 Frexp( float x ) { float e; float f = frexp( x, e ); return float2( f, e ); }
    float2 Modf( float x ) { float whole; float rest = modf( x, whole ); return float2( rest, whole ); }
    float2 SinCos( float x ) { float s, c; sincos( x, s, c ); return float2( s, c ); }
    uint GetSize() { uint size; bytes.GetDimensions( size ); return size; }
    int GetSignedSize() { int size; bytes.GetDimensions( size ); return size; }
    uint2 GetCount() { uint count, stride; list.GetDimensions( count, stride ); return uint2( count, stride ); }
    float4 Flat( float2x2 a ) { return float4( a[0], a[1] ); }
    float2x2 Scale( float2x2 a, float2x2 b ) { a *= b; return a; }
    float Twice( uniform float x ) { return 2 * x; }
    int Stretch( int x, float by ) { x *= by; return x; }
    void Grow( inout float x ) { x *= 1.5; }
    int GrowTwice( int x ) { Grow( x ); Grow( x ); return x; }
    static float2 kept; static const int cMore = 3 > 2 && 2 < 3 ? 8 >> 1 : 0;
    float2 Keep( float x ) { kept.y += x; return kept; }
    struct Pile { float height; float Add( float x ) { return height += x; } };
    Pile Heap( float x ) { Pile pile = { x }; return pile; }
    bool IsEither( float x, float y ) { bool is = x > 0; is |= y > 0; return is; }
    uint CountIn( StructuredBuffer<float2> from ) { uint count, stride; from.GetDimensions( count, stride ); return count; }
)";

constexpr std::size_t cBufferSize = 256;

struct Expression
{
    const char* text; ///< of any type with up to four components; the rest are 0
    std::array<float, 4> value;
};

constexpr Expression cExpressions[] = {
    // Remainders have the sign of what is divided.
    { "fmod( v.x, v.y )", { -1.5 } }, { "fmod( v.xy, v.w )", { -2.5, 2 } }, { "v.x % v.y", { -1.5 } },
    { "fmod( -v.x, -v.y )", { 1.5 } }, { "n.x % n.y", { -2 } }, { "-n.x % -n.y", { 2 } },
    { "n.x / n.y", { -1 } }, { "n.x >> 1", { -3 } }, { "n.x & 3", { 3 } },
    // Rounding
    { "float4( floor( v.x ), ceil( v.x ), trunc( v.x ), frac( v.x ) )", { -6, -5, -5, 0.5 } },
    { "float3( round( v.x ), round( v.z * 10 ), round( v.z * 14 ) )", { -6, 2, 4 } },
    { "int2( v.x, v.z )", { -5, 0 } }, { "Modf( v.x )", { -0.5, -5 } },
    // Powers
    { "ldexp( v.z, v.w )", { 2 } }, { "Frexp( v.w )", { 0.75, 2 } },
    { "float4( exp2( v.w ), log2( v.z ), pow( v.y, v.w ), log10( v.y * 50 ) )", { 8, -2, 8, 2 } },
    { "float2( rcp( v.y ), rsqrt( v.z ) )", { 0.5, 2 } },
    // Choices
    { "float4( sign( v.x ), step( v.y, v.z ), step( v.z, v.y ), saturate( v.x ) )", { -1, 0, 1, 0 } },
    { "float3( lerp( v.y, v.w, v.z ), smoothstep( 0, 1, v.z ), clamp( v.x, v.z, v.y ) )",
        { 2.25, 0.15625, 0.25 } },
    { "v < 0 ? v : -v", { -5.5, -2, -0.25, -3 } },
    { "float4( any( v.x ), all( v.y > 5 ), any( float2( 0, 0.5 ) ), any( n ) )", { 1, 0, 1, 1 } },
    { "float2( IsEither( v.x, v.y ), IsEither( v.x, -v.y ) )", { 1, 0 } },
    // Whole numbers stay whole.
    { "mad( n.xy, n.z, -1 )", { -41, 23 } }, { "dot( n, n.wzyx )", { 28 } },
    { "v.y / 0xFFFFFFFF * 4294967295", { 2 } }, { "-2147483648 / 1024.0", { -2097152 } },
    // Light
    { "lit( v.z, 0.5, v.w )", { 1, 0.25, 0.125, 1 } }, { "lit( v.x, 0.5, v.w )", { 1, 0, 0, 1 } },
    { "reflect( float2( 1, -v.y ), float2( 0, 1 ) )", { 1, 2 } }, { "dst( v, v )", { 1, 4, 0.25, 3 } },
    { "cross( float3( v.y, 0, 0 ), float3( 0, v.w, 0 ) )", { 0, 0, 6 } },
    // Angles
    { "SinCos( 0 * v.x )", { 0, 1 } }, { "atan2( v.y, 0 ) * 2", { 3.1415927f } },
    // Matrices
    { "Flat( m * k )", { 5, 12, 21, 32 } }, { "Flat( mul( m, k ) )", { 19, 22, 43, 50 } },
    { "Flat( m * mul( m, k ) * k )", { 95, 264, 903, 1600 } }, { "Flat( Scale( m, k ) )", { 5, 12, 21, 32 } },
    { "Flat( mul( m * k, k ) )", { 109, 126, 329, 382 } }, { "Flat( m / k * k + m )", { 2, 4, 6, 8 } },
    { "Flat( float2x2( v.y, 1, v.w, 2 ) * k )", { 10, 6, 21, 16 } },
    { "Flat( (float2x2)1 + k )", { 6, 7, 8, 9 } },
    { "Flat( mul( float2x2( v.y, 1, v.w, 2 ), k ) )", { 17, 20, 29, 34 } }, { "mul( m, v.yw )", { 8, 18 } },
    { "mul( v.yw, m )", { 11, 16 } }, { "Flat( transpose( m ) )", { 1, 3, 2, 4 } },
    { "float3( determinant( m ), m[1][0], m._12 )", { -2, 3, 2 } },
    { "m._12_21 + mul( m, k )._m00_m11", { 21, 53 } },
    // Bits
    { "float2( asfloat( 0x3F800000 + n.x - n.x ), f16tof32( 0x3C00 ) )", { 1, 1 } },
    { "uint4( countbits( n.y ), firstbithigh( n.z ), firstbitlow( n.z ), f32tof16( v.y ) )",
        { 2, 3, 3, 16384 } },
    // Buffers count in bytes, or in elements of so many.
    { "GetSize()", { cBufferSize } }, { "GetSignedSize() / 2", { cBufferSize / 2 } },
    { "GetCount()", { cBufferSize / 8, 8 } }, { "CountIn( list )", { cBufferSize / 8 } },
    // `uniform` says nothing about a parameter.
    { "Twice( v.y )", { 4 } },
    // What a variable is changed by, or a function that changes it, need not be of its type.
    { "int2( Stretch( n.z, v.z ), GrowTwice( n.y ) )", { 2, 6 } },
    // What a function returns has methods, too.
    { "Heap( v.y ).Add( 1 )", { 3 } },
    // Static variables begin as 0, and those of constants with what they say.
    { "float3( Keep( v.w ), cMore )", { 0, 3, 4 } } };

struct Expressions : Contract
{
    ~Expressions() override { machine.draws = m_drewBefore; }

private:
    const bool m_drewBefore = machine.draws.exchange( true );
};

FOR_EACH_RENDER_SYSTEM( Expressions );

} // namespace

TEST_P( Expressions, GiveWhatDirect3DDocuments )
{
    constexpr Given given;
    const std::vector<std::array<float, 4>> zeros( std::size( cExpressions ) );
    RenderBufferManager& buffers = backend->getBufferManager();
    const auto results = buffers.createUnorderedAccessBuffer(
        zeros.size() * sizeof( zeros[0] ), HBU_STATIC_UNORDERED_ACCESS, zeros.data() );
    const auto bytes =
        buffers.createUnorderedAccessBuffer( cBufferSize, HBU_STATIC_UNORDERED_ACCESS, zeros.data() );
    constants->writeData( 0, sizeof( given ), &given );
    const PipelineState* read =
        AddComputeState( "StructuredBuffer<float4> results; RWStructuredBuffer<float4> copy; "
                         "[numthreads( 1, 1, 1 )] void main() { copy[0] = results[0]; }" );
    for ( const char* numbers : { cGiven, cConstants } )
    {
        std::string source = std::string( numbers ) + cFunctions + "[numthreads( 1, 1, 1 )] void main() {\n";
        // A value with fewer than four components is put into one with four.
        source.insert( 0,
            "float4 Fill( float4 x ) { return x; } float4 Fill( float3 x ) { return float4( x, 0 ); } "
            "float4 Fill( float2 x ) { return float4( x, 0, 0 ); } "
            "float4 Fill( float x ) { return float4( x, 0, 0, 0 ); }\n" );
        for ( std::size_t index = 0; const Expression& expression : cExpressions )
            source += "results[" + std::to_string( index++ ) + "] = Fill( " + expression.text + " );\n";
        const PipelineState* state = AddComputeState( source + "}" );
        const auto work = Record(
            [&]( RenderContext& context )
            {
                context.setPipelineState( state );
                context.setConstantBuffer( Stage::Compute, constants.get(), 256, 0 );
                context.setUnorderedAccessBufferShaderResource( 0, Stage::Compute, bytes.get(), 0 );
                context.setUnorderedAccessBufferShaderResource( 1, Stage::Compute, bytes.get(), 0 );
                context.setUnorderedAccessBuffer( 0, Stage::Compute, results.get(), 0 );
                context.dispatch( 1, 1, 1 );
                context.setPipelineState( read );
                context.setUnorderedAccessBufferShaderResource( 0, Stage::Compute, results.get(), 0 );
                context.setUnorderedAccessBuffer( 0, Stage::Compute, bytes.get(), 0 );
                context.dispatch( 1, 1, 1 );
            } );
        const auto found = work.at( 1 ).Get( "results" ).As<std::array<float, 4>>();
        for ( std::size_t index = 0; const Expression& expression : cExpressions )
            EXPECT_THAT(
                found.at( index++ ), testing::Pointwise( testing::FloatNear( 1e-3f ), expression.value ) )
                << expression.text << ( numbers == cGiven ? "" : " of constants" );
    }
}
