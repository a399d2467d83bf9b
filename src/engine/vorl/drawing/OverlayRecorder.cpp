#include <vorl/drawing/OverlayRecorder.h>

#include <vorl/drawing/RunGuarded.h>
#include <vorl/perf/ProfilerScope.h>

namespace Vorl
{

OverlayRecorder::OverlayRecorder( Ogre::RenderBackend& backend )
    : m_context( backend, "OverlayRenderContext", true )
{
}

void OverlayRecorder::Record( const FramePlan& plan )
{
    const ProfilerScope zone( "RecordOverlays" );
    Ogre::RenderContext& context = GetContext();
    context.setLocalStateTracking( !plan.views.empty() );
    m_context.BeginFrame( "overlays" );
    m_context.GetAutoParamDataSource().frame = plan.values;
    for ( const auto& [target, overlay] : plan.setup->overlays )
    {
        context.setRenderTarget( target );
        context.setViewport( target->getWholeViewport() );
        if ( std::ranges::none_of(
                 plan.views, [&]( const PlannedView& view ) { return view.setup->target == target; } ) )
            context.clearFrameBuffer( Ogre::FBT_COLOUR );
        RunGuarded( [&] { overlay->Record( m_context, *target ); } );
        if ( target->getRenderTargetType() == Ogre::DrawTarget::Type::Window )
            context.restoreRenderTarget( target );
    }
    m_context.EndFrame();
}

} // namespace Vorl
