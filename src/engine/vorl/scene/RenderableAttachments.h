#pragma once

#include <array>

#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/scene/ComponentWatch.h>
#include <vorl/scene/RenderableType.h>
#include <vorl/world/WorldListener.h>

namespace Vorl
{

class GraphicsScene;
class RenderableComponent;
class RenderableFunctionTable;
class SynchronizableRenderable;

/// While it lives, each renderable component of a world has a renderable of a scene. Those of components that have
/// gone are destroyed when the render side has let go of them.
class RenderableAttachments final : private WorldListener
{
public:
    RenderableAttachments( World& world, GraphicsScene& scene );
    /// The components forget their renderables, which go with the scene.
    ~RenderableAttachments();

    /// Attaches what has come while the scene was suspended: then nobody takes over what that would say.
    void AttachWaiting();

    /// Destroys those whose countdown has run out, and counts the others down.
    void RemovePendingRenderables();

private:
    void OnEntitySpawned( World& world, Entity ent ) override;

    void OnEntityRemoved( World&, Entity ) override {}

    void OnWorldCleared( World& ) override;

    void Attach( RenderableFunctionTable& kind, Entity ent, RenderableComponent& component );
    void Release( RenderableFunctionTable& kind, Entity ent, RenderableComponent* component );
    static void Unlink( RenderableComponent& component );

    /// A component that is replaced cannot tell which one it had.
    SynchronizableRenderable*& GetRenderableOf( RenderableType type, Entity ent );

    World& m_world;
    GraphicsScene& m_scene;
    std::array<Vector<SynchronizableRenderable*>, RT_COUNT> m_attached; ///< by the index of the entity
    Vector<SynchronizableRenderable*> m_pending;
    bool m_isAnyWaiting = false;
    std::array<Optional<ComponentWatch>, RT_COUNT> m_watches;
};

} // namespace Vorl
