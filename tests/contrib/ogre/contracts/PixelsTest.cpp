#include "RenderSystems.h"

#include <cmath>

#include <contrib/ogre/texture/FileTexture.h>

using namespace Ogre;

namespace
{

/// What the programs are given.
struct Values
{
    ColourValue colour{};
    float depth = 0;
};

/// What a draw that covers the whole target does, besides its program.
struct Look
{
    std::string fragment = "float4 main() : SV_Target { return colour; }";
    BlendStateDesc blend;
    RasterizerStateDesc rasterizer;
    DepthStencilStateDesc depth{ .depthCheck = false };
    SamplerDesc sampler;
    std::string vertex = R"(
        float4 main( uint id : SV_VertexID, out float2 uv : TEXCOORD ) : SV_Position
        {
            uv = float2( id == 2 ? 2 : 0, id == 1 ? 2 : 0 );
            return float4( uv.x * 2 - 1, 1 - uv.y * 2, depth, 1 );
        } )";
};

/// Compares small pictures with what they are computed to be. Their pixels are counted from the top left corner.
struct Pixels : Contract
{
    static constexpr unsigned cEdge = 4;

    using Expected = std::function<ColourValue( unsigned x, unsigned y )>;

    Pixels()
    {
        window = OpenWindow( cEdge, cEdge );
        values = backend->getBufferManager().createUniformBuffer( cMaxDraws * 256 );
        target->setStencilWanted( true );
        backend->setDepthBufferFor( *target );
    }

    const Vorl::ShaderProgram* GetProgram( Stage stage, const std::string& source )
    {
        const Vorl::ShaderProgram*& program = known[{ stage, source }];
        if ( !program )
            program = &AddProgram( stage, "float4 colour; float depth; " + source );
        return program;
    }

    void Cover( RenderContext& context, DrawTarget* into, const Look& look, const Values& given = {},
        std::vector<TexturePtr> textures = {} )
    {
        PipelineStateDesc state( look.blend, look.rasterizer, look.depth, { look.sampler } );
        state.vertexProgram = GetProgram( Stage::Vertex, look.vertex );
        state.fragmentProgram = GetProgram( Stage::Fragment, look.fragment );
        context.setPipelineState(
            backend->createPipelineState( state, nullptr, into, RenderOperation::OT_TRIANGLE_LIST ) );
        const std::size_t place = 256 * ( draws++ % cMaxDraws );
        const float numbers[] = {
            given.colour.r, given.colour.g, given.colour.b, given.colour.a, given.depth };
        values->writeData( place, sizeof( numbers ), numbers );
        for ( const Stage stage : { Stage::Vertex, Stage::Fragment } )
            context.setConstantBuffer( stage, values.get(), 256, place );
        for ( std::uint8_t unit = 0; const TexturePtr& texture : textures )
            context.setTexture( unit++, Stage::Fragment, texture );
        context.render( { &triangle->vertexData } );
    }

    static void Begin( RenderContext& context, DrawTarget* into )
    {
        context.setRenderTarget( into );
        context.setViewport( into->getWholeViewport() );
    }

    /// Draws into the picture, which begins as transparent black, with depth 0.5 and stencil 0.
    void Check(
        const std::string& name, const std::function<void( RenderContext& )>& draw, const Expected& expected )
    {
        const Look show{ .fragment = "Texture2D map; float4 main( float4 at : SV_Position ) : SV_Target { "
                                     "return map.Load( int3( at.xy, 0 ) ); }" };
        Submit(
            [&]( RenderContext& recording )
            {
                Begin( recording, target );
                recording.clearFrameBuffer(
                    FBT_COLOUR | FBT_DEPTH | FBT_STENCIL, ColourValue::ZERO, 0.5f, 0 );
                draw( recording );
                Begin( recording, window );
                Cover( recording, window, show, {}, { picture } );
            } );
        std::array<std::uint8_t, cEdge * cEdge * 4> bytes;
        window->copyContentsToMemory( PixelBox( cEdge, cEdge, 1, PF_A8B8G8R8, bytes.data() ) );
        std::ostringstream differences;
        for ( unsigned y = 0; y < cEdge; ++y )
            for ( unsigned x = 0; x < cEdge; ++x )
            {
                ColourValue found, wanted = expected( x, y );
                wanted.saturate();
                PixelUtil::unpackColour( &found, PF_A8B8G8R8, &bytes[( y * cEdge + x ) * 4] );
                const ColourValue difference = found - wanted;
                for ( unsigned channel = 0; channel < 4; ++channel )
                    if ( std::abs( difference[channel] ) > 1.5f / 255 )
                    {
                        differences << x << ", " << y << " is " << found << ", not " << wanted << '\n';
                        break;
                    }
            }
        if ( !differences.str().empty() )
            ADD_FAILURE() << name << '\n' << differences.str();
    }

