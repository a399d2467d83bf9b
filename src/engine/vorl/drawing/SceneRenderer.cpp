#include <vorl/drawing/SceneRenderer.h>

#include <OgreFrameListener.h>
#include <OgreRoot.h>

#include <vorl/base/SmallVector.h>
#include <vorl/drawing/FrameRecorder.h>
#include <vorl/drawing/GraphicsSettings.h>
#include <vorl/drawing/OverlayRecorder.h>
#include <vorl/drawing/RunGuarded.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/scene/Renderable.h>

namespace Vorl
{

static std::size_t ChooseBlockSize( bool canBindAtOffsets )
{
    return canBindAtOffsets ? UniformBufferAllocator::cUsualBlockSize : UniformBufferAllocator::cBlockForEach;
}

SceneRenderer::SceneRenderer( Ogre::RenderBackend& backend, SharedPtr<GraphicsScene> scene )
    : m_backend( backend )
    , m_scene( std::move( scene ) )
    , m_wanted( FindFunctionality( "default", backend ) )
    , m_madeBy( m_wanted )
    , m_functionality( m_madeBy( backend, *m_scene ) )
    , m_frameRecorder( MakeUnique<FrameRecorder>( backend ) )
{
    const Ogre::RenderCapabilities& card = backend.getCapabilities();
    m_setup.bindsAtOffsets = card.constantBufferOffsets && g_disableConstantOffset.Get() == 0;
    GetUniformBufferAllocator().SetDefaultBlockSize( ChooseBlockSize( card.constantBufferOffsets ) );
    GetUnorderedAccessBufferAllocator().SetDefaultBlockSize(
        ChooseBlockSize( card.unorderedAccessBufferOffsets ) );
}

SceneRenderer::~SceneRenderer()
{
    for ( const RenderableType type : { RT_DYNAMIC, RT_CUSTOM } )
        for ( SynchronizableRenderable* const renderable : m_scene->GetRenderables( type ) )
            renderable->Release();
    ForEachFrameAllocator( []( auto& allocator ) { allocator.ReleaseAll(); } );
}

void SceneRenderer::SetView( IdString viewId, ViewSetup setup )
{
    if ( !setup.target )
        return Assert( Message( "The view `", viewId.GetString(), "` has no target" ) );
    const std::lock_guard lock( m_mutex );
    m_setup.views[viewId] = std::move( setup );
}

void SceneRenderer::RemoveView( IdString viewId )
{
    const std::lock_guard lock( m_mutex );
    m_setup.views.erase( viewId );
}

void SceneRenderer::AddOverlay( Ogre::DrawTarget& target, Overlay& overlay )
{
    std::unique_lock lock( m_mutex );
    if ( std::ranges::none_of(
             m_setup.overlays, [&]( const auto& entry ) { return entry.first == &target; } ) )
        return m_setup.overlays.push_back( { &target, &overlay } );
    lock.unlock();
    Assert( "The target has an overlay already" );
}

void SceneRenderer::RemoveOverlay( const Overlay& overlay )
{
    const std::lock_guard lock( m_mutex );
    auto& overlays = m_setup.overlays;
    overlays.erase( std::remove_if( overlays.begin(), overlays.end(),
                        [&]( const auto& entry ) { return entry.second == &overlay; } ),
        overlays.end() );
}

void SceneRenderer::SetCommonTexture( std::size_t unit, Ogre::TexturePtr texture )
{
    if ( unit >= DrawTables::cTextureUnits )
        return Assert( Message( "There is no texture unit ", unit ) );
    const std::lock_guard lock( m_mutex );
    m_setup.commonTextures[unit] = std::move( texture );
}

bool SceneRenderer::SetFunctionality( UtfStringView name )
{
    const FunctionalityFactory factory = FindFunctionality( name, m_backend );
    if ( factory )
        m_wanted = factory;
    return factory;
}

void SceneRenderer::FrameStart()
{
    if ( const FunctionalityFactory wanted = m_wanted; std::exchange( m_madeBy, wanted ) != wanted )
        RunGuarded( [&] { m_functionality = wanted( m_backend, *m_scene ); } );
    m_backend.beginFrame();
    Ogre::FrameEvent event{ m_lastSeconds, m_lastSeconds };
    RunGuarded( [&] { Ogre::Root::getSingleton()._fireFrameStarted( event ); } );
    {
        const ProfilerScope zone( "GlobalBufferLock" );
        ForEachFrameAllocator( []( auto& allocator ) { allocator.MapAll(); } );
    }
    m_functionality->FrameStart();
}

void SceneRenderer::FrameEnd( RenderFrame& frame )
{
    m_lastSeconds = frame.seconds;
    RunGuarded( [&] { m_functionality->FrameEnd(); } );

    const std::lock_guard lock( m_mutex );
    if ( !RunGuarded( [&] { RecordViews( frame ); } ) )
    {
        m_plan.views.clear();
        m_frameRecorder->Record( m_plan );
    }
    const bool hasOverlays = !m_setup.overlays.empty() && RunGuarded( [&] { RecordOverlays(); } );
    {
        const ProfilerScope zone( "GlobalBufferUnlock" );
        ForEachFrameAllocator( []( auto& allocator ) { allocator.UnmapAll(); } );
    }
    m_functionality->Execute();
    m_recorded.clear();
    m_frameRecorder->AddContextsTo( m_recorded );
    if ( hasOverlays )
        m_recorded.push_back( &m_overlayRecorder->GetContext() );
    EnterHistory();
    ExecuteContexts( m_backend, m_recorded );
    ShowWindows();
}

void SceneRenderer::RecordViews( RenderFrame& frame )
{
    const ProfilerScope zone( "RecordViews" );
    m_plan.Make( frame, m_setup );
    TellOfLackingCameras( frame );
    for ( const PlannedView& view : m_plan.views )
        m_backend.setDepthBufferFor( *view.setup->target );
    m_frameRecorder->Record( m_plan );
}

void SceneRenderer::TellOfLackingCameras( const RenderFrame& frame )
{
    for ( const auto& [id, setup] : m_setup.views )
        if ( !frame.cameras.empty() && !FindCameraSceneInfo( frame.cameras, id ) &&
             !UtfStringView( id.GetString() ).starts_with( "shadow_" ) &&
             std::ranges::count( m_lackingCameras, id ) == 0 )
        {
            m_lackingCameras.push_back( id );
            LogWithLocation( Message( "The view `", id.GetString(), "` waits for a camera of that name" ) );
        }
}

void SceneRenderer::RecordOverlays()
{
    if ( !m_overlayRecorder )
        m_overlayRecorder = MakeUnique<OverlayRecorder>( m_backend );
    m_overlayRecorder->Record( m_plan );
}

void SceneRenderer::ShowWindows()
{
    SmallVector<Ogre::DrawTarget*, 4> shown;
    const auto show = [&]( Ogre::DrawTarget* target )
    {
        if ( target->getRenderTargetType() != Ogre::DrawTarget::Type::Window ||
             std::count( shown.begin(), shown.end(), target ) != 0 )
            return;
        shown.push_back( target );
        static_cast<Ogre::DrawWindow*>( target )->swapBuffers( m_syncInterval );
    };
    for ( const PlannedView& view : m_plan.views )
        show( view.setup->target );
    for ( const auto& [target, overlay] : m_setup.overlays )
        show( target );
}

void SceneRenderer::EnterHistory()
{
    DrawHistory& history = m_setup.history;
    history.worldMatrices.clear();
    history.viewProjections.clear();
    for ( const PlannedView& view : m_plan.views )
        history.viewProjections[view.values.name] =
            PreciseMatrix( view.values.projection ) * PreciseMatrix( view.values.view );
    m_frameRecorder->AddMatricesTo( history );
}

} // namespace Vorl
