#include <vorl/scene/ViewSearch.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Report.h>
#include <vorl/scene/BoxTree.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/RenderableComponent.h>
#include <vorl/world/RunInParallel.h>

namespace Vorl
{

/// So many candidates are worth a task.
static constexpr std::size_t cLeastPerTask = 256;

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

void ViewSearch::Run( World& world, const GraphicsScene& scene, const BoxTree& tree, const ViewQuery& query,
    GraphicsCamera& view )
{
    m_candidates.clear();
    tree.Query( query.frustum, m_candidates );
    const std::size_t count = m_candidates.size();
    const std::size_t taskCount = std::clamp<std::size_t>( count / cLeastPerTask, 1, cMaxTasks );
    m_tasks.resize( cMaxTasks + 1 );
    for ( Task& task : m_tasks )
    {
        task.found.clear();
        task.nodes.clear();
        task.casterBounds = {};
    }

    const auto search = [&]( Task& task, bool isInOctree, std::span<const Entity> candidates )
    {
        for ( const RenderableFunctionTable* kind : scene.GetFunctionTables() )
            if ( kind->IsInOctree() == isInOctree )
                kind->FindVisible( world, query, candidates, task.found );
        AppendNodes( task.found, task.nodes );
    };
    RunInParallel( taskCount + 1,
        [&]( std::size_t index )
        {
            if ( index == taskCount )
                return search( m_tasks.back(), false, {} );
            const ProfilerScope zone(
                query.isShadowView ? "FindShadowRenderablesLambda" : "FindRenderablesLambda" );
            Task& task = m_tasks[index];
            const Entity* const all = m_candidates.data();
            search(
                task, true, { all + count * index / taskCount, all + count * ( index + 1 ) / taskCount } );
            if ( !query.isShadowView )
                for ( const RenderableComponent* const component : task.found )
                    if ( component->GetFlags() & RF_CAST_SHADOWS )
                        task.casterBounds.Merge( tree.GetBox( component->GetEntity() ) );
        } );

    const ProfilerScope zone( "CollectRenderablesLambda" );
    for ( const Task& task : std::span( m_tasks ).first( query.isShadowView ? cMaxTasks + 1 : cMaxTasks ) )
        for ( const FrameNode& node : task.nodes )
            view.visible.push_back( { node.m_renderable, nullptr, node.type } );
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
    for ( const Task& task : m_tasks )
        std::ranges::copy( task.nodes, memory.AppendFrameNodes( task.nodes.size() ).begin() );
}

} // namespace Vorl
