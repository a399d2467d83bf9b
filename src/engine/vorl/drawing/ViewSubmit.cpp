#include <vorl/drawing/ViewSubmit.h>

#include <contrib/ogre/material/ProgramSlot.h>
#include <contrib/ogre/material/ShaderProgram.h>
#include <vorl/drawing/PassState.h>
#include <vorl/drawing/RenderContext.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cMostInstances =
    std::numeric_limits<decltype( Ogre::DrawOperation::numberOfInstances )>::max();

/// In the order of drawing the renderables lie all over the memory: each is asked for so many draws ahead.
constexpr std::size_t cLookAhead = 4;

/// Writes and binds the constants of the programs of one pass.
class ConstantBinder
{
public:
    ConstantBinder( const Submission& submission, bool bindsAtOffsets )
        : m_submission( submission )
        , m_bindsAtOffsets( bindsAtOffsets )
    {
        const PassState& state = *submission.batch.state;
        for ( const auto& [stage, slot] : { std::pair( ProgramStage::Vertex, state.vertex ),
                  { ProgramStage::Geometry, state.geometry }, { ProgramStage::Fragment, state.fragment } } )
            if ( const std::size_t size = slot ? slot->shader->getConstantBufferSize() : 0 )
            {
                m_stages[m_stageCount++] = { stage, slot, size, bindsAtOffsets ? m_blockSize : 0 };
                m_blockSize += UniformBufferAllocator::RoundUp( size );
            }
    }

    /// False when there is no memory for them.
    bool Bind( const PassSubmitEntry& entry ) const
    {
        const auto& [viewer, context, memory, batch] = m_submission;
        AutoParamDataSource& source = context.GetAutoParamDataSource();
        source.SetObject(
            GetKeyOfLastFrame( entry ), viewer.GetWorldTransforms( entry.flatRenderable, memory ) );
        const FlatRenderableView view( entry.flatRenderable, viewer );
        const CustomParameterSource* const custom = view.GetIfAny();

        GpuAllocation<Ogre::HardwareUniformBuffer> block;
        if ( m_bindsAtOffsets )
            block = context.AllocateConstants( m_blockSize );
        for ( const auto& [stage, slot, size, offset] : std::span( m_stages, m_stageCount ) )
        {
            if ( !m_bindsAtOffsets )
                block = GetUniformBufferAllocator().Allocate( size );
            if ( !block )
                return false;
            slot->shader->fillConstantBuffer( block.m_address + offset, source, slot->parameters, custom );
            context.GetRenderSystemContext().setConstantBuffer(
                stage, block.m_buffer, size, block.m_offset + offset );
        }
        return true;
    }

private:
    struct Stage
    {
        ProgramStage stage;
        const ProgramSlot* slot;
        std::size_t size;
        std::size_t offset; ///< in its block
    };

    const Submission& m_submission;
    const bool m_bindsAtOffsets;
    Stage m_stages[3];
    std::size_t m_stageCount = 0;
    std::size_t m_blockSize = 0;
};

void SubmitOneByOne( const Submission& submission, bool bindsAtOffsets )
{
    const ConstantBinder constants( submission, bindsAtOffsets );
    const std::span<const PassSubmitEntry> entries = submission.batch.entries;
    for ( std::size_t i = 0; i < entries.size(); ++i )
    {
        if ( i + cLookAhead < entries.size() )
            submission.viewer.Prefetch( entries[i + cLookAhead].flatRenderable );
        if ( constants.Bind( entries[i] ) )
            submission.context.GetRenderSystemContext().render( entries[i].GetOperation() );
    }
}

void WriteInstance( std::byte* record, const FlatRenderableViewer& viewer, const void* flat,
    const ProgramParameters::InstancedConstant& constant )
{
    if ( !constant.name.IsEmpty() )
    {
        std::memcpy( record, &constant.value, sizeof( constant.value ) );
        if ( const std::span<const float> own = viewer.GetCustomParameter( flat, constant.name );
             !own.empty() )
            std::memcpy( record, own.data(), std::min( own.size_bytes(), sizeof( constant.value ) ) );
        record += sizeof( constant.value );
    }
    viewer.WriteWorldTransforms3x4( flat, record );
}

} // namespace

void DefaultViewSubmit( const Submission& submission )
{
    SubmitOneByOne( submission, true );
}

void DefaultViewSubmitSeparateConstants( const Submission& submission )
{
    SubmitOneByOne( submission, false );
}

void DefaultViewSubmitInstanced( const Submission& submission, bool bindsAtOffsets )
{
    const auto& [viewer, context, memory, batch] = submission;
    if ( batch.entries.empty() )
        return;
    const auto& constant = batch.state->vertex->parameters.GetInstancedConstant();
    const std::size_t stride =
        FlatRenderableViewer::cSize3x4 * viewer.GetNumWorldTransforms( batch.entries[0].flatRenderable ) +
        ( constant.name.IsEmpty() ? 0 : sizeof( constant.value ) );
    context.GetAutoParamDataSource().instanceInfo = {
        0, float( stride / ShaderConstant::cRegisterSize ), 0, 0 };

    const ConstantBinder constants( submission, bindsAtOffsets );
    for ( std::size_t first = 0; first < batch.entries.size(); first += cMostInstances )
    {
        const auto entries =
            batch.entries.subspan( first, std::min( cMostInstances, batch.entries.size() - first ) );
        const auto records = GetUnorderedAccessBufferAllocator().Allocate( entries.size() * stride );
        if ( !records || !constants.Bind( entries[0] ) )
            return;
        for ( std::size_t i = 0; i < entries.size(); ++i )
            WriteInstance( records.m_address + i * stride, viewer, entries[i].flatRenderable, constant );
        Ogre::RenderContext& recording = context.GetRenderSystemContext();
        recording.setUnorderedAccessBufferShaderResource(
            0, ProgramStage::Vertex, records.m_buffer, records.m_offset );
        recording.render( entries[0].GetOperation( std::uint16_t( entries.size() ) ) );
    }
}

std::uint64_t GetHistoryKey( const PassSubmitEntry& entry )
{
    return MakeHistoryKey( entry.entity.GetId(), entry.passIndex * RT_COUNT + entry.type );
}

std::uint64_t GetKeyOfLastFrame( const PassSubmitEntry& entry )
{
    return entry.flags & PassSubmitEntry::Teleported ? MakeHistoryKey( Entity().GetId(), 0 )
                                                     : GetHistoryKey( entry );
}

} // namespace Vorl
