#include <thread>

#include <gmock/gmock.h>

#include <platform/com/Blob.h>
#include <platform/com/WideText.h>
#include <platform/hlsl/D3DCompiler.h>
#include <platform/hlsl/Dxc.h>
#include <platform/hlsl/Shader.h>

using namespace Hlsl;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

Shader Read( const std::string& text, const char* target = "vs_5_0", bool rowMajor = false )
{
    const Compiled compiled = Compile( { text, "test.hlsl", "main", target, rowMajor } );
    EXPECT_EQ( compiled.errors, "" );
    return ReadCode( compiled.code ).value();
}

std::vector<std::string> ListBindings( const Function& function )
{
    std::vector<std::string> texts;
    for ( const Binding& binding : function.bindings )
        texts.push_back( binding.name + ' ' + binding.GetRegisterKind() + std::to_string( binding.slot ) );
    return texts;
}

} // namespace

TEST( Hlsl, PacksConstantsByItsOwnRule )
{
    const std::string text = R"(
        struct Light { float3 place; float range; float fade; };
        cbuffer Constants { float3 a; float2 b; float c; float3x4 m; float d; float list[2]; uint e; Light light; bool f; };
        float4 main() : SV_Position { return c; } )";
    const auto listPlaces = [&]( bool rowMajor )
    {
        const Shader shader = Read( text, "vs_5_0", rowMajor );
        std::string places;
        for ( const Variable& variable : shader.functions[0].bindings.at( 0 ).constants.members )
            places += std::to_string( variable.offset ) + '+' + std::to_string( variable.size ) +
                      ( variable.used ? "! " : " " );
        return places;
    };
    EXPECT_EQ( listPlaces( false ), "0+12 16+8 24+4! 32+60 92+4 96+20 116+4 128+20 148+4 " );
    EXPECT_EQ( listPlaces( true ), "0+12 16+8 24+4! 32+48 80+4 96+20 116+4 128+20 148+4 " );
}

TEST( Hlsl, TellsOnlyWhatIsUsedAndGivesItRegisters )
{
    const Shader shader = Read( R"(
        cbuffer Named { float4 n; }; float4 loose;
        Texture2D idle : register( t0 ); Texture2D map; SamplerState state; StructuredBuffer<float4> bones;
        RWTexture2D<float4> result : register( u2 ); Texture2D never;
        float4 uncalled() { return never[int2( 0, 0 )]; }
        float4 look() { return map.SampleLevel( state, n.xy, 0 ); }
        [numthreads( 1, 1, 1 )] void main() { result[int2( 0, 0 )] = look() + loose + bones[0]; } )",
        "cs_5_0" );
    EXPECT_THAT( ListBindings( shader.functions[0] ),
        ElementsAre( "$Globals b0", "Named b1", "map t1", "state s0", "bones t2", "result u2" ) );
}

TEST( Hlsl, ATextureThatIsComparedAndSampledIsOne )
{
    const Shader shader = Read( R"(
        Texture2D shadows; Texture2D map; SamplerComparisonState compare; SamplerState plain;
        float4 main() : SV_Target
        { return shadows.SampleCmp( compare, 0, 0 ) + shadows.Sample( plain, 0 ) + map.Sample( plain, 0 ); } )",
        "ps_5_0" );
    EXPECT_THAT( ListBindings( shader.functions[0] ),
        ElementsAre( "shadows t0", "map t1", "compare s0", "plain s1" ) );
}

TEST( Hlsl, ListsInputsRowByRow )
{
    const Shader shader = Read( R"(
        struct In { float4 place : Position; float2x4 world : TEXCOORD1; float weights[2] : COLOR; };
        float4 main( In input, uint vertex : SV_VertexID ) : SV_Position { return input.place; } )" );
    std::string inputs;
    for ( const Parameter& input : shader.inputs )
        inputs += input.semantic + std::to_string( input.index ) + ' ';
    EXPECT_EQ( inputs, "POSITION0 TEXCOORD1 TEXCOORD2 COLOR0 COLOR1 SV_VERTEXID0 " );
    EXPECT_EQ( shader.inputs.back().systemValue, D3D_NAME_VERTEX_ID );
}

