#include <filesystem>
#include <fstream>

#include <OgreLogManager.h>
#include <OgreRoot.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include <contrib/ogre/render/HlslCompiler.h>
#include <contrib/ogre/render/RootBridge.h>

using namespace Ogre;
using namespace testing;
using Vorl::ProgramStage;

namespace
{

/// With the newer compiler and with the older one.
struct HlslProgramTest : TestWithParam<bool>
{
    HlslProgramTest()
    {
        setenv( "HOME", ( folder / "" ).c_str(), true );
        log.createLog( "", true, false, true );
        root.emplace( "", "", "" );
        RenderCapabilities capabilities;
        capabilities.shaderModel63 = capabilities.rayTracing = GetParam();
        bridge.emplace( capabilities );
        factory.emplace(
            GetParam() ? HlslProgramFactory::Api::D3D12 : HlslProgramFactory::Api::D3D11, capabilities );
    }

    std::shared_ptr<HlslProgram> Load(
        ProgramStage stage, const String& source, const NameValuePairList& parameters )
    {
        const auto program =
            std::static_pointer_cast<HlslProgram>( HighLevelGpuProgramManager::getSingleton().createProgram(
                "program" + std::to_string( ++count ), RGN_DEFAULT, "hlsl", GPT_VERTEX_PROGRAM ) );
        program->setStage( stage );
        program->setSourceOfFile( "shaders/wall/main.hlsl", source );
        for ( const auto& [name, value] : parameters )
            EXPECT_TRUE( program->setParameter( name, value ) ) << name;
        program->load();
        return program;
    }

    auto LoadPixelProgram( const String& source, NameValuePairList parameters = {} )
    {
        parameters.emplace( "target", "ps_5_0" );
        return Load( ProgramStage::Fragment, source, parameters );
    }

    void Mount( const std::map<String, String>& files )
    {
        for ( const auto& [name, text] : files )
        {
            std::filesystem::create_directories(
                std::filesystem::path( folder / "data/" + name ).parent_path() );
            std::ofstream( folder / "data/" + name ) << text;
        }
        ResourceGroupManager::getSingleton().addResourceLocation(
            folder / "data", "FileSystem", "other", true );
    }

    ReportRecorder reports;
    TemporaryFolder folder;
    LogManager log;
    std::optional<Root> root;
    std::optional<RootBridge> bridge;
    std::optional<HlslProgramFactory> factory;
    int count = 0;
};

constexpr const char* cPlain = "float4 main() : SV_Target { return 1; }";

} // namespace

TEST( HlslDefines, AreSplitIntoNamesAndValues )
{
    EXPECT_THAT( parseHlslDefines( ";A;B=2,,C=,D=x=y" ),
        ElementsAre( Pair( "A", "1" ), Pair( "B", "2" ), Pair( "C", "" ), Pair( "D", "x=y" ) ) );
}

TEST_P( HlslProgramTest, KeepsTheConstantsAtB0AndWhatIsBoundAlsoAfterAReload )
{
    const auto program = LoadPixelProgram( R"(
        struct Lamp { float3 colour; int kind; };
        cbuffer Aside : register( b1 ) { float4 other; };
        cbuffer Own : register( b0 ) { float3 _tint; uint count; Lamp lamp; row_major float3x4 bones[BONES]; };
        cbuffer Elsewhere : register( b0, space1 ) { float4 far; };
        Texture2D map : register( t0 ); Buffer<float4> list : register( t1 ); SamplerState filter;
        float4 main() : SV_Target
        { return other + far + _tint.x * count + lamp.kind + bones[1][0] + map.Sample( filter, 0 ) + list[0]; })",
        { { "preprocessor_defines", "BONES=2" } } );
    for ( int round = 0; round < 2; ++round, program->reload() )
    {
        ASSERT_TRUE( program->getCode() );
        EXPECT_EQ( program->getCode()->bindings, ( BindingCounts{ 2, 1, 1, 1 } ) );
        EXPECT_EQ( program->getConstantBufferSize(), 128u );
        std::vector<std::tuple<String, unsigned, unsigned, bool, bool>> found;
        for ( const Vorl::ShaderConstant& constant : program->getConstantLayout()->GetConstants() )
            found.emplace_back( constant.name.GetString(), constant.offset, constant.GetValueCount(),
                constant.isInteger, constant.isRowMajor );
        EXPECT_THAT( found,
            ElementsAre( FieldsAre( "tint", 0, 3, false, false ), FieldsAre( "count", 12, 1, true, false ),
                FieldsAre( "lamp.colour", 16, 3, false, false ), FieldsAre( "lamp.kind", 28, 1, true, false ),
                FieldsAre( "bones", 32, 24, false, true ) ) );
    }
}

TEST_P( HlslProgramTest, NeedsRegistersUpToTheLastThatItUses )
{
    const auto arrays = LoadPixelProgram( R"(
        Texture2D unused, map, rows[3]; ByteAddressBuffer list : register( t6 ); SamplerState none, filter;
        float4 main() : SV_Target { return map.Sample( filter, 0 ) + rows[1].Sample( filter, 0 ) + list.Load( 0 ); })" );
    ASSERT_TRUE( arrays->getCode() );
    const BindingCounts& needed = arrays->getCode()->bindings;
    EXPECT_EQ( needed.textures + needed.buffers, 7u );
    EXPECT_GE( needed.textures, 4u );
    EXPECT_FALSE( LoadPixelProgram(
        "ByteAddressBuffer list : register( t0 ); Texture2D map : register( t1 ); "
        "float4 main() : SV_Target { return map.Load( int3( 0, 0, 0 ) ) + list.Load( 0 ); }" )
                      ->isSupported() );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "have to follow those of textures" ) ) );
}

