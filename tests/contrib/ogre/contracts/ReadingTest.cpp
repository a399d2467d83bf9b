#include "RenderSystems.h"

using namespace Ogre;
using testing::Each;

namespace
{

/// Programs that read in ways of their own, checked by the colour that a draw over the whole picture gives.
struct Reading : Contract
{
    static constexpr const char* cCovering = R"(
        float4 main( uint id : SV_VertexID ) : SV_Position
        { return float4( id == 2 ? 3 : -1, id == 1 ? -3 : 1, 0, 1 ); } )";

    Reading()
    {
        for ( const auto& [texture, colour] : { std::pair( &red, 0xFF0000FF ), { &green, 0xFF00FF00 } } )
        {
            *texture = MakeTexture( "plain", TU_DYNAMIC, 1 );
            Write( **texture, colour );
        }
    }

    ~Reading() override { machine.draws = m_drewBefore; }

    static void Write( Texture& texture, std::uint32_t colour )
    {
        texture.getBuffer()->blitFromMemory( PixelBox( 1, 1, 1, PF_A8B8G8R8, &colour ) );
    }

    void Cover( RenderContext& context, DrawTarget* into, const PipelineStateDesc& look )
    {
        context.setRenderTarget( into );
        context.setViewport( into->getWholeViewport() );
        context.setPipelineState(
            backend->createPipelineState( look, nullptr, into, RenderOperation::OT_TRIANGLE_LIST ) );
        context.render( { &triangle->vertexData } );
    }

    std::vector<std::uint32_t> GetPixels( DrawWindow& window )
    {
        std::vector<std::uint32_t> pixels( window.getWidth() * window.getHeight() );
        window.copyContentsToMemory(
            PixelBox( window.getWidth(), window.getHeight(), 1, PF_A8B8G8R8, pixels.data() ) );
        return pixels;
    }

    TexturePtr red, green;

private:
    const bool m_drewBefore = machine.draws.exchange( true );
};

FOR_EACH_RENDER_SYSTEM( Reading );

} // namespace

TEST_P( Reading, ProgramsMayTakeTexturesAsTheyLike )
{
    DrawWindow* window = OpenWindow( 4, 4 );
    for ( const char* fragment : { "Texture2D other : register( t0 ); Texture2D map : register( t1 ); "
                                   "float4 main() : SV_Target { return map.Load( int3( 0, 0, 0 ) ); }",
              "Texture2D maps[3]; SamplerState first : register( s0 ); SamplerState second : register( s1 ); "
              "float4 main() : SV_Target { return maps[1].Sample( second, float2( 0, 0 ) ); }",
              "Texture2D maps[3]; SamplerState plain; "
              "float4 look( uniform int from ) "
              "{ float4 sum = 0; for ( int i = from; i < 3; ++i ) sum += maps[i].Sample( plain, 0 ); return "
              "sum; } "
              "float4 main() : SV_Target { return look( 0 ) - look( 2 ) - float4( 1, 0, 0, 1 ); }",
              "Texture2D maps[3]; SamplerState plain; float4 main( float4 at : SV_Position ) : SV_Target "
              "{ float4 sum = 0; for ( int i = 0; i < 3; ++i ) "
              "{ if ( i != 1 ) continue; if ( at.x < 0 ) break; sum += maps[i].Sample( plain, 0 ); } return "
              "sum; }",
              "Texture2D maps[3]; SamplerState plain; float4 main( float4 at : SV_Position ) : SV_Target "
              "{ return maps[at.x > 0].Sample( plain, 0 ); }",
              "Texture2D maps[3]; SamplerState plain; int Pick( float x ) { return x > 0; } "
              "float4 main( float4 at : SV_Position ) : SV_Target { return maps[Pick( at.x )].Sample( plain, "
              "0 ) + maps[Pick( at.x )].CalculateLevelOfDetail( plain, 0 * at.xy ); }",
              "Texture2D maps[3]; SamplerState plain; float4 main() : SV_Target { float4 sum = 0; "
              "for ( int x = 0; x < 2; ++x ) for ( int y = 0; y < 2; ++y ) "
              "sum += maps[1].Sample( plain, 0, int2( x, y ) ) / 4; return sum; }",
              "Texture2D maps[3]; SamplerState plain; static const int2 places[2] = { int2( 0, 0 ), "
              "int2( 1, 1 ) }; float4 main() : SV_Target { float4 sum = 0; for ( int i = 0; i < 2; ++i ) "
              "sum += maps[1].Sample( plain, 0, places[i] ) / 2; return sum; }",
              "Texture2D maps[3]; SamplerState plain; float Half( float x ) { return x / 2; } "
              "static const float one = Half( fmod( 5, 3 ) ); "
              "float4 main() : SV_Target { return maps[1].Sample( plain, 0 ) * one; }" } )
    {
        const PipelineStateDesc look = Describe( fragment, cCovering );
        Submit(
            [&]( RenderContext& context )
            {
                context.setTexture( 0, Stage::Fragment, red );
                context.setTexture( 1, Stage::Fragment, green );
                context.setTexture( 2, Stage::Fragment, red );
                Cover( context, window, look );
            } );
        EXPECT_THAT( GetPixels( *window ), Each( 0xFF00FF00 ) ) << fragment;
    }
}

