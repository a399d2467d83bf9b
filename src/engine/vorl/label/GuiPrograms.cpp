#include <vorl/label/GuiPrograms.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/material/BuiltInProgram.h>
#include <contrib/ogre/material/ProgramSlot.h>
#include <contrib/ogre/material/ShaderProgram.h>

namespace Vorl
{

namespace
{

constexpr const char* cSource = R"(
cbuffer Layer : register( b0 )
{
    float2 viewSize;
    float2 offset;
    float4 tint;
    float isEffect;
    float radius;
    float instanceCount;
};

Texture2D picture : register( t0 );
SamplerState pictureSampler : register( s0 );

struct Corner
{
    float4 position : SV_Position;
    float2 uv : TEXCOORD0;
    float4 color : COLOR0;
};

Corner Place( float2 position : POSITION, float2 uv : TEXCOORD0, float4 color : COLOR0, uint instance : SV_InstanceID )
{
    float angle = 6.2831853 * instance / instanceCount;
    float2 place = ( position + offset + radius * float2( cos( angle ), sin( angle ) ) ) / viewSize;
    Corner corner;
    corner.position = float4( 2 * place.x - 1, 1 - 2 * place.y, 0, 1 );
    corner.uv = uv;
    corner.color = tint * lerp( color, float4( 1, 1, 1, color.a ), isEffect );
    return corner;
}

float4 PaintPlain( Corner corner ) : SV_Target
{
    return corner.color;
}

float4 PaintPicture( Corner corner ) : SV_Target
{
    return corner.color * picture.Sample( pictureSampler, corner.uv );
}

float4 PaintStrip( Corner corner ) : SV_Target
{
    return corner.color * picture.SampleLevel( pictureSampler, corner.uv, 0 );
}

float4 PaintFilm( Corner corner ) : SV_Target
{
    float3 yuv = picture.Sample( pictureSampler, corner.uv ).bgr - float3( 16, 128, 128 ) / 255;
    float3 rgb = 1.164 * yuv.x + float3( 1.596 * yuv.z, -0.392 * yuv.y - 0.813 * yuv.z, 2.017 * yuv.y );
    return corner.color * float4( saturate( rgb ), 1 );
}

float4 PaintGlyphs( Corner corner ) : SV_Target
{
    return float4( corner.color.rgb, corner.color.a * picture.Sample( pictureSampler, corner.uv ).r );
}

float4 PaintDistanceField( Corner corner ) : SV_Target
{
    float inside = picture.Sample( pictureSampler, corner.uv ).r - 0.5;
    return float4( corner.color.rgb, corner.color.a * saturate( inside / max( fwidth( inside ), 0.0001 ) + 0.5 ) );
}
)";

/// In the order of GuiPaint.
constexpr const char* cEntryPoints[] = { "PaintPlain", "PaintPicture", "PaintPicture", "PaintStrip",
    "PaintStrip", "PaintFilm", "PaintGlyphs", "PaintDistanceField" };
static_assert( std::size( cEntryPoints ) == std::size_t( GuiPaint::Count ) );

Ogre::GpuProgramPtr Compile( Ogre::GpuProgramType type, const char* entryPoint )
{
    return CompileBuiltInProgram( Ogre::String( "gui/" ) + entryPoint, type, cSource,
        { { "target", type == Ogre::GPT_VERTEX_PROGRAM ? "vs_5_0" : "ps_5_0" },
            { "entry_point", entryPoint } } );
}

Ogre::PipelineStateDesc DescribeStates( GuiPaint paint )
{
    using namespace Ogre;
    const bool repeats = paint == GuiPaint::RepeatedPicture || paint == GuiPaint::RepeatedStrip;
    const TextureAddressingMode edge = repeats ? TAM_WRAP : TAM_CLAMP;
    return PipelineStateDesc( { .sourceFactor = SBF_SOURCE_ALPHA,
                                  .destFactor = SBF_ONE_MINUS_SOURCE_ALPHA,
                                  .separateAlpha = true,
                                  .destFactorAlpha = SBF_ONE_MINUS_SOURCE_ALPHA },
        { .cullingMode = CULL_NONE }, { .depthCheck = false, .depthWrite = false },
        { { .mipFilter = FO_LINEAR, .addressU = edge, .addressV = edge } } );
}

} // namespace

GuiPrograms::~GuiPrograms()
{
    const OgreLock lock;
    m_vertex.reset();
    for ( Entry& entry : m_entries )
        entry.fragment.reset();
}

const Ogre::PipelineStateDesc* GuiPrograms::Get( GuiPaint paint )
{
    auto& [fragment, desc] = m_entries[std::size_t( paint )];
    if ( !fragment )
    {
        if ( !m_vertex )
            m_vertex = Compile( Ogre::GPT_VERTEX_PROGRAM, "Place" );
        fragment = Compile( Ogre::GPT_FRAGMENT_PROGRAM, cEntryPoints[std::size_t( paint )] );
        desc = DescribeStates( paint );
        desc.vertexProgram = ProgramSlot( m_vertex ).shader;
        desc.fragmentProgram = ProgramSlot( fragment ).shader;
    }
    return desc.vertexProgram && desc.fragmentProgram ? &desc : nullptr;
}

} // namespace Vorl