    void Check( const std::string& name, const Look& look, const std::vector<TexturePtr>& textures,
        const Expected& expected )
    {
        Check(
            name, [&]( RenderContext& recording ) { Cover( recording, target, look, {}, textures ); },
            expected );
    }

    static constexpr std::size_t cMaxDraws = 256;

    DrawWindow* window;
    HardwareUniformBufferSharedPtr values;
    std::size_t draws = 0;
    std::map<std::pair<Stage, std::string>, const Vorl::ShaderProgram*> known;
};

FOR_EACH_RENDER_SYSTEM( Pixels );

} // namespace

TEST_P( Pixels, CornersAreWhereTheyShouldBeAndOneSideIsCulled )
{
    // The triangle covers the upper right quarter, and is clockwise.
    const float offset[] = { 0, 0, 0.5f, -0.5f };
    constants->writeData( 0, sizeof( offset ), offset );
    for ( const auto& [culling, drawn] :
        { std::pair( CULL_NONE, true ), { CULL_CLOCKWISE, false }, { CULL_ANTICLOCKWISE, true } } )
    {
        PipelineStateDesc state( {}, { .cullingMode = culling }, { .depthCheck = false } );
        state.vertexProgram = desc.vertexProgram;
        state.fragmentProgram = GetProgram( Stage::Fragment, "float4 main() : SV_Target { return 1; }" );
        Check(
            "culling " + std::to_string( culling ),
            [&]( RenderContext& recording )
            {
                Prepare( recording, target, &state );
                recording.render( triangle->operation );
            },
            [&]( unsigned x, unsigned y )
            { return drawn && x >= cEdge / 2 && y < cEdge / 2 ? ColourValue::White : ColourValue::ZERO; } );
    }

    Check(
        "scissor",
        [&]( RenderContext& recording )
        {
            recording.setScissorRect( true, 1, 2, 3, 3 );
            Cover( recording, target, {}, { ColourValue::Green } );
        },
        []( unsigned x, unsigned y )
        { return ( x == 1 || x == 2 ) && y == 2 ? ColourValue::Green : ColourValue::ZERO; } );
    Check(
        "viewport",
        [&]( RenderContext& recording )
        {
            recording.setViewport( { 2, 1, 1, 3 } );
            Cover( recording, target, {}, { ColourValue::Red } );
        },
        []( unsigned x, unsigned y ) { return x == 2 && y > 0 ? ColourValue::Red : ColourValue::ZERO; } );
}

