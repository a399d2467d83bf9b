#include <vorl/label/GuiRecorder.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/gui/definition/GuiTextStyleDef.h>
#include <vorl/label/GuiTextEffects.h>

namespace Vorl
{

namespace
{

/// A piece of the frame's memory with these values.
template<class Buffer, class Value>
GpuAllocation<Buffer> CopyToCard(
    GpuMemoryAllocator<Buffer>& allocator, const Value* values, std::size_t count )
{
    const auto piece = allocator.Allocate( count * sizeof( Value ), sizeof( Value ) );
    if ( !piece )
        throw std::runtime_error( "There is no GPU memory for the interface" );
    std::memcpy( piece.m_address, values, count * sizeof( Value ) );
    return piece;
}

Math::Vector2 ToTargetPixel( Math::Vector2 point, Math::Vector2 viewSize, Math::Vector2 targetSize )
{
    const Math::Vector2 scaled = point * targetSize / viewSize;
    return { std::round( std::clamp( scaled.x, 0.0f, targetSize.x ) ),
        std::round( std::clamp( scaled.y, 0.0f, targetSize.y ) ) };
}

const GuiTextStyleDef* FindEffects( const GuiDrawRun& run )
{
    const GuiTextStyleDef* const style = run.style.get();
    return style && ( style->shadow_enabled || style->glow_enabled || style->stroke_enabled ) ? style
                                                                                              : nullptr;
}

} // namespace

GuiRecorder::GuiRecorder()
{
    const OgreLock lock;
    m_vertices = std::make_unique<Ogre::VertexData>();
    Ogre::VertexDeclaration& layout = *m_vertices->vertexDeclaration;
    layout.addElement( 0, offsetof( GuiVertex, position ), Ogre::VET_FLOAT2, Ogre::VES_POSITION );
    layout.addElement( 0, offsetof( GuiVertex, uv ), Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES );
    layout.addElement( 0, offsetof( GuiVertex, color ), Ogre::VET_FLOAT4, Ogre::VES_DIFFUSE );
}

GuiRecorder::~GuiRecorder()
{
    const OgreLock lock;
    m_vertices.reset();
}

void GuiRecorder::Record( RenderContext& context, const Ogre::DrawTarget& target, const GuiDrawList& list )
{
    m_textures.Sweep();
    MakeBatches( list, { float( target.getWidth() ), float( target.getHeight() ) },
        context.GetAutoParamDataSource().frame.time );
    if ( m_batches.empty() )
        return;
    const std::size_t indexStart = CopyGeometry( list );

    Ogre::RenderContext& recording = context.GetRenderSystemContext();
    for ( const auto& [brush, clip, effects, scale, firstIndex, indexCount] : m_batches )
    {
        const Ogre::PipelineStateDesc* const desc = m_programs.Get( brush.paint );
        const Ogre::PipelineState* const pipeline =
            desc ? context.GetBackend().createPipelineState( *desc, m_vertices->vertexDeclaration, &target,
                       Ogre::RenderOperation::OT_TRIANGLE_LIST )
                 : nullptr;
        if ( !pipeline )
            continue;
        context.SetPipelineState( pipeline );
        if ( brush.paint != GuiPaint::Plain )
            recording.setTexture( 0, ProgramStage::Fragment,
                brush.texture ? *brush.texture : context.GetErrorTexture( false ) );
        recording.setScissorRect(
            true, int( clip.min.x ), int( clip.min.y ), int( clip.max.x ), int( clip.max.y ) );
        m_indices.indexStart = indexStart + firstIndex;
        m_indices.indexCount = indexCount;
        if ( effects )
            for ( const GuiLayer& layer : GetEffectLayers( *effects, list.viewSize, scale ) )
                Draw( recording, layer );
        Draw( recording, { .viewSize = list.viewSize, .tint = brush.tint } );
    }
    recording.setScissorRect( false, 0, 0, 0, 0 );
}

void GuiRecorder::MakeBatches( const GuiDrawList& list, Math::Vector2 targetSize, float seconds )
{
    m_batches.clear();
    for ( const GuiDrawRun& run : list.runs )
    {
        const Math::Aabb2 clip{ ToTargetPixel( run.clip.min, list.viewSize, targetSize ),
            ToTargetPixel( run.clip.max, list.viewSize, targetSize ) };
        // A view without size gives no numbers, and so nothing is drawn.
        if ( run.indexCount == 0 || !( clip.min.x < clip.max.x && clip.min.y < clip.max.y ) )
            continue;
        const GuiTextStyleDef* const effects = FindEffects( run );
        const Batch batch{ m_textures.Find( run, seconds ), clip, effects, effects ? run.scale : 1,
            run.firstIndex, run.indexCount };
        Batch* const last = m_batches.empty() ? nullptr : &m_batches.back();
        if ( last && last->brush == batch.brush && last->clip == clip && last->effects == batch.effects &&
             last->effectScale == batch.effectScale && last->firstIndex + last->indexCount == run.firstIndex )
            last->indexCount += run.indexCount;
        else
            m_batches.push_back( batch );
    }
}

std::size_t GuiRecorder::CopyGeometry( const GuiDrawList& list )
{
    const auto vertices =
        CopyToCard( GetCustomRenderableBufferPool0(), list.vertices.data(), list.vertices.size() );
    for ( const GuiDrawRun& run : list.runs )
        if ( run.style && run.style->gradient_enabled )
            ApplyGradient(
                list, run, { reinterpret_cast<GuiVertex*>( vertices.m_address ), list.vertices.size() } );
    m_vertices->vertexBufferBinding->setBinding( 0, vertices.Share() );
    m_vertices->vertexStart = vertices.m_offset / sizeof( GuiVertex );
    m_vertices->vertexCount = list.vertices.size();

    const auto indices =
        CopyToCard( GetCustomRenderableBufferPool1(), list.indices.data(), list.indices.size() );
    m_indices.indexBuffer = indices.Share();
    return indices.m_offset / sizeof( std::uint32_t );
}

void GuiRecorder::Draw( Ogre::RenderContext& context, const GuiLayer& layer )
{
    const auto constants = CopyToCard(
        GetUniformBufferAllocator(), reinterpret_cast<const std::byte*>( &layer ), sizeof( layer ) );
    context.setConstantBuffer(
        ProgramStage::Vertex, constants.m_buffer, sizeof( layer ), constants.m_offset );
    context.render( { m_vertices.get(), &m_indices, std::uint16_t( layer.instanceCount ) } );
}

} // namespace Vorl