TEST_P( HlslProgramTest, KnowsItsInputsAlsoFromCodeThatWasCompiledEarlier )
{
    const auto compiled = Load( ProgramStage::Vertex,
        "float4 go( float4 at : POSITION, float2 uv : TEXCOORD1, uint id : SV_VertexID ) : SV_Position { "
        "return at + uv.x + id; }",
        { { "target", "vs_5_0" }, { "entry_point", "go" } } );
    const String bytes = compiled->getCode()->bytes;
    compiled->unload();
    EXPECT_FALSE( compiled->getCode() );
    compiled->setMicrocode( bytes );
    compiled->load();
    EXPECT_THAT(
        compiled->getCode()->inputs, ElementsAre( FieldsAre( "POSITION", 0, false ),
                                         FieldsAre( "TEXCOORD", 1, false ), FieldsAre( _, 0, true ) ) );
    compiled->unload();
    compiled->setMicrocode( bytes.substr( 0, bytes.size() / 2 ) );
    compiled->load();
    EXPECT_FALSE( compiled->isSupported() );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "`program1`" ) ) );
}

TEST_P( HlslProgramTest, IsSupportedByItsTargetAndWhatItRequires )
{
    EXPECT_EQ( LoadPixelProgram( cPlain )->getParameter( "target" ), GetParam() ? "ps_6_0" : "ps_5_0" );
    EXPECT_EQ( LoadPixelProgram( cPlain, { { "target", "ps_3_0" } } )->isSupported(), GetParam() );
    EXPECT_TRUE(
        LoadPixelProgram( cPlain, { { "target", "ps_3_0" }, { "enable_backwards_compatibility", "true" } } )
            ->getCode() );
    EXPECT_EQ( LoadPixelProgram( cPlain, { { "required_capabilities", "RSC_OTHER, RSC_RAYTRACING" } } )
                   ->isSupported(),
        GetParam() );
    EXPECT_FALSE( LoadPixelProgram( cPlain, { { "target", "hs_5_0" } } )->isSupported() );

    const auto library = Load( ProgramStage::RayTracing, R"(
        RWTexture2D<float4> picture; float4 tint;
        struct Payload { float hit; };
        [shader( "raygeneration" )] void raygeneration() { picture[uint2( 0, 0 )] = tint; }
        [shader( "miss" )] void miss( inout Payload payload ) { payload.hit = 0; })",
        { { "target", "lib" } } );
    ASSERT_EQ( library->isSupported(), GetParam() );
    if ( !GetParam() )
        return;
    const auto& exports = library->getCode()->exports;
    EXPECT_EQ( exports[0], ( BindingCounts{ .constantBuffers = 1, .textureUavs = 1 } ) );
    EXPECT_EQ( exports[1], BindingCounts() );
    EXPECT_FALSE( exports[2] );
    EXPECT_EQ( library->getConstantBufferSize(), 16u );
}

TEST_P( HlslProgramTest, FindsIncludesAndReportsWhatDoesNotCompile )
{
    Mount( { { "top.hlsl", "#define A 1\n" }, { "shaders/up.hlsl", "#define B 1\n" },
        { "shaders/wall/beside.hlsl", "#define C 1\n" } } );
    EXPECT_TRUE(
        LoadPixelProgram( "#include \"a/b/top.hlsl\"\n#include \"../up.hlsl\"\n#include \"./beside.hlsl\"\n"
                          "float4 main() : SV_Target { return A + B + C; }" )
            ->getCode() );

    EXPECT_FALSE( LoadPixelProgram( "#include \"gone.hlsl\"\n" + String( cPlain ) )->isSupported() );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( AllOf( HasSubstr( "`program2`" ), HasSubstr( "gone.hlsl" ) ) ) );
    const char* const typo = "float4 main() : SV_Target { return colur; }";
    const auto misspelt = LoadPixelProgram( typo );
    EXPECT_FALSE( LoadPixelProgram( typo )->isSupported() );
    const auto isTold = []( const char* program )
    { return AllOf( HasSubstr( program ), HasSubstr( "colur" ) ); };
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( isTold( "`program3`" ), isTold( "`program4`" ) ) );
    for ( const char* edit : { typo, cPlain, typo } )
    {
        misspelt->setSource( edit );
        misspelt->reload();
        EXPECT_EQ( misspelt->isSupported() && misspelt->getCode(), edit == cPlain );
        if ( edit == typo )
        {
            EXPECT_THAT( reports.TakeAssertions(), ElementsAre( isTold( "`program3`" ) ) );
        }
    }
}

TEST_P( HlslProgramTest, TakesMarkedFilesAndThoseThatWantToBeIncludedOnce )
{
    const String mark = "\xEF\xBB\xBF";
    Mount( { { "light/lamp.hlsl", mark + "#pragma once\r\nfloat lamp() { return 1; }\r\n" },
        { "light/all.hlsl", "#include \"lamp.hlsl\"\n" } } );
    // Only the newer compiler looks beside an included file.
    const String again = GetParam() ? "light/all.hlsl" : "../../light/lamp.hlsl";
    EXPECT_TRUE( LoadPixelProgram( mark + "#include \"light/lamp.hlsl\"\n#include \"" + again +
                                   "\"\nfloat4 main() : SV_Target { return lamp(); }" )
                     ->getCode() );
}

INSTANTIATE_TEST_SUITE_P( Compilers, HlslProgramTest, Bool() );