TEST( Hlsl, ParametersNeedNoNames )
{
    const Shader shader = Read( R"(
        static const float2 cHalf = float2( 0.5, 0.5 );
        float2 Half( float2, float a[ 1 + 1 ], const float3x3 = 0 ) { return cHalf; }
        float4 main( float4 : SV_Position, in float2 uv : TEXCOORD, linear float3 : COLOR ) : SV_Target
        { float a[2] = { 0, 0 }; return float4( uv, Half( uv, a ) ); } )",
        "ps_5_0" );
    EXPECT_EQ( shader.functions.size(), 1u );
}

TEST( Hlsl, SaysWhatIsWrongAndWhere )
{
    const std::pair<std::string, const char*> cases[] = {
        { "#include \"good.h\"\nfloat4 main() : SV_Position\n{ return mispelt; }", "test.hlsl:3: 'mispelt'" },
        { "\nfloat4 main() : SV_Position { return mispelt; }", "test.hlsl:2: 'mispelt'" },
        { "#include \"bad.h\"\n", "bad.h:2: 'wrong'" }, { "#include \"missing.h\"\n", "missing.h" },
        { "#include \"self.h\"\n", "self.h" },
        { "#include \"good.h\"\nfloat4x4 v;\nfloat4 other() v;", "test.hlsl:3: 'v'" },
        { "float4x4 v;\nfloat4 other() v;", "test.hlsl:2: 'v'" },
        { "float4x4 v;\nfloat4 other() : COLOR v;", "test.hlsl:2: 'v'" },
        { "\nfloat4 main( float4 a[2 ) : SV_Position { return 0; }", "test.hlsl:2: ')'" },
        { "\nfloat4 main( float4 a[ : COLOR ] ) : SV_Position { return 0; }", "test.hlsl:2: ':'" },
        { "\nfloat4 main( float4 a[cMisspelt + 1] : COLOR ) : SV_Position { return 0; }",
            "test.hlsl:2: 'cMisspelt'" },
        { "\nfloat4 main() : SV_Position {", "test.hlsl:2: '{' is never closed" },
        { "float4 main() : SV_Position {\n return max( 1, 2;\n}", "test.hlsl:2: '(' is never closed" },
        { "struct From { float3 place; };\nfloat4 main( From from ) : SV_Position { return from.place.x; }",
            "test.hlsl: 'from.place' has no semantic" },
        { "float Add( float x ) { return Add( x ); }\nfloat4 main() : SV_Position { return Add( 1 ); }",
            "test.hlsl: Linking vertex stage: Recursion detected:" },
        { "Texture2D map; SamplerComparisonState other;\n"
          "float4 main() : SV_Position { return map.SampleLevel( other, 0, 0 ); }",
            "test.hlsl:2: this needs a SamplerState" },
        { "Texture2D map;\nfloat4 main() : SV_Position { return map.Laod( 0 ); }", "test.hlsl:2: 'Laod'" },
        { "Texture2DArray maps; float4 Look( Texture2D map ) { return map.Load( 0 ); }\n"
          "float4 main() : SV_Position { return Look( maps ); }",
            "test.hlsl:2: this is another kind of texture" },
        { "float4x4 v;\nstatic const Texture2D<float4> a v;", "test.hlsl:2: 'v'" },
#ifndef VORL_SYSTEM_HEAP // it crashes the reader
        { "\nfloat4 main() : SV_Position { return float4( 1, float3( 2, float4 2 ) ); }\n", "test.hlsl:2: " },
#endif
        { "float2x2 m;\nfloat4 main() : SV_Position { return any( m ); }",
            "test.hlsl:2: the card has no matrices" },
        { "Texture2D map; SamplerState state; int2 at;\n"
          "float4 main() : SV_Position { return map.SampleLevel( state, 0, 0, at ); }",
            "test.hlsl:2: the card cannot run this" },
        { "float4 main() : SV_Position {\nTexture2D map; return map.Load( 0 ); }", "test.hlsl:2: the card" },
        { "Texture2D map; SamplerState plain : register( s1 ); SamplerComparisonState other : register( s1 "
          ");\n"
          "float4 main() : SV_Position { return map.SampleLevel( plain, 0, 0 ) + map.SampleCmpLevelZero( "
          "other, "
          "0, 0 ); }",
            "test.hlsl: the register of 'plain' has a sampler that compares" },
        { "Texture2D maps[2000000000]; float4 main() : SV_Position { return maps[7].Load( 0 ); }", "'maps'" },
        { "float4 other() : SV_Position { return 0; }", "'main': entrypoint not found" },
        { "", "'main': entrypoint not found" },
        { "float x = " + std::string( 100000, '(' ), "nested too deeply" } };
    const std::map<std::string, std::string> files{ { "good.h", "\n\n\nfloat good;" },
        { "bad.h", "\nfloat f() { return wrong; }" }, { "self.h", "#include \"self.h\"" } };
    for ( const bool rowMajor : { false, true } )
        for ( const auto& [text, error] : cases )
        {
            const Compiled compiled = Compile( { text, "test.hlsl", "main", "vs_5_0", rowMajor, {},
                [&]( const std::string& name )
                { return files.contains( name ) ? std::optional( files.at( name ) ) : std::nullopt; } } );
            EXPECT_EQ( compiled.code, "" );
            EXPECT_THAT( compiled.errors, HasSubstr( error ) );
            EXPECT_THAT( compiled.errors, testing::Not( HasSubstr( "\n" ) ) );
        }
}