TEST_P( Pixels, ColoursBlendByEveryFactorAndOperation )
{
    const ColourValue source( 0.2f, 0.4f, 0.8f, 0.6f ), dest( 0.6f, 0.2f, 0.4f, 0.8f );
    const auto getFactor = [&]( SceneBlendFactor factor ) -> ColourValue
    {
        const ColourValue one( 1, 1, 1, 1 );
        const auto spread = []( float value ) { return ColourValue( value, value, value, value ); };
        const ColourValue factors[] = { one, ColourValue::ZERO, dest, source, one - dest, one - source,
            spread( dest.a ), spread( source.a ), spread( 1 - dest.a ), spread( 1 - source.a ) };
        return factors[factor];
    };
    const auto combine = [&]( SceneBlendFactor of, SceneBlendFactor df, SceneBlendOperation operation,
                             unsigned channel ) -> float
    {
        const float s = source[channel], d = dest[channel];
        const float sf = s * getFactor( of )[channel], dfd = d * getFactor( df )[channel];
        const float results[] = { sf + dfd, sf - dfd, dfd - sf, std::min( s, d ), std::max( s, d ) };
        return results[operation];
    };
    for ( int index = 0; index < 20; ++index )
    {
        const auto sourceFactor = SceneBlendFactor( index % 10 );
        const auto destFactor = SceneBlendFactor( ( index + 3 ) % 10 );
        const auto operation = SceneBlendOperation( index % 5 );
        const BlendStateDesc blend{ .sourceFactor = sourceFactor,
            .destFactor = destFactor,
            .operation = operation,
            .separateAlpha = index >= 10,
            .sourceFactorAlpha = SBF_ONE,
            .destFactorAlpha = SBF_SOURCE_ALPHA,
            .alphaOperation = SBO_REVERSE_SUBTRACT,
            .writeGreen = index != 7 };
        Check(
            "blending " + std::to_string( index ),
            [&]( RenderContext& recording )
            {
                Cover( recording, target, {}, { dest } );
                Cover( recording, target, { .blend = blend }, { source } );
            },
            [&]( unsigned, unsigned )
            {
                ColourValue result;
                for ( unsigned channel = 0; channel < 4; ++channel )
                    result[channel] =
                        channel == 3 && blend.separateAlpha
                            ? combine( SBF_ONE, SBF_SOURCE_ALPHA, SBO_REVERSE_SUBTRACT, channel )
                            : combine( sourceFactor, destFactor, operation, channel );
                result.g = blend.writeGreen ? result.g : dest.g;
                return result;
            } );
    }
}

TEST_P( Pixels, DepthAndStencilDecideWhatIsDrawn )
{
    const auto passes = []( CompareFunction function, float value, float with )
    {
        const bool results[] = { false, true,
            value<with, value <= with, value == with, value != with, value >= with, value> with };
        return results[function];
    };
    for ( int function = CMPF_ALWAYS_FAIL; function <= CMPF_GREATER; ++function )
        Check(
            "depth " + std::to_string( function ),
            [&]( RenderContext& recording )
            {
                for ( int column = 0; column < 3; ++column )
                {
                    recording.setScissorRect( true, column, 0, column + 1, cEdge );
                    Cover( recording, target, { .depth = { .depthFunction = CompareFunction( function ) } },
                        { ColourValue::Red, 0.25f * float( column + 1 ) } );
                }
                recording.setScissorRect( false, 0, 0, 0, 0 );
                Cover( recording, target, // what has been written is nearer
                    { .depth = { .depthWrite = false, .depthFunction = CMPF_EQUAL } },
                    { ColourValue::Green, 0.25f } );
            },
            [&]( unsigned x, unsigned )
            {
                const float depth = 0.25f * float( x + 1 );
                const bool drawn = x < 3 && passes( CompareFunction( function ), depth, 0.5f );
                return !drawn ? ColourValue::ZERO : x == 0 ? ColourValue::Green : ColourValue::Red;
            } );

    // Each action starts from 0 in the left half and from 255 in the right one.
    for ( int action = 0; action <= int( StencilAction::Invert ); ++action )
        for ( const bool depthFails : { false, true } )
        {
            const auto act = StencilAction( action );
            const std::uint8_t results[][2] = {
                { 0, 255 }, { 0, 0 }, { 7, 7 }, { 1, 255 }, { 0, 254 }, { 1, 0 }, { 255, 254 }, { 255, 0 } };
            Check(
                "stencil " + std::to_string( action ),
                [&]( RenderContext& recording )
                {
                    recording.setStencilReference( 255 );
                    recording.setScissorRect( true, cEdge / 2, 0, cEdge, cEdge );
                    Cover( recording, target,
                        { .depth = { .depthCheck = false,
                              .stencil = true,
                              .twoSided = true,
                              .stencilPass = StencilAction::Replace } } );
                    recording.setScissorRect( false, 0, 0, 0, 0 );
                    recording.setStencilReference( 7 );
                    Cover( recording, target,
                        { .depth = { .stencil = true,
                              .twoSided = true,
                              .stencilPass = depthFails ? StencilAction::Keep : act,
                              .stencilDepthFail = depthFails ? act : StencilAction::Keep } },
                        { ColourValue::ZERO, depthFails ? 0.75f : 0.25f } );
                    for ( const unsigned half : { 0, 1 } )
                    {
                        recording.setStencilReference( results[action][half] );
                        recording.setScissorRect(
                            true, int( half * cEdge / 2 ), 0, int( ( half + 1 ) * cEdge / 2 ), cEdge );
                        Cover( recording, target,
                            { .depth = { .depthCheck = false,
                                  .stencil = true,
                                  .twoSided = true,
                                  .stencilFunction = CMPF_EQUAL } },
                            { ColourValue::Blue } );
                    }
                },
                []( unsigned, unsigned ) { return ColourValue::Blue; } );
        }
}

