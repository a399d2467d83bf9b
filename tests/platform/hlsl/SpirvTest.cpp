#include <gmock/gmock.h>

#include <spirv-tools/libspirv.hpp>

#include <platform/hlsl/Shader.h>

using namespace Hlsl;
using testing::HasSubstr;
using testing::Pair;
using testing::UnorderedElementsAre;

namespace
{

Spirv Translate( const std::string& text, const char* target )
{
    const Compiled compiled = Compile( { text, "test.hlsl", "Main", target } );
    EXPECT_EQ( compiled.errors, "" );
    return ReadCode( compiled.code ).value_or( Shader() ).spirv;
}

/// What Vulkan would say against it.
std::string FindFault( const Spirv& spirv )
{
    std::string fault;
    spvtools::SpirvTools tools( SPV_ENV_VULKAN_1_3 );
    tools.SetMessageConsumer( [&]( spv_message_level_t, const char*, const spv_position_t&,
                                  const char* message ) { fault += message; } );
    spvtools::ValidatorOptions options;
    options.SetScalarBlockLayout( true );
    tools.Validate( spirv.words.data(), spirv.words.size(), options );
    return fault;
}

} // namespace

TEST( HlslToSpirv, IsValidForAllThatProgramsReadAndWrite )
{
    const std::pair<const char*, std::string> programs[] = { { "vs_5_0", R"(
            cbuffer Constants { float4x4 a; row_major float3x4 b; float3 c[2]; float d; };
            float4 Main( float4 place : POSITION, float2x4 rows : ROWS, uint vertex : SV_VertexID,
                uint instance : SV_InstanceID ) : SV_Position
            { return mul( a, place ) + mul( b, place ).xyzz + rows[1] + c[vertex].x + d * instance; } )" },
        { "ps_5_0", R"(
            Texture2D maps[3]; TextureCube sky; Texture2DArray pages; Texture3D cloud; Texture2D shadow;
            SamplerState plain; SamplerComparisonState comparing;
            struct Light { float range; float3 place; }; cbuffer Lights { Light lights[2][2]; uint count; };
            StructuredBuffer<Light> more; ByteAddressBuffer bytes; Buffer<float4> typed;
            float4 Look( Texture2D map ) { return map.Sample( plain, 0 ); }
            void Main( float4 at : SV_Position, nointerpolation uint kind : KIND, bool front : SV_IsFrontFace,
                out float4 second : SV_Target1, out float4 first : SV_Target0, out float depth : SV_Depth )
            {
                first = Look( maps[1] ) + sky.Sample( plain, 0 ) + pages.Sample( plain, 0 ) + cloud.Sample( plain, 0 );
                second = shadow.SampleCmp( comparing, 0, 0 ) + shadow.Sample( plain, 0 ) + typed[kind];
                [unroll] for ( int i = 0; i < 3; ++i ) second += maps[i].Load( 0 );
                depth = lights[count][1].place.z + more[kind].range + asfloat( bytes.Load( 4 ) ) + front;
            } )" },
        { "gs_5_0", R"(
            struct Corner { float4 place : SV_Position; float3 colour : COLOR; uint layer : SV_RenderTargetArrayIndex; };
            [maxvertexcount( 3 )] void Main( point float3 places[1] : PLACE, uint id : SV_PrimitiveID,
                inout TriangleStream<Corner> corners )
            { for ( uint i = 0; i < 3; ++i ) { Corner c = { places[0].xyzz, places[0], i + id }; corners.Append( c ); } } )" },
        { "cs_5_0", R"(
            RWTexture2D<float4> picture; RWTexture2D<uint> counts; RWBuffer<float> typed; RWStructuredBuffer<float3> list;
            RWByteAddressBuffer bytes; groupshared float shared_[64];
            void Count( RWByteAddressBuffer into, uint place ) { into.InterlockedAdd( place, 1 ); }
            [numthreads( 8, 8, 1 )] void Main( uint3 id : SV_DispatchThreadID, uint index : SV_GroupIndex )
            {
                shared_[index] = picture[id.xy].x;
                GroupMemoryBarrierWithGroupSync();
                uint old; InterlockedAdd( counts[id.xy], 1u, old ); bytes.Store( 4, old );
                typed[index] = list[index].y; list[index] = shared_[63 - index]; picture[id.xy] = 1;
                Count( bytes, 8 );
            } )" } };
    for ( const auto& [target, text] : programs )
        EXPECT_EQ( FindFault( Translate( text, target ) ), "" ) << target;
}

TEST( HlslToSpirv, UnrollsOnlyLoopsThatPickTexturesOrOffsets )
{
    const Spirv spirv = Translate( R"(
        Texture2D maps[4]; SamplerState plain; static const int2 places[3] = { int2( 0, 0 ), int2( 1, 0 ), int2( 0, 1 ) };
        float4 Look( int map, float2 uv )
        { float4 sum = 0; for ( int i = 0; i < 3; ++i ) sum += maps[map + 1].Sample( plain, uv, places[i] ); return sum; }
        float4 Main( float4 at : SV_Position ) : SV_Target
        {
            float4 sum = 0;
            for ( int y = 0; y < 64; ++y )
                for ( int x = 0; x < 64; ++x )
                    sum += sin( at.x * x ) * cos( at.y * y );
            for ( int map = 0; map < 3; ++map ) sum += Look( map, at.xy );
            return sum;
        } )",
        "ps_5_0" );
    EXPECT_EQ( FindFault( spirv ), "" );
    EXPECT_LT( spirv.words.size(), 5000u ); // a hundred times as many with 64 times 64 sines
}

