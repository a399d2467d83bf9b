#pragma once

#include <vorl/base/Variant.h>
#include <vorl/scene/BoxTree.h>
#include <vorl/scene/ComponentWatch.h>
#include <vorl/scene/RenderableType.h>
#include <vorl/world/System.h>

namespace Vorl
{

class DefaultEcsGroup;
class GraphicsScene;

/// Has a box in the world for each entity that shows something: that of its BoundsComponent, else what its kinds tell,
/// at its place and around its bones.
///
///     const Math::Aabb box = world.FindSystem<OctreeSystem>()->GetTree().GetBox( ent );
///
/// What has no box, or has come since the last update, is seen by every view.
class OctreeSystem final : public SelfAware<OctreeSystem, System>
{
public:
    explicit OctreeSystem( SharedPtr<GraphicsScene> scene );

    const char* GetName() const override { return "octree"; }

    /// For systems that write a renderable component, and so never run beside this one.
    const BoxTree& GetTree() const { return m_tree; }

    SystemPlace GetSystemPlace() const override { return SystemPlace::Visibility; }

    void Init( World& world ) override;
    void Deinit() override;
    void Update( float deltaTime ) override;

private:
    struct Page
    {
        DefaultEcsGroup* group;
        int index;
    };

    void WatchComponents( int componentId, RenderableType type );
    void UpdateBoxes( const Page& page );

    const SharedPtr<GraphicsScene> m_scene;
    ComponentMask m_shown; ///< the components of the kinds that it knows
    std::array<Optional<ComponentWatch>, RT_COUNT> m_watches;
    Vector<std::uint8_t> m_kindsOfEntity; ///< by its index, a bit for each
    Vector<Page> m_pages;
    BoxTree m_tree;
};

} // namespace Vorl