TEST_P( Pixels, TexturesAreFilteredAndGoOnBeyondTheirEdges )
{
    const TexturePtr row = MakeTexture( "row", TU_STATIC, 4 );
    std::array<std::uint32_t, 16> texels;
    for ( unsigned index = 0; index < 16; ++index )
        texels[index] = 0xFF000000 | ( index % 4 ) * 0x40;
    row->getBuffer()->blitFromMemory( PixelBox( 4, 4, 1, PF_A8B8G8R8, texels.data() ) );

    const auto getTexel = []( TextureAddressingMode mode, int at ) -> ColourValue
    {
        if ( mode == TAM_BORDER && ( at < 0 || at > 3 ) )
            return ColourValue( 0, 0.5f, 1, 1 );
        const int mirrored = ( at % 8 + 8 ) % 8;
        const int index = mode == TAM_WRAP     ? ( at % 4 + 4 ) % 4
                          : mode == TAM_MIRROR ? ( mirrored > 3 ? 7 - mirrored : mirrored )
                                               : std::clamp( at, 0, 3 );
        return ColourValue( float( index * 0x40 ) / 255, 0, 0, 1 );
    };
    for ( const TextureAddressingMode mode : { TAM_WRAP, TAM_MIRROR, TAM_CLAMP, TAM_BORDER } )
        for ( const bool linear : { false, true } )
            for ( const int first : { -4, 0, 4 } )
            {
                const FilterOptions filter = linear ? FO_LINEAR : FO_POINT;
                const std::string shift = std::to_string( ( float( first ) + ( linear ? 0.25f : 0 ) ) / 4 );
                Check( "texture " + std::to_string( mode ) + ' ' + std::to_string( linear ),
                    { .fragment =
                            "Texture2D map; SamplerState s; float4 main( float4 p : SV_Position, float2 uv "
                            ": TEXCOORD ) : SV_Target { return map.Sample( s, uv + float2( " +
                            shift + ", 0 ) ); }",
                        .sampler = { filter, filter, FO_POINT, 1, ColourValue( 0, 0.5f, 1, 1 ),
                            CMPF_ALWAYS_FAIL, mode, mode, mode } },
                    { row },
                    [&]( unsigned x, unsigned )
                    {
                        const int at = first + int( x );
                        return linear ? getTexel( mode, at ) * 0.75f + getTexel( mode, at + 1 ) * 0.25f
                                      : getTexel( mode, at );
                    } );
            }
}