TEST_P( Reading, ShadowFiltersCompareAlsoWhereTheMaterialCannotSaySo )
{
    DrawWindow* window = OpenWindow( 4, 4 );
    for ( const char* filter :
        { "SampleCmp( compare, 0, 0.75 )", "SampleCmpLevelZero( compare, 0, 0.75, int2( 1, 0 ) )",
            "GatherCmp( compare, 0, 0.75 ).y", "GatherCmpRed( compare, 0, 0.75, int2( 0, 1 ) ).y" } )
    {
        const PipelineStateDesc look =
            Describe( "Texture2D depths; SamplerComparisonState compare { ComparisonFunc = LESS; }; "
                      "float4 main() : SV_Target "
                      "{ return float4( 0, depths." +
                          std::string( filter ) + ", 0, 1 ); }",
                cCovering );
        for ( const auto& [depths, colour] : { std::pair( red, 0xFF00FF00 ), { green, 0xFF000000 } } )
        {
            Submit(
                [&]( RenderContext& context )
                {
                    context.setTexture( 0, Stage::Fragment, depths );
                    Cover( context, window, look );
                } );
            EXPECT_THAT( GetPixels( *window ), Each( colour ) ) << filter;
        }
    }
}

TEST_P( Reading, ATextureMayBeComparedAndReadAsItIs )
{
    const std::string samplers = "SamplerComparisonState compare; SamplerState plain; ";
    const std::string look =
        "float4 Look( Texture2D map, SamplerState plain, SamplerComparisonState compare ) { return float4( 1 "
        "- "
        "map.Sample( plain, 0 ).r, map.SampleCmpLevelZero( compare, 0, 0.75 ), 0, 1 ); } ";
    const std::string comparing =
        "Texture2D map; SamplerComparisonState compare; float4 main( uint id : SV_VertexID ) : SV_Position "
        "{ return float4( id == 2 ? 3 : -1, id == 1 ? -3 : 1, map.SampleCmpLevelZero( compare, 0, 0 ) * 0.1, "
        "1 "
        "); }";
    DrawWindow* window = OpenWindow( 4, 4 );
    for ( const auto& [fragment, vertex] :
        { std::pair(
              samplers + look +
                  "Texture2D depths; float4 main() : SV_Target { return Look( depths, plain, compare ); }",
              std::string( cCovering ) ),
            { samplers +
                    "Texture2D depths[2]; float4 main() : SV_Target { return float4( 1 - depths[0].Sample( "
                    "plain, 0 ).r, depths[0].SampleCmpLevelZero( compare, 0, 0.75 ), 0, 1 ); }",
                cCovering },
            // The unit is the same, but the vertex program has no texture there.
            { "Texture2D depths; SamplerState plain; float4 main() : SV_Target "
              "{ return depths.Sample( plain, 0 ).grba; }",
                comparing } } )
    {
        const PipelineStateDesc desc = Describe( fragment, vertex );
        Submit(
            [&]( RenderContext& context )
            {
                context.setTexture( 0, Stage::Fragment, red );
                Cover( context, window, desc );
            } );
        EXPECT_THAT( GetPixels( *window ), Each( 0xFF00FF00 ) ) << fragment;
    }
}

TEST_P( Reading, StagesHandOverBoolsAndThePixelKnowsItsSide )
{
    DrawWindow* window = OpenWindow( 4, 4 );
    for ( const char* type : { "bool", "uint", "int" } )
    {
        const std::string front = type + std::string( " front : SV_IsFrontFace" );
        const PipelineStateDesc look = Describe(
            "struct Kind { bool2 is : KIND; }; struct Input { Kind kind; }; float4 main( Input from, " +
                front + " ) : SV_Target { return float4( from.kind.is.x, from.kind.is.y && front, 0, 1 ); }",
            "float4 main( uint id : SV_VertexID, out bool2 is : KIND ) : SV_Position "
            "{ is = bool2( id > 9, id < 9 ); return float4( id == 2 ? 3 : -1, id == 1 ? -3 : 1, 0, 1 ); }" );
        Submit( [&]( RenderContext& context ) { Cover( context, window, look ); } );
        EXPECT_THAT( GetPixels( *window ), Each( 0xFF00FF00 ) ) << type;
    }
}

