#include <vorl/scene/GraphicsScene.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Report.h>
#include <vorl/scene/Renderable.h>

namespace Vorl
{

/// No picture takes that long, even where a busy processor draws it.
static constexpr std::chrono::seconds cLongWait( 10 );

GraphicsScene::GraphicsScene( UniquePtr<LightTester> lightTester )
    : m_lightTester( std::move( lightTester ) )
{
    for ( int index = 0; index < cLogicStateCount; ++index )
    {
        m_states[index].index = index;
        if ( index != m_currentIndex )
            m_freeStates.push_back( index );
    }
    for ( const RenderableKindFactory make : GetFiledRenderableKinds() )
    {
        SharedPtr<RenderableFunctionTable> kind = std::shared_ptr<RenderableFunctionTable>( make( *this ) );
        const RenderableType type = kind->GetType();
        VORL_ASSERT( !m_kinds[type] );
        m_kinds[type] = std::move( kind );
    }
    for ( const SharedPtr<RenderableFunctionTable>& kind : m_kinds )
        if ( kind )
            m_tables.push_back( kind.get() );
}

GraphicsScene::~GraphicsScene()
{
    // While the rest stands, which their renderables may use as they go.
    m_otherSteps = {};
    m_kinds = {};
}

void GraphicsScene::SetSuspended( bool isSuspended )
{
    Status expected = isSuspended ? Status::Running : Status::Suspended;
    m_status.compare_exchange_strong( expected, isSuspended ? Status::Suspended : Status::Running );
}

void GraphicsScene::Stop()
{
    const std::lock_guard lock( m_mutex );
    m_status = Status::Stopped;
    m_queuesChanged.notify_all();
}

void GraphicsScene::SetFrameSteps( RenderableType type, SharedPtr<RenderableFrameSteps> steps )
{
    const std::lock_guard lock( m_mutex );
    m_otherSteps[type].swap( steps );
}

SharedPtr<RenderableFrameSteps> GraphicsScene::GetFrameSteps( RenderableType type ) const
{
    const std::lock_guard lock( m_mutex );
    return m_otherSteps[type] ? m_otherSteps[type] : SharedPtr<RenderableFrameSteps>( m_kinds[type] );
}

bool GraphicsScene::FlushCurrentLogicState()
{
    const ProfilerScope zone( "GraphicsSceneLogicLock", 2 );
    if ( IsStopped() )
        return false;
    m_commands.HandOver( GetCurrentLogicState().commands );

    std::unique_lock lock( m_mutex );
    m_flushedStates.push_back( m_currentIndex );
    m_queuesChanged.notify_all();
    const auto canGoOn = [this] { return IsStopped() || !m_freeStates.empty(); };
    if ( !m_queuesChanged.wait_for( lock, cLongWait, canGoOn ) )
    {
        lock.unlock();
        Assert( "The world waits for its last picture. Does somebody call GraphicsFrameDriver::DrawFrame "
                "after each "
                "update? Updates without one are for a suspended scene" );
        lock.lock();
        m_queuesChanged.wait( lock, canGoOn );
    }
    if ( IsStopped() )
        return false;
    m_currentIndex = m_freeStates.front();
    m_freeStates.pop_front();
    return true;
}

GraphicsLogicState* GraphicsScene::PopFlushedLogicState()
{
    const std::lock_guard lock( m_mutex );
    if ( m_flushedStates.empty() )
        return nullptr;
    GraphicsLogicState& state = m_states[m_flushedStates.front()];
    m_flushedStates.pop_front();
    return &state;
}

void GraphicsScene::WaitForFlushedLogicState( std::chrono::steady_clock::time_point latest )
{
    std::unique_lock lock( m_mutex );
    m_queuesChanged.wait_until( lock, latest, [this] { return IsStopped() || !m_flushedStates.empty(); } );
}

void GraphicsScene::PushFreeLogicState( GraphicsLogicState& state )
{
    const std::lock_guard lock( m_mutex );
    m_freeStates.push_back( state.index );
    m_queuesChanged.notify_all();
}

void GraphicsScene::AddRenderable( SynchronizableRenderable& renderable )
{
    Vector<SynchronizableRenderable*>& group = m_renderableGroupVec[renderable.GetRenderableType()];
    renderable.m_indexInGroup = std::uint32_t( group.size() );
    group.push_back( &renderable );
}

void GraphicsScene::RemoveRenderable( SynchronizableRenderable& renderable )
{
    renderable.m_renderQueueGroup = cNoRenderGroup;
    Vector<SynchronizableRenderable*>& group = m_renderableGroupVec[renderable.GetRenderableType()];
    const std::uint32_t index = renderable.m_indexInGroup;
    if ( index >= group.size() || group[index] != &renderable )
        return;
    group[index] = group.back();
    group[index]->m_indexInGroup = index;
    group.pop_back();
}

void GraphicsScene::SetGlobalTexture( UtfStringView name, SharedPtr<Texture> texture )
{
    if ( texture )
        m_globalTextures[UtfString( name )] = std::move( texture );
    else
        m_globalTextures.erase( UtfString( name ) );
}

} // namespace Vorl