TEST_P( Pixels, LevelsFacesAndFormatsAreTold )
{
    const TexturePtr levels = MakeTexture( "levels", TU_STATIC, 16, TEX_TYPE_2D, 4 );
    const TexturePtr cube = MakeTexture( "cube", TU_STATIC, 4, TEX_TYPE_CUBE_MAP );
    const auto getColour = []( unsigned index ) { return ColourValue( 0.2f * float( index ), 0.4f, 1, 1 ); };
    const auto fill = []( HardwarePixelBuffer& buffer, const ColourValue& colour )
    {
        std::vector<std::uint32_t> texels( buffer.getWidth() * buffer.getHeight(), colour.getAsABGR() );
        buffer.blitFromMemory(
            PixelBox( buffer.getWidth(), buffer.getHeight(), 1, PF_A8B8G8R8, texels.data() ) );
    };
    for ( unsigned level = 0; level < 5; ++level )
        fill( *levels->getBuffer( 0, level ), getColour( level ) );
    for ( unsigned face = 0; face < 6; ++face )
        fill( *cube->getBuffer( face ), getColour( face ) );

    const std::string begin = "SamplerState s; float4 main( float4 p : SV_Position, float2 uv : TEXCOORD ) : "
                              "SV_Target { return ";
    // 16 texels on 4 pixels: two levels down.
    Check( "chosen level", { .fragment = "Texture2D map; " + begin + "map.Sample( s, uv ); }" }, { levels },
        [&]( unsigned, unsigned ) { return getColour( 2 ); } );
    const char* const ways[] = { "1, 0, 0", "-1, 0, 0", "0, 1, 0", "0, -1, 0", "0, 0, 1", "0, 0, -1" };
    for ( unsigned face = 0; face < 6; ++face )
        Check( ways[face],
            { .fragment = "TextureCube map; " + begin + "map.SampleLevel( s, float3( " + ways[face] +
                          " ), 0 ); }" },
            { cube }, [&]( unsigned, unsigned ) { return getColour( face ); } );

    const ColourValue colour( 0.25f, 0.5f, 0.75f, 1 );
    for ( const PixelFormat format : { PF_A8B8G8R8, PF_A8R8G8B8, PF_X8R8G8B8, PF_L8, PF_R8, PF_RG8,
              PF_FLOAT16_RGBA, PF_FLOAT32_RGBA, PF_FLOAT32_R, PF_SHORT_RGBA } )
        for ( const bool drawn : { false, true } )
        {
            const TexturePtr texture = TextureManager::getSingleton().createManual(
                "format", RGN_DEFAULT, TEX_TYPE_2D, 1, 1, 0, format, drawn ? TU_RENDERTARGET : TU_STATIC );
            TextureManager::getSingleton().remove( texture );
            std::array<std::byte, 16> texel{};
            PixelUtil::packColour( colour, texture->getFormat(), texel.data() );
            if ( !drawn )
                texture->getBuffer()->blitFromMemory(
                    PixelBox( 1, 1, 1, texture->getFormat(), texel.data() ) );
            ColourValue expected;
            PixelUtil::unpackColour( &expected, texture->getFormat(), texel.data() );
            const unsigned channels = unsigned( PixelUtil::getComponentCount( texture->getFormat() ) );
            Check(
                PixelUtil::getFormatName( format ) + ( drawn ? " drawn" : " written" ),
                [&]( RenderContext& recording )
                {
                    if ( drawn )
                    {
                        Begin( recording, GetTarget( texture ) );
                        Cover( recording, GetTarget( texture ), {}, { colour } );
                        Begin( recording, target );
                    }
                    Cover( recording, target,
                        { .fragment = "Texture2D map; " + begin + "map.Sample( s, uv ); }" }, {},
                        { texture } );
                },
                [&]( unsigned, unsigned ) {
                    return ColourValue(
                        expected.r, channels > 1 ? expected.g : 0, channels > 2 ? expected.b : 0, 1 );
                } );
        }
}