TEST( Hlsl, AnIncludeMayWaitForTheShaderOfAnotherThread )
{
    const auto include = []( const std::string& )
    {
        std::string errors;
        std::thread( [&] { errors = Compile( { "", "other.hlsl", "main", "vs_5_0" } ).errors; } ).join();
        EXPECT_THAT( errors, HasSubstr( "other.hlsl" ) );
        return std::optional<std::string>( "float4 main() : SV_Position { return 0; }" );
    };
    EXPECT_EQ( Compile( { "#include \"a\"\n", "a.hlsl", "main", "vs_5_0", false, {}, include } ).errors, "" );
}

TEST( Hlsl, TheOlderCompilerIsReflectedUnlessItsCodeIsDamaged )
{
    const std::string text = "struct S { float a; int2 b; }; float4 first; S s[COUNT]; float4 main() : "
                             "SV_Target { return s[1].a; }";
    const D3D_SHADER_MACRO macros[] = { { "COUNT", "3" }, {} };
    ComPtr<ID3DBlob> code;
    ASSERT_EQ(
        D3DCompile( text.data(), text.size(), "", macros, nullptr, "main", "ps_5_0", 0, 0, &code, nullptr ),
        S_OK );

    ComPtr<ID3D12ShaderReflection> reflection;
    ASSERT_EQ(
        D3DReflect( code->GetBufferPointer(), code->GetBufferSize(), IID_PPV_ARGS( &reflection ) ), S_OK );
    ID3D12ShaderReflectionType* type =
        reflection->GetConstantBufferByIndex( 0 )->GetVariableByIndex( 1 )->GetType();
    D3D12_SHADER_TYPE_DESC whole, member;
    type->GetDesc( &whole );
    type->GetMemberTypeByIndex( 1 )->GetDesc( &member );
    EXPECT_EQ(
        std::tuple( whole.Class, whole.Elements, whole.Members ), std::tuple( D3D_SVC_STRUCT, 3u, 2u ) );
    EXPECT_EQ( std::tuple( member.Type, member.Columns, member.Offset ), std::tuple( D3D_SVT_INT, 2u, 4u ) );

    for ( SIZE_T size = 0; size < code->GetBufferSize(); ++size )
        EXPECT_EQ( D3DReflect( code->GetBufferPointer(), size, IID_PPV_ARGS( &reflection ) ), E_INVALIDARG );
}

