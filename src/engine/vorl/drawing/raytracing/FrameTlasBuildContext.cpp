#include <vorl/drawing/raytracing/FrameTlasBuildContext.h>

#include <vorl/drawing/GraphicsSettings.h>
#include <vorl/drawing/RunGuarded.h>
#include <vorl/drawing/raytracing/RaytracingSteps.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/world/RunInParallel.h>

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
    m_toBake.clear();
    m_bakePool.Begin();
    m_blasPool.Begin();
    m_resources.GetBakeAllocator().MapAll();
}

void FrameTlasBuildContext::AddNodes( std::span<AccelerationNode> nodes )
{
    const bool isToBeBaked = !nodes.empty() && nodes[0].entry.type == RT_MESH &&
                             std::ranges::any_of( nodes, &RaytracingResources::IsToBeBaked );
    const std::lock_guard lock( m_mutex );
    if ( isToBeBaked )
        m_toBake.push_back( nodes );
    for ( const AccelerationNode& node : nodes )
        m_nodes.push_back( &node );
}

void FrameTlasBuildContext::FrameEnd()
{
    BakeGeometry();
    SortAccelerationNodesByPass();
    // Also after a failure: the builds that have been noted count as done.
    RunGuarded( [this] { m_tlas.FillBlasInstanceBuffer( m_nodes ); } );
    BuildBlas();
    m_tlas.BuildTlas( m_blasPool.GetLastRenderContext().GetRenderSystemContext() );
}

void FrameTlasBuildContext::BakeGeometry()
{
    const auto bake = [this]( std::size_t i )
    { m_resources.BakeMeshGeometry( *m_bakePool.AcquireRenderContext(), m_toBake[i] ); };
    RunInParallel( m_toBake.size(), bake, m_bakePool.GetSize() );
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
    const auto entries = m_tlas.GetBlasEntries();
    const auto build = [&]( std::size_t job )
    {
        const ProfilerScope taskZone( "BuildBlasTask" );
        const auto rest = entries.subspan( job * cBuildsPerJob );
        m_blasPool.AcquireRenderContext()->GetRenderSystemContext().buildBottomLevelAccelerationStructures(
            rest.first( std::min( rest.size(), cBuildsPerJob ) ) );
    };
    RunInParallel( ( entries.size() + cBuildsPerJob - 1 ) / cBuildsPerJob, build, m_blasPool.GetSize() );
}

void FrameTlasBuildContext::Execute()
{
    m_bakePool.End();
    m_blasPool.End();
}

} // namespace Vorl
