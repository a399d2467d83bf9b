#pragma once

#include <vorl/drawing/raytracing/StructurePool.h>

namespace Ogre
{
class RenderBackend;
class RenderContext;
} // namespace Ogre

namespace Vorl
{

/// The top-level structure, and the way from the nodes of a frame to its instances. It only grows.
///
///     tlas.FillBlasInstanceBuffer( nodes );
///     context.buildBottomLevelAccelerationStructures( tlas.GetBlasEntries() );
///     tlas.BuildTlas( context );
class RaytracingFrameTlas
{
public:
    explicit RaytracingFrameTlas( Ogre::RenderBackend& backend );

    /// Once a frame: an instance for each node that has a structure, in their order.
    void FillBlasInstanceBuffer( std::span<const AccelerationNode* const> nodes );

    /// What has to be built for the instances.
    std::span<const Ogre::BottomLevelGeometry> GetBlasEntries() const { return m_blasEntries; }

    /// On a context that runs after those builds. Without instances it records nothing.
    void BuildTlas( Ogre::RenderContext& context );

    /// Null while it has no instances.
    Ogre::AccelerationStructure* GetStructure() const
    {
        return m_instanceCount != 0 ? m_structure.get() : nullptr;
    }

private:
    void ReserveInstances( std::size_t count );
    /// Notes its build if one is due. Null when it has none.
    Ogre::AccelerationStructure* ChooseStructure( const AccelerationNode& node );

    Ogre::RenderBackend& m_backend;
    StructurePool m_pool;
    Ogre::AccelerationStructurePtr m_structure;
    Ogre::HardwareUnorderedAccessBufferSharedPtr m_instances;
    std::size_t m_capacity = 0;
    std::uint32_t m_instanceCount = 0;
    std::vector<Ogre::BottomLevelGeometry> m_blasEntries;
    std::vector<Ogre::AccelerationStructure*> m_referenced; ///< by the instances
};

} // namespace Vorl