TEST_P( Pixels, TexturesWithGammaAreReadAndWrittenLinearly )
{
    const auto toLinear = []( float value ) { return std::pow( ( value + 0.055f ) / 1.055f, 2.4f ); };
    const ColourValue stored( 0.2f, 0.4f, 0.8f, 0.6f );
    const ColourValue linear( toLinear( stored.r ), toLinear( stored.g ), toLinear( stored.b ), stored.a );
    for ( const bool drawn : { false, true } )
    {
        const TexturePtr texture = TextureManager::getSingleton().create( "gamma", RGN_DEFAULT );
        TextureManager::getSingleton().remove( texture );
        const std::uint8_t texel[] = { 51, 102, 204, 153 };
        static_cast<Vorl::FileTexture&>( *texture )
            .SetLevels( { { TEX_TYPE_2D, DXGI_FORMAT_R8G8B8A8_UNORM_SRGB },
                std::vector<std::uint8_t>( std::begin( texel ), std::end( texel ) ) } );
        texture->setUsage( drawn ? TU_RENDERTARGET : TU_STATIC );
        texture->load();
        Check(
            drawn ? "drawn" : "written",
            [&]( RenderContext& recording )
            {
                if ( drawn )
                {
                    Begin( recording, GetTarget( texture ) );
                    Cover( recording, GetTarget( texture ), {}, { linear } );
                    Begin( recording, target );
                }
                Cover( recording, target,
                    { .fragment = "Texture2D map; float4 main() : SV_Target { return map.Load( 0 ); }" }, {},
                    { texture } );
            },
            [&]( unsigned, unsigned ) { return linear; } );
    }
}

TEST_P( Pixels, ConstantsAndBuffersLieWhereProgramsLookForThem )
{
    const std::string declarations = R"(
        struct Light { float range; float3 place; };
        cbuffer Numbers { float3 a; float2 b; float c; row_major float3x4 rows; float3x3 columns; float list[2]; float d;
            Light lights[3]; float e; };
        StructuredBuffer<Light> stored; )";
    const std::pair<const char*, int> cases[] = { { "a.z", 2 }, { "b.y", 5 }, { "c", 6 }, { "rows[1].z", 14 },
        { "columns[1].z", 29 }, { "list[1]", 36 }, { "d", 37 }, { "lights[1].range", 44 },
        { "lights[2].place.y", 50 }, { "e", 52 }, { "stored[2].place.x", 9 } };
    std::array<float, 64> numbers;
    for ( std::size_t index = 0; index < numbers.size(); ++index )
        numbers[index] = float( index ) / 64;
    constants->writeData( 0, sizeof( numbers ), numbers.data() );
    const auto buffer = backend->getBufferManager().createUnorderedAccessBuffer(
        sizeof( numbers ), HBU_STATIC_UNORDERED_ACCESS, numbers.data() );
    for ( const auto& [expression, index] : cases )
    {
        PipelineStateDesc state( {}, {}, { .depthCheck = false } );
        state.vertexProgram = &AddProgram( Stage::Vertex, declarations + R"(
            float4 main( uint id : SV_VertexID, out float value : VALUE ) : SV_Position
            {
                value = )" + expression + R"( + 0 * ( stored[0].range + a.x );
                return float4( id == 2 ? 3 : -1, id == 1 ? -3 : 1, 0, 1 );
            } )" );
        state.fragmentProgram = &AddProgram(
            Stage::Fragment, "float4 main( float value : VALUE ) : SV_Target { return value; }" );
        Check(
            expression,
            [&]( RenderContext& recording )
            {
                recording.setPipelineState( backend->createPipelineState(
                    state, nullptr, target, RenderOperation::OT_TRIANGLE_LIST ) );
                recording.setConstantBuffer( Stage::Vertex, constants.get(), 256, 0 );
                recording.setUnorderedAccessBufferShaderResource( 0, Stage::Vertex, buffer.get(), 0 );
                recording.render( { &triangle->vertexData } );
            },
            [&]( unsigned, unsigned )
            { return ColourValue( numbers[index], numbers[index], numbers[index], numbers[index] ); } );
    }
}

