#pragma once

#include <vorl/scene/GraphicsLogicState.h>
#include <vorl/world/GroupSystem.h>

namespace Vorl
{

/// Hands what the cameras of its world see to a scene, once a frame. It has an
/// OctreeSystem inside unless the world has one already.
///
///     world.AddSystem<GraphicsSynchronizeSystem>( scene );
///
/// "update" tells the components of replaced resources and sends the look of the scene. "synchronize" finds what is
/// seen, extracts it on the workers and flushes the state. That may have to wait for the render side, so it has a
/// thread of its own, while the workers do other things. The scene stops when the system goes.
class GraphicsSynchronizeSystem final : public SelfAware<GraphicsSynchronizeSystem, GroupSystem>
{
public:
    explicit GraphicsSynchronizeSystem( SharedPtr<GraphicsScene> scene );
    ~GraphicsSynchronizeSystem() override;

    GraphicsScene& GetScene() const { return *m_scene; }

    SystemPlace GetSystemPlace() const override { return SystemPlace::Graphics; }

    void Init( World& world ) override;
    void Deinit() override;

    /// All steps at once, between the updates of the world.
    void Update( float deltaTime ) override;

private:
    class SynchronizeStep;
    struct Parts;

    void PrepareTaskList();
    void ApplyChanges();
    /// Fills the current state; false when the scene does not run.
    bool SynchronizeGraphicsScene( float frameStep, float logicStep );
    void TellIfNobodyLooks();
    void SynchronizeRenderables( GraphicsLogicState& state );
    void Flush();

    const SharedPtr<GraphicsScene> m_scene;
    UniquePtr<Parts> m_parts;
    FrameTimes m_times;
};

} // namespace Vorl
