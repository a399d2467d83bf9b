#pragma once

#include <vorl/scene/CameraSceneInfo.h>
#include <vorl/scene/RenderableFunctionTable.h>

namespace Vorl
{

class BoxTree;

/// Appends a node for each component. One without a renderable is reported and gets none.
void AppendNodes( const Vector<const RenderableComponent*>& components, Vector<FrameNode>& nodes );

/// Finds what one view sees, that of a camera or of a shadow, on the workers. It keeps its room from frame to frame.
///
///     search.FindInTree( world, scene, tree, query, view );
///     search.FindOthers( world, scene, query, view );
///     search.AppendNodesTo( memory );
class ViewSearch
{
public:
    static constexpr std::size_t cMaxTasks = 16;

    /// Gives the view its visible records, but for those of the kinds that test their components themselves.
    void FindInTree( World& world, const GraphicsScene& scene, const BoxTree& tree, const ViewQuery& query,
        GraphicsCamera& view );

    /// Those kinds: a shadow gets visible records of them too.
    void FindOthers( World& world, const GraphicsScene& scene, const ViewQuery& query, GraphicsCamera& view );

    /// Around the boxes of all that a camera has found to cast shadows.
    Math::Aabb GetShadowCasterBounds() const;

    /// A node for all that has been found.
    void AppendNodesTo( RenderableFrameNodeMemory& memory ) const;

private:
    struct alignas( 64 ) Task
    {
        Vector<const RenderableComponent*> found;
        Vector<FrameNode> nodes;
        Math::Aabb casterBounds;
    };

    Vector<Entity> m_candidates;
    std::vector<Task> m_tasks;
    Task m_others;
};

} // namespace Vorl
