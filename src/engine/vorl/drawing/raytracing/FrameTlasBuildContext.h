#pragma once

#include <mutex>

#include <vorl/drawing/FixedThreadRenderContextPool.h>
#include <vorl/drawing/RenderableFunctionality.h>
#include <vorl/drawing/raytracing/RaytracingFrameTlas.h>
#include <vorl/drawing/raytracing/RaytracingResources.h>

namespace Vorl
{

/// The functionality "raytracing". While it lives, the meshes and the generated geometry of a scene become nodes as
/// they are prepared; FrameEnd has workers bake what moves and record the builds of the structures, before the views.
class FrameTlasBuildContext final : public RenderableFunctionality
{
public:
    FrameTlasBuildContext( Ogre::RenderBackend& backend, GraphicsScene& scene );
    ~FrameTlasBuildContext() override;

    /// From the workers that prepare. The nodes are of one kind, and lie in the frame's memory.
    void AddNodes( std::span<AccelerationNode> nodes );

    void FrameStart() override;
    void FrameEnd() override;
    void Execute() override;

    Ogre::AccelerationStructure* GetTopLevelStructure() const override { return m_tlas.GetStructure(); }

private:
    void BakeGeometry();
    void SortAccelerationNodesByPass();
    void BuildBlas();

    GraphicsScene& m_scene;
    RaytracingResources m_resources;
    RaytracingFrameTlas m_tlas;
    FixedThreadRenderContextPool m_bakePool;
    FixedThreadRenderContextPool m_blasPool;

    std::mutex m_mutex; ///< guards the next two during preparation
    std::vector<const AccelerationNode*> m_nodes;
    std::vector<std::span<AccelerationNode>> m_toBake;
};

} // namespace Vorl
