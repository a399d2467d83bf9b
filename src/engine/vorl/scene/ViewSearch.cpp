#include <vorl/scene/ViewSearch.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Report.h>
#include <vorl/scene/BoxTree.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/RenderableComponent.h>
#include <vorl/world/RunInParallel.h>

namespace Vorl
{

/// So many candidates are worth a task: waking a worker takes as long as testing hundreds.
static constexpr std::size_t cLeastPerTask = 1000;

void AppendNodes( const Vector<const RenderableComponent*>& components, Vector<FrameNode>& nodes )
{
    for ( const RenderableComponent* const component : components )
        if ( SynchronizableRenderable* const renderable = component->GetRenderable() )
            nodes.push_back( { .m_renderable = renderable,
                .entity = component->GetEntity(),
                .type = component->GetType() } );
        else
            Assert( "frameNode->m_renderable != nullptr" );
}

static void Search( World& world, const GraphicsScene& scene, const ViewQuery& query, bool isInOctree,
    std::span<const Entity> candidates, Vector<const RenderableComponent*>& found, Vector<FrameNode>& nodes )
{
    found.clear();
    nodes.clear();
    for ( const RenderableFunctionTable* kind : scene.GetFunctionTables() )
        if ( kind->IsInOctree() == isInOctree )
            kind->FindVisible( world, query, candidates, found );
    AppendNodes( found, nodes );
}

static void Show( const Vector<FrameNode>& nodes, GraphicsCamera& view )
{
    for ( const FrameNode& node : nodes )
        view.visible.push_back( { node.m_renderable, nullptr, node.type } );
}

void ViewSearch::FindInTree( World& world, const GraphicsScene& scene, const BoxTree& tree,
    const ViewQuery& query, GraphicsCamera& view )
{
    m_candidates.clear();
    tree.Query( query.frustum, m_candidates );
    const std::size_t count = m_candidates.size();
    m_tasks.resize( std::clamp<std::size_t>( count / cLeastPerTask, 1, cMaxTasks ) );
    RunInParallel( m_tasks.size(),
        [&]( std::size_t index )
        {
            const ProfilerScope zone(
                query.isShadowView ? "FindShadowRenderablesLambda" : "FindRenderablesLambda" );
            Task& task = m_tasks[index];
            const Entity* const all = m_candidates.data();
            Search( world, scene, query, true,
                { all + count * index / m_tasks.size(), all + count * ( index + 1 ) / m_tasks.size() },
                task.found, task.nodes );
            task.casterBounds = {};
            if ( !query.isShadowView )
                for ( const RenderableComponent* const component : task.found )
                    if ( component->GetFlags() & RF_CAST_SHADOWS )
                        task.casterBounds.Merge( tree.GetBox( component->GetEntity() ) );
        } );
    const ProfilerScope zone( "CollectRenderablesLambda" );
    for ( const Task& task : m_tasks )
        Show( task.nodes, view );
}

void ViewSearch::FindOthers(
    World& world, const GraphicsScene& scene, const ViewQuery& query, GraphicsCamera& view )
{
    Search( world, scene, query, false, {}, m_others.found, m_others.nodes );
    if ( query.isShadowView )
        Show( m_others.nodes, view );
}

Math::Aabb ViewSearch::GetShadowCasterBounds() const
{
    Math::Aabb bounds;
    for ( const Task& task : m_tasks )
        bounds.Merge( task.casterBounds );
    return bounds;
}

void ViewSearch::AppendNodesTo( RenderableFrameNodeMemory& memory ) const
{
    const auto append = [&]( const Task& task )
    { std::ranges::copy( task.nodes, memory.AppendFrameNodes( task.nodes.size() ).begin() ); };
    std::ranges::for_each( m_tasks, append );
    append( m_others );
}

} // namespace Vorl
