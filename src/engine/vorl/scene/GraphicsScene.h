#pragma once

#include <condition_variable>

#include <vorl/base/Deque.h>
#include <vorl/scene/GraphicsCommandBuffer.h>
#include <vorl/scene/GraphicsLogicState.h>
#include <vorl/scene/LightTester.h>
#include <vorl/scene/RenderableFunctionTable.h>
#include <vorl/scene/SceneParams.h>

namespace Vorl
{

class Texture;

/// The textures that a scene has for all its materials, by name.
using GlobalTextures = FlatMap<UtfString, SharedPtr<Texture>>;

/// Where one world and its render side meet. The world fills one of three logic states in each update and flushes
/// it; the render side takes it over, and gives it back when it has a newer one.
///
///     const SharedPtr<GraphicsScene> scene = MakeShared<GraphicsScene>();
///     world.AddSystem<OctreeSystem>( scene );
///     world.AddSystem<GraphicsSynchronizeSystem>( scene );
///     GraphicsFrameDriver driver( scene, renderer );
///
/// The world waits in its flush while the render side has all other states. Renderables go with the scene, or before.
class GraphicsScene
{
public:
    enum class Status
    {
        Running,
        Suspended, ///< the world hands nothing over, and so never waits
        Stopped    ///< for good
    };

    /// With all kinds that have been filed.
    explicit GraphicsScene( UniquePtr<LightTester> lightTester = MakeUnique<LightTester>() );
    ~GraphicsScene();

    // Any thread

    Status GetStatus() const { return m_status; }

    bool IsStopped() const { return m_status == Status::Stopped; }

    void SetSuspended( bool isSuspended );

    /// Ends every wait, on both sides.
    void Stop();

    GraphicsCommandBuffer& GetCommandBuffer() { return m_commands; }

    const LightTester& GetLightTester() const { return *m_lightTester; }

    /// Null for a kind that nobody has filed.
    RenderableFunctionTable* GetFunctionTable( RenderableType type ) const { return m_kinds[type].get(); }

    /// Those that there are.
    const Vector<RenderableFunctionTable*>& GetFunctionTables() const { return m_tables; }

    /// The steps that each side takes for a kind, from its next frame on. Null stands for the kind's own.
    void SetFrameSteps( RenderableType type, SharedPtr<RenderableFrameSteps> steps );
    SharedPtr<RenderableFrameSteps> GetFrameSteps( RenderableType type ) const;

    // The logic side

    GraphicsLogicState& GetCurrentLogicState() { return m_states[m_currentIndex]; }

    int GetCurrentLogicStateIndex() const { return m_currentIndex; }

    /// Hands the current state over with the commands placed so far, and waits for a free one. False when the scene
    /// has stopped: then there is none to fill.
    bool FlushCurrentLogicState();

    // The render side

    /// The oldest state that waits to be taken over, or null.
    GraphicsLogicState* PopFlushedLogicState();

    /// Returns as soon as one waits or the scene has stopped, else at that time.
    void WaitForFlushedLogicState( std::chrono::steady_clock::time_point latest );

    void PushFreeLogicState( GraphicsLogicState& state );

    void AddRenderable( SynchronizableRenderable& renderable );

    /// The last of its group takes its place. No view draws it any more, whether it was there or not.
    void RemoveRenderable( SynchronizableRenderable& renderable );

    std::span<SynchronizableRenderable* const> GetRenderables( RenderableType type ) const
    {
        return { m_renderableGroupVec[type].data(), m_renderableGroupVec[type].size() };
    }

    const FogParams& GetFogParams() const { return m_fog; }

    void SetFogParams( const FogParams& fog ) { m_fog = fog; }

    const GlobalTextures& GetGlobalTextures() const { return m_globalTextures; }

    /// Null removes the name.
    void SetGlobalTexture( UtfStringView name, SharedPtr<Texture> texture );

    /// That whose pictures are among the global textures, if there has been any.
    const Optional<SkyboxParams>& GetSkybox() const { return m_skybox; }

    void SetSkybox( const SkyboxParams& skybox ) { m_skybox = skybox; }

private:
    std::array<Vector<SynchronizableRenderable*>, RT_COUNT> m_renderableGroupVec;
    GraphicsCommandBuffer m_commands;
    std::array<GraphicsLogicState, cLogicStateCount> m_states;
    std::array<SharedPtr<RenderableFunctionTable>, RT_COUNT> m_kinds;
    Vector<RenderableFunctionTable*> m_tables;
    std::atomic<int> m_currentIndex = 0;
    std::atomic<Status> m_status = Status::Running;
    UniquePtr<LightTester> m_lightTester;
    FogParams m_fog;
    Optional<SkyboxParams> m_skybox;
    GlobalTextures m_globalTextures;

    mutable std::mutex m_mutex; ///< guards what follows
    std::condition_variable m_queuesChanged;
    Deque<int> m_freeStates;
    Deque<int> m_flushedStates;
    std::array<SharedPtr<RenderableFrameSteps>, RT_COUNT> m_otherSteps;
};

} // namespace Vorl