TEST_P( Reading, APixelKnowsItsDistance )
{
    DrawWindow* window = OpenWindow( 4, 4 );
    const PipelineStateDesc look = Describe( "float4 main( float4 at : SV_Position ) : SV_Target "
                                             "{ return float4( 0, abs( at.w - 4 ) < 0.01, 0, 1 ); }",
        "float4 main( uint id : SV_VertexID ) : SV_Position "
        "{ return 4 * float4( id == 2 ? 3 : -1, id == 1 ? -3 : 1, 0, 1 ); }" );
    Submit( [&]( RenderContext& context ) { Cover( context, window, look ); } );
    EXPECT_THAT( GetPixels( *window ), Each( 0xFF00FF00 ) );
}

TEST_P( Reading, FromAfarATextureLooksAsItWasWritten )
{
    DrawWindow* window = OpenWindow( 4, 4 );
    const TexturePtr map = MakeTexture( "map", TU_STATIC, 4, TEX_TYPE_2D, 2 );
    std::vector<std::uint32_t> pixels( 16, 0xFF00FF00 );
    map->getBuffer()->blitFromMemory( PixelBox( 4, 4, 1, PF_A8B8G8R8, pixels.data() ) );
    const auto look = [&]( const char* level )
    {
        const PipelineStateDesc state =
            Describe( "Texture2D map; SamplerState plain; float4 main() : SV_Target "
                      "{ return map.SampleLevel( plain, 0, " +
                          std::string( level ) + " ); }",
                cCovering );
        Submit(
            [&]( RenderContext& context )
            {
                context.setTexture( 0, Stage::Fragment, map );
                Cover( context, window, state );
            } );
        return GetPixels( *window );
    };
    EXPECT_THAT( look( "1" ), Each( 0xFF00FF00 ) );
    EXPECT_THAT( look( "2" ), Each( 0xFF00FF00 ) );

    pixels.assign( 4, 0xFF0000FF );
    map->getBuffer( 0, 1 )->blitFromMemory( PixelBox( 2, 2, 1, PF_A8B8G8R8, pixels.data() ) );
    EXPECT_THAT( look( "1" ), Each( 0xFF0000FF ) );
    EXPECT_THAT( look( "2" ), Each( 0xFF00FF00 ) );
}

TEST_P( Reading, HillsComeFromATextureThatTheVertexProgramSamples )
{
    DrawWindow* window = OpenWindow( 4, 4 );
    const PipelineStateDesc look =
        Describe( "float4 main( float4 colour : COLOR ) : SV_Target { return colour; }",
            R"( Texture2D hills; SamplerState hillSampler;
            float4 main( uint id : SV_VertexID, out float4 colour : COLOR ) : SV_Position
            {
                colour = hills.SampleLevel( hillSampler, float2( 0.5, 0.5 ), 0 );
                return float4( id == 2 ? 3 : -1, id == 1 ? -3 : 1, 0, 1 );
            } )" );
    for ( const auto& [hills, colour] : { std::pair( red, 0xFF0000FF ), { green, 0xFF00FF00 } } )
    {
        Submit(
            [&]( RenderContext& context )
            {
                context.setTexture( 0, Stage::Vertex, hills );
                Cover( context, window, look );
            } );
        EXPECT_THAT( GetPixels( *window ), Each( colour ) );
    }
}

TEST_P( Reading, EachFrameShowsThePictureThatWasWrittenBeforeItInAWindowOfAnySize )
{
    DrawWindow* window = OpenWindow( 4, 4 );
    const PipelineStateDesc look = Describe(
        "Texture2D film; float4 main() : SV_Target { return film.Load( int3( 0, 0, 0 ) ); }", cCovering );
    for ( std::uint32_t frame = 0; frame < 20; ++frame )
    {
        window->setSize( 3 + frame % 5, 4 );
        backend->beginFrame();
        Write( *red, 0xFF000000 | frame );
        Submit(
            [&]( RenderContext& context )
            {
                context.setTexture( 0, Stage::Fragment, red );
                Cover( context, window, look );
                context.restoreRenderTarget( window );
            } );
        Write( *red, 0xFFFFFFFF ); // for the next one
        ASSERT_EQ( window->getWidth(), 3 + frame % 5 );
        EXPECT_THAT( GetPixels( *window ), Each( 0xFF000000 | frame ) );
        window->swapBuffers( 0 );
    }
}
