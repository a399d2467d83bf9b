#include <vorl/drawing/ViewRecorder.h>

#include <bit>

#include <contrib/ogre/material/PassRecord.h>
#include <vorl/drawing/PassState.h>
#include <vorl/drawing/RunGuarded.h>
#include <vorl/drawing/ViewSubmit.h>
#include <vorl/perf/ProfilerScope.h>

namespace Vorl
{

ViewRecorder::ViewRecorder( Ogre::RenderBackend& backend, bool isDependent )
    : m_context( backend, "ViewRenderContext", isDependent )
{
}

void ViewRecorder::Begin( const FramePlan& plan, const PlannedView& view, ViewShare share )
{
    m_plan = &plan;
    m_view = &view;
    m_share = share;
    m_shadows = { m_view - m_view->shadowCount, m_view };
}

void ViewRecorder::Collect()
{
    m_queue.Collect( *m_view->camera, m_view->setup->groups, m_view->IsShadow(), m_share );
}

void ViewRecorder::Record( std::span<const ViewQueue* const> queues )
{
    const ProfilerScope zone( "RecordView" );
    m_bound = {};
    m_matrices.clear();
    m_context.BeginFrame( m_view->camera->name.c_str() );
    RunGuarded(
        [&]
        {
            SetSources();
            SetTarget();
            m_queue.MakeBatches( queues, m_share.index );
            for ( const ViewQueue::Batch& batch : m_queue.GetBatches() )
                RunGuarded( [&] { Draw( batch ); } );
        } );
    const bool isLast = m_share.index + 1 == m_share.count;
    if ( isLast && m_view->setup->target->getRenderTargetType() == Ogre::DrawTarget::Type::Window )
        GetContext().restoreRenderTarget( m_view->setup->target );
    m_context.EndFrame();
    m_context.GetTables() = {};
}

void ViewRecorder::SetSources()
{
    m_context.GetTables() = {
        m_view->setup->textures, m_plan->setup->commonTextures, &m_plan->setup->history };
    AutoParamDataSource& source = m_context.GetAutoParamDataSource();
    source.frame = m_plan->values;
    source.frame.shadowChannel = std::max( m_view->surface, 0 );
    source.lights = m_view->lights;
    CameraValues camera = m_view->values;
    if ( m_view->camera->isChanged )
        camera.name = {}; // by which the history has none: what it saw before the cut counts for nothing
    source.SetCamera( camera );
    for ( std::size_t i = 0; i < source.projectors.size(); ++i )
        source.projectors[i] = i < m_shadows.size() && m_shadows[i].isPlaced ? &m_shadows[i].values : nullptr;
}

void ViewRecorder::SetTarget()
{
    const ViewSetup& setup = *m_view->setup;
    Ogre::RenderContext& context = GetContext();
    // The first shadow of a target clears the colours of all, as not every render system can clear one alone.
    const std::uint32_t cleared = setup.clearedBuffers & ( m_view->surface > 0 ? ~Ogre::FBT_COLOUR : ~0 );
    if ( cleared != 0 && m_share.index == 0 )
    {
        context.setRenderTarget( setup.target );
        context.clearFrameBuffer( cleared, setup.clearColour, setup.clearDepth, setup.clearStencil );
    }
    context.setRenderTarget( setup.target, false, m_view->surface );
    context.setViewport( setup.target->getWholeViewport() );
}

void ViewRecorder::Draw( const ViewQueue::Batch& batch )
{
    const PassSubmitEntry& first = batch.entries.front();
    if ( const Bound wanted{ batch.state, first.vertexData->vertexDeclaration, first.operationType };
         wanted != m_bound )
    {
        const Ogre::PipelineState* const pipeline =
            m_context.GetBackend().createPipelineState( batch.state->desc, wanted.declaration,
                m_view->setup->target, first.GetOperation().operationType );
        if ( !pipeline )
            return PassState::ReportRefusal( *first.pass );
        m_context.SetPipelineState( pipeline );
        if ( std::exchange( m_bound, wanted ).state != batch.state )
            SetPass( *first.pass, batch.state->texturesRead );
    }

    const Submission submission{ GetViewer( first.type ), m_context, *m_plan->memory, batch };
    if ( batch.state->isInstanced )
        DefaultViewSubmitInstanced( submission, m_plan->setup->bindsAtOffsets );
    else if ( m_plan->setup->bindsAtOffsets )
        DefaultViewSubmit( submission );
    else
        DefaultViewSubmitSeparateConstants( submission );
    if ( batch.state->readsHistory )
        NoteMatrices( batch );
}

// What the program reads without a unit of the pass is that of an empty unit, not what was drawn before.
void ViewRecorder::SetPass( const PassRecord& pass, std::uint32_t texturesRead )
{
    static const UnitRecord s_emptyUnit;
    m_context.GetAutoParamDataSource().SetCurrentPass( &pass );
    GetContext().setStencilReference( pass.stencil.reference );
    const DrawTables& tables = m_context.GetTables();
    std::size_t nextShadow = 0;
    const std::size_t count =
        std::min( std::max( pass.units.size(), std::size_t( std::bit_width( texturesRead ) ) ),
            DrawTables::cTextureUnits );
    for ( std::uint8_t index = 0; index < count; ++index )
    {
        const UnitRecord& unit = index < pass.units.size() ? pass.units[index] : s_emptyUnit;
        const Ogre::TexturePtr* texture = FindTexture( unit, nextShadow );
        const Ogre::TexturePtr* const error =
            &m_context.GetErrorTexture( unit.options.type == Ogre::TEX_TYPE_CUBE_MAP );
        for ( const Ogre::TexturePtr* const fallback :
            { &tables.firstTextures[index], &tables.secondTextures[index], error } )
            if ( !texture || !*texture )
                texture = fallback;
        if ( texture == error && texturesRead >> index & 1 )
            PassState::ReportLackingTexture( pass, index );
        GetContext().setTexture( index, ProgramStage::Fragment, *texture );
    }
}

const Ogre::TexturePtr* ViewRecorder::FindTexture( const UnitRecord& unit, std::size_t& nextShadow ) const
{
    if ( unit.content == UnitRecord::Content::Shadow )
        return nextShadow < m_shadows.size() ? &m_shadows[nextShadow++].texture
                                             : &m_context.GetWhiteTexture();
    if ( unit.content != UnitRecord::Content::Shared )
        return &unit.GetTexture( m_plan->values.time );
    const auto found = m_plan->sharedTextures.find( unit.sharedTextureName );
    return found != m_plan->sharedTextures.end() ? &found->second : nullptr;
}

void ViewRecorder::NoteMatrices( const ViewQueue::Batch& batch )
{
    const FlatRenderableViewer& viewer = GetViewer( batch.entries.front().type );
    for ( const PassSubmitEntry& entry : batch.entries )
    {
        if ( !entry.entity.IsValid() )
            continue;
        // A copy, as those of some kinds are overwritten by the next frame.
        const auto kept = m_plan->memory->AllocateArray<Math::Matrix4>(
            viewer.GetNumWorldTransforms( entry.flatRenderable ) );
        viewer.WriteWorldTransforms4x4( entry.flatRenderable, kept.data() );
        m_matrices.emplace_back( GetHistoryKey( entry ), kept );
    }
}

void ViewRecorder::AddMatricesTo( DrawHistory& history ) const
{
    history.worldMatrices.insert( m_matrices.begin(), m_matrices.end() );
}

} // namespace Vorl
