#include <vorl/drawing/raytracing/FrameTlasBuildContext.h>

#include <vorl/drawing/GraphicsSettings.h>
#include <vorl/drawing/RunGuarded.h>
#include <vorl/drawing/raytracing/RaytracingSteps.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/scene/GraphicsScene.h>

namespace Vorl
{

static constexpr std::size_t cBuildsPerJob = 100;

FrameTlasBuildContext::FrameTlasBuildContext( Ogre::RenderBackend& backend, GraphicsScene& scene )
    : m_scene( scene )
    , m_resources( backend )
    , m_tlas( backend )
    , m_bakePool( backend, g_bakeRcPoolSize.Get(), "BakeRcPool" )
    , m_blasPool( backend, g_blasRcPoolSize.Get(), "BlasRcPool" )
{
    for ( const RenderableType type : cTracedKinds )
        scene.SetFrameSteps( type, MakeRaytracingSteps( *scene.GetFunctionTable( type ), *this ) );
}

FrameTlasBuildContext::~FrameTlasBuildContext()
{
    for ( const RenderableType type : cTracedKinds )
        m_scene.SetFrameSteps( type, nullptr );
}

void FrameTlasBuildContext::FrameStart()
{
    m_nodes.clear();
    m_bakePool.Begin();
    m_blasPool.Begin();
    m_resources.GetBakeAllocator().MapAll();
}

void FrameTlasBuildContext::AddNodes( std::span<AccelerationNode> nodes )
{
    boost::future<void> bake;
    if ( !nodes.empty() && nodes[0].entry.type == RT_MESH &&
         std::ranges::any_of( nodes, &RaytracingResources::IsToBeBaked ) )
        bake = m_bakeRunner.Submit(
            [this, nodes] { m_resources.BakeMeshGeometry( *m_bakePool.AcquireRenderContext(), nodes ); } );

    const std::lock_guard lock( m_mutex );
    if ( bake.valid() )
        m_bakes.push_back( std::move( bake ) );
    for ( const AccelerationNode& node : nodes )
        m_nodes.push_back( &node );
}

void FrameTlasBuildContext::FrameEnd()
{
    FinishBaking();
    SortAccelerationNodesByPass();
    // Also after a failure: the builds that have been noted count as done.
    RunGuarded( [this] { m_tlas.FillBlasInstanceBuffer( m_nodes ); } );
    BuildBlas();
    m_tlas.BuildTlas( m_blasPool.GetLastRenderContext().GetRenderSystemContext() );
}

void FrameTlasBuildContext::FinishBaking()
{
    collect::Collect( std::exchange( m_bakes, {} ) ).wait();
    VertexBufferAllocator& baked = m_resources.GetBakeAllocator();
    baked.UnmapAll();
    Ogre::RenderContext& last = m_bakePool.GetLastRenderContext().GetRenderSystemContext();
    baked.ForEachBlock(
        [&]( Ogre::HardwareVertexBuffer& buffer ) { last.prepareVertexBufferWrite( &buffer ); } );
}

void FrameTlasBuildContext::SortAccelerationNodesByPass()
{
    const ProfilerScope zone( "SortAccelerationNodesByPass" );
    std::ranges::sort( m_nodes, {},
        []( const AccelerationNode* node )
        {
            return std::tuple( node->entry.type, reinterpret_cast<std::uintptr_t>( node->entry.pass ),
                node->entry.passIndex );
        } );
}

void FrameTlasBuildContext::BuildBlas()
{
    const ProfilerScope zone( "BuildBlas" );
    collect::Futures jobs;
    for ( auto rest = m_tlas.GetBlasEntries(); !rest.empty(); )
    {
        const auto entries = rest.first( std::min( rest.size(), cBuildsPerJob ) );
        rest = rest.subspan( entries.size() );
        jobs.push_back( m_blasRunner.Submit(
            [this, entries]
            {
                const ProfilerScope taskZone( "BuildBlasTask" );
                m_blasPool.AcquireRenderContext()
                    ->GetRenderSystemContext()
                    .buildBottomLevelAccelerationStructures( entries );
            } ) );
    }
    collect::Collect( std::move( jobs ) ).wait();
}

void FrameTlasBuildContext::Execute()
{
    m_bakePool.End();
    m_blasPool.End();
}

} // namespace Vorl
