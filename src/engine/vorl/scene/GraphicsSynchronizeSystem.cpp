#include <vorl/scene/GraphicsSynchronizeSystem.h>

#include <thread>

#include <vorl/base/LogicTimer.h>
#include <vorl/component/BoundsComponent.h>
#include <vorl/concurrent/ConcurrentRingBuffer.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/platform/Thread.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/CameraComponent.h>
#include <vorl/scene/FrameChunks.h>
#include <vorl/scene/LightComponent.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/scene/OctreeSystem.h>
#include <vorl/scene/RenderableAttachments.h>
#include <vorl/scene/ResourceReplacements.h>
#include <vorl/scene/SceneParamsComponent.h>
#include <vorl/scene/SceneSearch.h>
#include <vorl/world/LambdaSystem.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/SystemExecutor.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// In whole microseconds.
static std::chrono::nanoseconds ToDuration( float seconds )
{
    return std::chrono::microseconds( std::int64_t( seconds * 1e6 ) );
}

/// Does one thing after the other.
class FlushThread
{
public:
    ~FlushThread()
    {
        m_tasks.Push( nullptr );
        m_thread.join();
    }

    void Submit( Executor::Task task ) { m_tasks.Push( std::move( task ) ); }

private:
    ConcurrentRingBuffer<Executor::Task> m_tasks{ 1 };
    std::thread m_thread{ [this]
        {
            SetCurrentThreadName( "Scene" );
            while ( Executor::Task task = m_tasks.Pop() )
                GetInlineExecutor().Submit( std::move( task ) ); // which reports what it throws
        } };
};

/// What the system has while it is in a world.
struct GraphicsSynchronizeSystem::Parts
{
    Parts( World& world, GraphicsScene& scene, OctreeSystem& itsOctree )
        : octree( itsOctree )
        , attachments( world, scene )
        , replacements( scene )
        , search( world, scene, octree.GetTree() )
    {
    }

    OctreeSystem& octree;
    RenderableAttachments attachments;
    ResourceReplacements replacements;
    SceneSearch search;
    Vector<const RenderableComponent*> unseen;
    Vector<FrameNode> unseenNodes;
    std::uint32_t changeCount = 0; ///< the resource manager's in the last frame
    bool isLackOfCameraTold = false;
    FlushThread flushThread; // the last, so that it ends first
};

class GraphicsSynchronizeSystem::SynchronizeStep final : public System
{
public:
    SynchronizeStep(
        GraphicsSynchronizeSystem& owner, const ComponentMask& readWrite, const ComponentMask& read )
        : m_owner( owner )
    {
        SetAccess( readWrite, read );
    }

    const char* GetName() const override { return "synchronize"; }

    void Execute( float deltaTime, SystemExecutor& executor ) override
    {
        const ProfilerScope zone( "GraphicsSynchronizeSystem:Synchronize" );
        const LogicTimeDelta* const logic = GetWorld().GetSingletonComponent<const LogicTimeDelta>();
        if ( m_owner.SynchronizeGraphicsScene( deltaTime, logic ? logic->logicDt : deltaTime ) )
            m_owner.m_parts->flushThread.Submit( [this, running = executor.GoOn()] { m_owner.Flush(); } );
    }

private:
    GraphicsSynchronizeSystem& m_owner;
};

GraphicsSynchronizeSystem::GraphicsSynchronizeSystem( SharedPtr<GraphicsScene> scene )
    : m_scene( std::move( scene ) )
{
}

GraphicsSynchronizeSystem::~GraphicsSynchronizeSystem() = default;

void GraphicsSynchronizeSystem::Init( World& world )
{
    if ( !world.GetStore().IsComponentRegistered<LogicTimeDelta>() )
        world.RegisterComponent<LogicTimeDelta>();
    OctreeSystem* octree = world.FindSystem<OctreeSystem>();
    if ( !octree )
        octree = &static_cast<OctreeSystem&>( AddSubSystem( MakeUnique<OctreeSystem>( m_scene ) ) );
    m_parts = MakeUnique<Parts>( world, *m_scene, *octree );
    PrepareTaskList();
}