TEST( Hlsl, EachExportOfALibraryTellsWhatItBinds )
{
    const std::string text = R"(
        struct Payload { float shadow; };
        RWTexture2D<float> result : register( u0 ); RaytracingAccelerationStructure scene : register( t0 );
        ByteAddressBuffer indices : register( t0, space1 );
        [shader( "raygeneration" )] void raygeneration()
        {
            RayDesc ray; Payload payload = { 1 };
            TraceRay( scene, RAY_FLAG_NONE, 0xFF, 0, 1, 0, ray, payload );
            result[DispatchRaysIndex().xy] = payload.shadow;
        }
        [shader( "anyhit" )] void anyhitIB16( inout Payload payload, in BuiltInTriangleIntersectionAttributes hit )
        {
            if ( indices.Load( PrimitiveIndex() ) == 0 ) IgnoreHit();
        } )";
    const DxcCreateInstanceProc create = LoadDxCompiler();
    ComPtr<IDxcLibrary> blobs;
    ComPtr<IDxcCompiler2> compiler;
    ComPtr<IDxcContainerReflection> container;
    create( CLSID_DxcLibrary, IID_PPV_ARGS( &blobs ) );
    create( CLSID_DxcCompiler, IID_PPV_ARGS( &compiler ) );
    create( CLSID_DxcContainerReflection, IID_PPV_ARGS( &container ) );
    ComPtr<IDxcBlobEncoding> source, errors;
    blobs->CreateBlobWithEncodingFromPinned( text.data(), UINT32( text.size() ), 0, &source );
    ComPtr<IDxcOperationResult> result;
    compiler->CompileWithDebug(
        source.Get(), L"rays", L"", L"lib_6_3", nullptr, 0, nullptr, 0, nullptr, &result, nullptr, nullptr );
    result->GetErrorBuffer( &errors );
    ASSERT_EQ( Com::GetBytes( errors.Get() ), "" );

    ComPtr<IDxcBlob> code;
    result->GetResult( &code );
    ASSERT_EQ( container->Load( code.Get() ), S_OK );
    ComPtr<ID3D12LibraryReflection> library;
    ASSERT_EQ( container->GetPartReflection( 0, IID_PPV_ARGS( &library ) ), S_OK );
    D3D12_FUNCTION_DESC function;
    D3D12_SHADER_INPUT_BIND_DESC binding;
    library->GetFunctionByIndex( 0 )->GetResourceBindingDesc( 1, &binding );
    EXPECT_EQ( binding.Type, D3D_SIT_RTACCELERATIONSTRUCTURE );
    library->GetFunctionByIndex( 1 )->GetDesc( &function );
    library->GetFunctionByIndex( 1 )->GetResourceBindingDesc( 0, &binding );
    EXPECT_THAT( function.Name, HasSubstr( "anyhitIB16" ) );
    EXPECT_EQ( std::tuple( function.BoundResources, binding.Type, binding.Space ),
        std::tuple( 1u, D3D_SIT_BYTEADDRESS, 1u ) );
}

TEST( WideText, GoesThereAndBack )
{
    EXPECT_EQ( Com::ToWide( "a\u00E9\u20AC\U0001F600" ), L"a\u00E9\u20AC\U0001F600" );
    EXPECT_EQ( Com::ToUtf8( L"a\u00E9\u20AC\U0001F600" ), "a\u00E9\u20AC\U0001F600" );
    EXPECT_EQ( Com::ToWide( "\x80z\xE2\x82" ), L"\uFFFDz\uFFFD" );
}
