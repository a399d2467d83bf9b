#pragma once

#include <contrib/ogre/material/ProgramSlot.h>
#include <vorl/drawing/raytracing/AccelerationNode.h>

namespace Ogre
{
class PipelineState;
class RenderBackend;
} // namespace Ogre

namespace Vorl
{

class ConcurrentPageAllocator;
class RenderContext;

/// What baking needs: the memory for positions in the world, and the programs that write them.
class RaytracingResources
{
public:
    static constexpr std::size_t cBakedVertexSize = 3 * sizeof( float );

    explicit RaytracingResources( Ogre::RenderBackend& backend );
    ~RaytracingResources();

    VertexBufferAllocator& GetBakeAllocator() { return m_bakeAllocator; }

    /// Whether it is simulated, and has bones or is a plant that bends.
    static bool IsToBeBaked( const AccelerationNode& node );

    /// Records a dispatch for each of the nodes that is to be baked. Any number of threads may, each on its context.
    void BakeMeshGeometry( RenderContext& context, std::span<AccelerationNode> nodes );

private:
    enum Pipeline
    {
        FewBones,
        ManyBones,
        Vegetation,
        VegetationTree,
        PipelineCount
    };

    struct Program
    {
        ProgramSlot slot;
        const Ogre::PipelineState* state = nullptr;
    };

    void Bake( RenderContext& context, AccelerationNode& node );

    VertexBufferAllocator m_bakeAllocator{
        VertexBufferAllocator::cUsualBlockSize, Ogre::HBU_STATIC_UNORDERED_ACCESS };
    std::array<Program, PipelineCount> m_programs;
};

} // namespace Vorl