TEST_P( Pixels, ProgramsWriteSeveralTargetsGeometryAndPictures )
{
    const TexturePtr second = MakeTexture( "second", TU_RENDERTARGET );
    MultiDrawTarget& both = *backend->createMultiRenderTarget( "both" );
    both.bindSurface( 0, *GetTarget( second ) );
    both.bindSurface( 1, static_cast<TextureDrawTarget&>( *target ) );
    backend->setDepthBufferFor( both );
    Check(
        "second target",
        [&]( RenderContext& recording )
        {
            Begin( recording, &both );
            Cover( recording, &both,
                { .fragment =
                        "void main( out float4 a : SV_Target0, out float4 b : SV_Target1 ) { a = 1; b = "
                        "float4( 0, 1, 0, 1 ); }" } );
        },
        []( unsigned, unsigned ) { return ColourValue::Green; } );
    both.unbindSurface( 1 );

    PipelineStateDesc state( {}, { .cullingMode = CULL_NONE }, { .depthCheck = false } );
    state.vertexProgram =
        GetProgram( Stage::Vertex, "float4 main( uint id : SV_VertexID, out float2 at : PLACE ) : "
                                   "SV_Position { at = float2( id, -1 ); return 0; }" );
    state.fragmentProgram = GetProgram(
        Stage::Fragment, "float4 main( float3 tint : TINT ) : SV_Target { return float4( tint, 1 ); }" );
    state.geometryProgram = GetProgram( Stage::Geometry, R"(
        struct Corner { float3 tint : TINT; float4 place : SV_Position; };
        [maxvertexcount( 4 )] void main( point float2 at[1] : PLACE, inout TriangleStream<Corner> corners )
        {
            for ( int i = 0; i < 4; ++i )
            {
                Corner corner = { float3( 1, at[0].x, 0 ), float4( at[0] + float2( i % 2, i / 2 ), 0, 1 ) };
                corners.Append( corner );
            }
        } )" );
    Check(
        "geometry program",
        [&]( RenderContext& recording )
        {
            recording.setPipelineState(
                backend->createPipelineState( state, nullptr, target, RenderOperation::OT_POINT_LIST ) );
            VertexData points( nullptr );
            points.vertexCount = 1;
            recording.render( { .vertexData = &points, .operationType = RenderOperation::OT_POINT_LIST } );
        },
        []( unsigned x, unsigned y ) { return x > 1 && y > 1 ? ColourValue::Red : ColourValue::ZERO; } );

    const PipelineState* fill = AddComputeState( R"( RWTexture2D<float4> result;
        [numthreads( 2, 2, 1 )] void main( uint3 id : SV_DispatchThreadID )
        { result[id.xy] = float4( id.x / 4.0, id.y / 4.0, 0, 1 ); } )" );
    Check(
        "compute program",
        [&]( RenderContext& recording )
        {
            recording.prepareRenderTargetWrite( target );
            recording.setPipelineState( fill );
            recording.dispatchToTarget( target, 2, 2, 1 );
            recording.prepareRenderTargetRead( target );
        },
        []( unsigned x, unsigned y ) { return ColourValue( float( x ) / 4, float( y ) / 4, 0, 1 ); } );
}

TEST_P( Pixels, OneContextShowsWhatAnotherHasDrawn )
{
    const auto first = backend->createRenderContext( "first" );
    const TexturePtr other = MakeTexture( "other", TU_RENDERTARGET );
    first->startContext();
    Begin( *first, GetTarget( other ) );
    Cover( *first, GetTarget( other ), {}, { ColourValue( 0.2f, 0.4f, 0.6f, 0.8f ) } );
    first->finishDeferredContext();
    context->startContext();
    Begin( *context, window );
    Cover( *context, window,
        { .fragment = "Texture2D map; float4 main() : SV_Target { return map.Load( int3( 1, 1, 0 ) ); }" },
        {}, { other } );
    context->finishDeferredContext();
    first->prepareDependentContext( context.get() );
    backend->executeContext( std::array{ first.get(), context.get() } );

    std::array<std::uint8_t, cEdge * cEdge * 4> bytes;
    window->copyContentsToMemory( PixelBox( cEdge, cEdge, 1, PF_A8B8G8R8, bytes.data() ) );
    EXPECT_THAT( std::vector( bytes.end() - 4, bytes.end() ), testing::ElementsAre( 51, 102, 153, 204 ) );
}