TEST( HlslToSpirv, MatchesStagesBySemantic )
{
    const Spirv vertex = Translate( R"(
        struct Corner { float4 place : SV_Position; float3x4 space : texcoord4; float2 uv : TEXCOORD; };
        Corner Main( float4 place : POSITION ) { Corner corner = { place, (float3x4)0, place.xy }; return corner; } )",
        "vs_5_0" );
    EXPECT_THAT( vertex.outputs, UnorderedElementsAre( Pair( "TEXCOORD4", 0 ), Pair( "TEXCOORD5", 1 ),
                                     Pair( "TEXCOORD6", 2 ), Pair( "TEXCOORD0", 3 ) ) );

    Spirv pixel = Translate(
        "float4 Main( float4 idle : TEXCOORD4, float2 uv : TEXCOORD0 ) : SV_Target2 { return uv.xyxy; }",
        "ps_5_0" );
    EXPECT_EQ( PlaceInputs( pixel, vertex.outputs ), "" );
    EXPECT_EQ( FindFault( pixel ), "" );
    EXPECT_EQ( pixel.words.at( pixel.inputs.at( "TEXCOORD0" ) ), 3u );
    EXPECT_EQ( pixel.inputs.at( "TEXCOORD4" ), 0u );
    EXPECT_THAT( pixel.outputs, UnorderedElementsAre( Pair( "SV_TARGET2", 2 ) ) );
    EXPECT_EQ( PlaceInputs( pixel, { { "TEXCOORD4", 0 } } ), "TEXCOORD0" );
}

TEST( HlslToSpirv, WhatNoCardCanRunIsRefusedInWordsThatHelp )
{
    const std::pair<std::string, const char*> cases[] = {
        { "sampler2D map;\nfloat4 Main() : SV_Target { return tex2D( map, 0.5 ); }",
            "test.hlsl:2: tex2D, texCUBE and their like are no longer there" },
        { "Texture2D maps[4]; uint which; float4 Look( Texture2D map ) { return map.Load( 0 ); }\n"
          "float4 Main() : SV_Target { return Look( maps[which] ); }",
            "test.hlsl:2: a function cannot be given" },
        { "float4 Main( uniform Texture2D map ) : SV_Target { return map.Load( 0 ); }",
            "'map' is given by nobody" },
        { "AppendStructuredBuffer<float4> list;\nfloat4 Main() : SV_Target { list.Append( 1 ); return 0; }",
            "test.hlsl:2: 'list' cannot count what is appended to it" } };
    for ( const auto& [text, error] : cases )
    {
        const Compiled compiled = Compile( { text, "test.hlsl", "Main", "ps_5_0" } );
        EXPECT_EQ( compiled.code, "" );
        EXPECT_THAT( compiled.errors, HasSubstr( error ) );
    }
}