void GraphicsSynchronizeSystem::PrepareTaskList()
{
    const World& world = GetWorld();
    ComponentMask renderables;
    for ( const RenderableFunctionTable* kind : m_scene->GetFunctionTables() )
        renderables.Set( kind->GetComponentId( world ) );

    auto update = MakeUnique<LambdaSystem>( "update", [this]( float ) { ApplyChanges(); } );
    update->SetAccess( renderables | world.GetSignature<SceneParamsComponent>(), {} );
    AddSubSystem( std::move( update ) );
    AddSubSystem( MakeUnique<SynchronizeStep>( *this,
        renderables | world.GetSignature<CameraComponent, LightComponent>(),
        world.GetSignature<TransformComponent, SkeletonComponent, BoundsComponent, LogicTimeDelta>() ) );
}

void GraphicsSynchronizeSystem::Deinit()
{
    m_scene->Stop();
    m_parts.reset();
}

void GraphicsSynchronizeSystem::Update( float deltaTime )
{
    m_parts->octree.Update( deltaTime );
    ApplyChanges();
    if ( SynchronizeGraphicsScene( deltaTime, deltaTime ) )
        Flush();
}

void GraphicsSynchronizeSystem::ApplyChanges()
{
    if ( m_scene->GetStatus() != GraphicsScene::Status::Running )
        return;
    const ProfilerScope zone( "GraphicsSynchronizeSystem:Update" );
    m_parts->attachments.AttachWaiting();
    m_parts->replacements.Apply( GetWorld() );
    if ( const std::uint32_t count = ResourceManager::GetChangeCount();
         std::exchange( m_parts->changeCount, count ) != count )
        m_scene->GetCommandBuffer().Emplace<RefreshSkyboxGraphicsCmd>();
    GetWorld().Visit<SceneParamsComponent>(
        [this]( Entity, SceneParamsComponent& params ) { params.RequestSceneUniformsUpdate( *m_scene ); } );
}

bool GraphicsSynchronizeSystem::SynchronizeGraphicsScene( float frameStep, float logicStep )
{
    const FrameTimes before = m_times;
    m_times.graphics += ToDuration( frameStep );
    m_times.logic += ToDuration( logicStep );
    if ( m_scene->GetStatus() != GraphicsScene::Status::Running )
        return false;
    GraphicsLogicState& state = m_scene->GetCurrentLogicState();
    state.nodes.Reset();
    state.timesBefore = before;
    state.timesAfter = m_times;
    m_parts->search.UpdateGraphicsFrame( state );
    if ( state.cameras.empty() && !m_parts->isLackOfCameraTold )
        TellIfNobodyLooks();
    SynchronizeRenderables( state );
    return true;
}

void GraphicsSynchronizeSystem::TellIfNobodyLooks()
{
    GetWorld().Visit<const MeshComponent>(
        [this]( Entity, const MeshComponent& )
        {
            if ( !std::exchange( m_parts->isLackOfCameraTold, true ) )
                LogWithLocation( "There are meshes, but no active camera to see them" );
        } );
}

void GraphicsSynchronizeSystem::SynchronizeRenderables( GraphicsLogicState& state )
{
    const ExtractionContext context{ GetWorld(), state };
    const FrameChunks chunks( *m_scene );
    Parts& parts = *m_parts;
    parts.unseen.clear();
    parts.unseenNodes.clear();
    chunks.ForEachKind(
        [&]( RenderableType, RenderableFrameSteps& steps )
        {
            steps.AddUnseen( context, parts.unseen );
            steps.BeginExtraction( context );
        } );
    AppendNodes( parts.unseen, parts.unseenNodes );
    std::ranges::copy( parts.unseenNodes, state.nodes.AppendFrameNodes( parts.unseenNodes.size() ).begin() );
    {
        const ProfilerScope zone( "SortFrameNodesByType" );
        state.nodes.SortFrameNodes();
    }
    chunks.ForEachChunk( state.nodes.GetFrameNodes(),
        [&]( RenderableFrameSteps& steps, std::span<FrameNode> nodes )
        {
            const ProfilerScope zone( "ExtractRenderablesData" );
            steps.ExtractRenderablesData( nodes, context );
        } );
    state.nodes.DropEmptyNodes();
}

void GraphicsSynchronizeSystem::Flush()
{
    if ( !m_scene->FlushCurrentLogicState() )
        return;
    m_scene->GetCurrentLogicState().ReleaseKept();
    m_parts->attachments.RemovePendingRenderables();
}

static const bool s_filed = FilePlainSystems<GraphicsSynchronizeSystem>();

} // namespace Vorl
