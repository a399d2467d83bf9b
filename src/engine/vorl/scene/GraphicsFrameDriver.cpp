#include <vorl/scene/GraphicsFrameDriver.h>

#include <algorithm>

#include <vorl/base/SmallVector.h>
#include <vorl/base/SortByKey.h>
#include <vorl/concurrent/Executor.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/platform/Thread.h>
#include <vorl/report/Report.h>
#include <vorl/scene/CameraBlending.h>
#include <vorl/scene/FrameChunks.h>
#include <vorl/world/RunInParallel.h>

namespace Vorl
{

namespace
{

using Seconds = std::chrono::duration<double>;

/// So many visible records are worth a worker.
constexpr std::size_t cRecordsPerWorker = 2000;

/// Between two states a picture is followed by the next after so many times the work that this thread had with it. The
/// workers take as long again for their part, and the world needs them for three quarters of the time.
constexpr int cLeastTimesWorked = 8;

/// Has the workers call the function with the visible records of each camera and of each shadow view.
void ForEachView(
    Vector<CameraSceneInfo>& cameras, const std::function<void( Vector<VisibleRecord>& )>& function )
{
    SmallVector<Vector<VisibleRecord>*, 32> lists;
    for ( CameraSceneInfo& camera : cameras )
    {
        lists.push_back( &camera.visible );
        for ( ShadowCameraSceneInfo& shadow : camera.shadowViews )
            lists.push_back( &shadow.visible );
    }
    std::size_t count = 0;
    for ( const Vector<VisibleRecord>* list : lists )
        count += list->size();
    RunInParallel(
        lists.size(), [&]( std::size_t index ) { function( *lists[index] ); },
        int( count / cRecordsPerWorker ) );
}

std::uint64_t GetKey( const VisibleRecord& record )
{
    return GetSortKey( record.type, record.renderable );
}

/// Walks on through nodes that are in order, up to that of a key; null when there is none.
const FrameNode* WalkTo( std::span<const FrameNode>& rest, std::uint64_t key )
{
    while ( !rest.empty() && GetSortKey( rest.front() ) < key )
        rest = rest.subspan( 1 );
    return !rest.empty() && GetSortKey( rest.front() ) == key ? &rest.front() : nullptr;
}

/// Points the records, which are in order, to their nodes, and drops those that have none.
void FindNodes( Vector<VisibleRecord>& records, std::span<const FrameNode> nodes )
{
    for ( VisibleRecord& record : records )
        record.node = WalkTo( nodes, GetKey( record ) );
    records.erase( std::remove_if( records.begin(), records.end(),
                       []( const VisibleRecord& record ) { return !record.node; } ),
        records.end() );
}

} // namespace

GraphicsFrameDriver::GraphicsFrameDriver(
    SharedPtr<GraphicsScene> scene, RenderFrameListener& listener, Pace pace )
    : m_scene( std::move( scene ) )
    , m_listener( listener )
    , m_pace( pace )
{
}

GraphicsFrameDriver::~GraphicsFrameDriver()
{
    m_scene->Stop();
}

void GraphicsFrameDriver::StartThread( float framesPerSecond )
{
    VORL_ASSERT( !m_thread.joinable() );
    if ( m_thread.joinable() )
        return;
    m_pace = Pace::OneStepBehind;
    m_thread = std::jthread( [this, framesPerSecond] { Run( framesPerSecond ); } );
}

void GraphicsFrameDriver::Run( float framesPerSecond )
{
    using Clock = std::chrono::steady_clock;
    SetCurrentThreadName( "Render" );
    const auto period =
        std::chrono::duration_cast<Clock::duration>( Seconds( 1 / std::max( 1.0f, framesPerSecond ) ) );
    for ( Clock::time_point last = Clock::now(); !m_scene->IsStopped(); )
    {
        const Clock::time_point now = Clock::now();
        const float seconds = float( Seconds( now - std::exchange( last, now ) ).count() );
        const std::chrono::nanoseconds before = GetThreadWorkTime();
        GetInlineExecutor().Submit( [&] { DrawFrame( seconds ); } ); // which reports what it throws
        const std::chrono::nanoseconds worked = GetThreadWorkTime() - before;
        m_scene->WaitForFlushedLogicState( now + std::max( period, cLeastTimesWorked * worked ) );
    }
}

/// What has jumped in a state that is never shown has done so for the next one.
static void CarryJumps( const GraphicsLogicState& skipped, GraphicsLogicState& state )
{
    std::span<const FrameNode> before = skipped.nodes.GetFrameNodes();
    for ( FrameNode& node : state.nodes.GetFrameNodes() )
        if ( const FrameNode* const same = WalkTo( before, GetSortKey( node ) ) )
            node.isTeleported |= same->isTeleported;
    for ( CameraSceneInfo& camera : state.cameras )
        if ( const CameraSceneInfo* const same = FindCameraSceneInfo( skipped.cameras, camera.nameId ) )
            camera.isChanged |= same->isChanged;
}

bool GraphicsFrameDriver::DrawFrame( float seconds )
{
    if ( m_scene->IsStopped() )
        return false;
    const ProfilerScope zone( "DrawFrame" );
    m_listener.FrameStart();

    // Each that goes back lets the world flush another, so there has to be an end.
    const GraphicsLogicState* skipped = nullptr;
    for ( int count = 1; count < cLogicStateCount; ++count )
        if ( GraphicsLogicState* const state = m_scene->PopFlushedLogicState() )
        {
            if ( skipped )
                CarryJumps( *skipped, *state );
            TakeOver( *state );
            skipped = state;
        }

    RenderFrame& frame = m_frames[++m_frameCount % m_frames.size()];
    frame.number = m_frameCount;
    frame.seconds = seconds;
    frame.fog = m_scene->GetFogParams();
    frame.textures = m_scene->GetGlobalTextures();
    frame.nodes.Reset();
    if ( m_newer )
    {
        const GraphicsLogicState& older = m_older ? *m_older : *m_newer;
        SetTimes( frame, older );
        Prepare( frame, older );
        ShowCameras( frame, older );
    }
    m_listener.FrameEnd( frame );
    return true;
}

void GraphicsFrameDriver::TakeOver( GraphicsLogicState& state )
{
    const ProfilerScope zone( "TakeOverState" );
    state.commands.Play( *m_scene );
    FrameChunks( *m_scene )
        .ForEachKind(
            [&]( RenderableType type, RenderableFrameSteps& steps )
            {
                // What it throws is reported, and the state is not lost.
                GetInlineExecutor().Submit(
                    [&] { steps.ConsumeGraphicsFrame( state, m_scene->GetRenderables( type ) ); } );
            } );
    ForEachView( state.cameras,
        []( Vector<VisibleRecord>& records )
        {
            thread_local Vector<VisibleRecord> spare;
            SortByKey( records, spare, GetKey );
        } );

    GiveBackOlder();
    m_older = std::exchange( m_newer, &state );
    if ( m_pace == Pace::Newest )
        GiveBackOlder();
}

void GraphicsFrameDriver::GiveBackOlder()
{
    if ( m_older )
        m_scene->PushFreeLogicState( *std::exchange( m_older, nullptr ) );
}

void GraphicsFrameDriver::SetTimes( RenderFrame& frame, const GraphicsLogicState& older )
{
    using std::chrono::nanoseconds;
    const FrameTimes &from = older.timesAfter, &to = m_newer->timesAfter;
    const nanoseconds wanted =
        m_shown.graphics + std::chrono::round<std::chrono::microseconds>( Seconds( frame.seconds ) );
    const nanoseconds graphics = std::min( std::max( wanted, from.graphics ), to.graphics );
    const double blend = to.graphics > from.graphics
                             ? Seconds( graphics - from.graphics ) / ( to.graphics - from.graphics )
                             : 1;
    frame.times = {
        graphics, from.logic + std::chrono::round<nanoseconds>( ( to.logic - from.logic ) * blend ) };
    frame.blend = { older.index, m_newer->index,
        float( Seconds( frame.times.logic - m_shown.logic ).count() ), float( blend ), frame.times.logic };
    m_shown = frame.times;
}

void GraphicsFrameDriver::Prepare( RenderFrame& frame, const GraphicsLogicState& older )
{
    const ProfilerScope zone( "PrepareFrame" );
    const std::span<const FrameNode> newerNodes = m_newer->nodes.GetFrameNodes();
    const std::span<FrameNode> nodes = frame.nodes.AppendFrameNodes( newerNodes.size() );
    std::span<const FrameNode> olderNodes = older.nodes.GetFrameNodes();
    m_pairs.clear();
    for ( const FrameNode& newer : newerNodes )
    {
        const FrameNode* const before = WalkTo( olderNodes, GetSortKey( newer ) );
        ( nodes[m_pairs.size()] = newer ).SetConstants( {} );
        m_pairs.push_back( { before && before->entity == newer.entity ? before : &newer, &newer } );
    }
    FrameChunks( *m_scene )
        .ForEachChunk( nodes,
            [&]( RenderableFrameSteps& steps, std::span<FrameNode> chunk )
            {
                const FramePreparePair* const pairs = m_pairs.data() + ( chunk.data() - nodes.data() );
                steps.FramePrepare( chunk, { pairs, chunk.size() }, frame.GetMemory(), frame.blend );
            } );
    frame.nodes.DropEmptyNodes();
}

void GraphicsFrameDriver::ShowCameras( RenderFrame& frame, const GraphicsLogicState& older )
{
    const ProfilerScope zone( "ShowCameras" );
    frame.cameras = m_newer->cameras;
    if ( &older != m_newer )
        for ( CameraSceneInfo& camera : frame.cameras )
            if ( const CameraSceneInfo* const before = FindCameraSceneInfo( older.cameras, camera.nameId ) )
                BlendCamera( *before, camera, frame.blend.blend );
    ForEachView( frame.cameras,
        [&]( Vector<VisibleRecord>& records ) { FindNodes( records, frame.nodes.GetFrameNodes() ); } );
}

} // namespace Vorl
