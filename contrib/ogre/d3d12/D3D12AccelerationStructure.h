#pragma once

#include <contrib/ogre/d3d12/D3D12Resource.h>
#include <contrib/ogre/render/AccelerationStructure.h>

namespace Ogre
{

/// Where one acceleration structure and its scratch area lie, and how it is built.
class D3D12AccelerationStructure final
    : public AccelerationStructure
    , public std::enable_shared_from_this<D3D12AccelerationStructure>
{
public:
    struct Place
    {
        D3D12_GPU_VIRTUAL_ADDRESS getAddress() const { return memory->getAddress() + offset; }

        D3D12ResourcePtr memory;
        UINT64 offset = 0;
    };

    D3D12AccelerationStructure( D3D12Gpu& gpu, std::uint32_t instanceCapacity );
    D3D12AccelerationStructure( D3D12Gpu& gpu, const VertexData& vertexData, const IndexData* indexData );
    /// In the caller's memory.
    D3D12AccelerationStructure( Place result, Place scratch );

    void updateGeometry( const VertexData& vertexData, const IndexData* indexData ) override;

    std::size_t getInstanceDescSize() const override { return sizeof( D3D12_RAYTRACING_INSTANCE_DESC ); }

    std::size_t writeInstanceDesc( void* destination, std::uint32_t instanceId,
        const AccelerationStructure& bottomLevel, const Affine3& transform, std::uint32_t flags,
        std::uint8_t mask ) const override;

    const Place& getResult() const { return m_result; }

    const Place& getScratch() const { return m_scratch; }

    /// The next build of a bottom level, which then counts as built. It points to `geometry`.
    D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC beginBuild(
        const D3D12_RAYTRACING_GEOMETRY_DESC& geometry );
    D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC describeBuild(
        D3D12_GPU_VIRTUAL_ADDRESS instances, UINT count ) const;

    /// For a build that was recorded and never ran.
    void forgetBuild()
    {
        m_built = false;
        m_needsBuild = true;
    }

    static D3D12_RAYTRACING_GEOMETRY_DESC describeTriangles( const BottomLevelGeometry& geometry );

private:
    void fitGeometry( D3D12Gpu& gpu, const VertexData& vertexData, const IndexData* indexData );
    /// Raises the sizes to what such a build needs.
    void measure( D3D12Gpu& gpu, const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_INPUTS& inputs );
    /// Replaces the memory that is too small for the sizes.
    void allocate( D3D12Gpu& gpu );

    Place m_result;
    Place m_scratch;
    const bool m_externalMemory = false; ///< and builds after the first are updates
    bool m_built = false;
};

class D3D12AccelerationStructureManager final : public AccelerationStructureManager
{
public:
    explicit D3D12AccelerationStructureManager( D3D12Gpu& gpu )
        : m_gpu( gpu )
    {
    }

    bool isRayTracingSupported() const override { return true; }

    AccelerationStructurePtr createTopLevel( std::uint32_t instanceCapacity ) override;
    AccelerationStructurePtr createBottomLevel( HardwareUnorderedAccessBuffer* resultBuffer,
        std::uint64_t resultOffset, HardwareUnorderedAccessBuffer* scratchBuffer,
        std::uint64_t scratchOffset ) override;
    AccelerationStructurePtr createBottomLevel(
        const VertexData& vertexData, const IndexData* indexData ) override;

private:
    D3D12Gpu& m_gpu;
};

} // namespace Ogre
