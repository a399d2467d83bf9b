#pragma once

#include <cstdint>
#include <memory>

#include <contrib/ogre/render/RenderBuffers.h>

namespace Ogre
{

/// What rays are traced through: the triangles of one part of a mesh (bottom level), or the instances of a frame
/// (top level). It is only the memory; a RenderContext records its builds.
class AccelerationStructure
{
public:
    enum class Level
    {
        Bottom,
        Top
    };

    enum InstanceFlags : std::uint32_t
    {
        NotOpaque = 1,
        TwoSided = 2
    };

    virtual ~AccelerationStructure() = default;

    /// Makes room for other geometry, and asks for a build. Only for structures that have their own memory.
    virtual void updateGeometry( const VertexData& vertexData, const IndexData* indexData ) = 0;

    virtual std::size_t getInstanceDescSize() const = 0;

    /// Writes one record of an instance buffer and answers its size. The id also chooses the hit group.
    virtual std::size_t writeInstanceDesc( void* destination, std::uint32_t instanceId,
        const AccelerationStructure& bottomLevel, const Affine3& transform, std::uint32_t flags,
        std::uint8_t mask ) const = 0;

    Level getLevel() const { return m_level; }

    std::uint64_t getResultSize() const { return m_resultSize; }

    std::uint64_t getScratchSize() const { return m_scratchSize; }

    /// Set at first and by updateGeometry; whoever queues the build clears it.
    bool needsBuild() const { return m_needsBuild; }

    void setNeedsBuild( bool needsBuild ) { m_needsBuild = needsBuild; }

protected:
    explicit AccelerationStructure( Level level )
        : m_level( level )
    {
    }

    const Level m_level;
    std::uint64_t m_resultSize = 0;
    std::uint64_t m_scratchSize = 0;
    bool m_needsBuild = true;
};

using AccelerationStructurePtr = std::shared_ptr<AccelerationStructure>;

/// Makes acceleration structures, on any thread. This plain one is for cards that trace no rays: it answers null.
class AccelerationStructureManager
{
public:
    AccelerationStructureManager() { s_instance = this; }

    virtual ~AccelerationStructureManager() { s_instance = nullptr; }

    AccelerationStructureManager( const AccelerationStructureManager& ) = delete;
    AccelerationStructureManager& operator=( const AccelerationStructureManager& ) = delete;

    /// That of the render system in use, or null.
    static AccelerationStructureManager* getSingletonPtr() { return s_instance; }

    virtual bool isRayTracingSupported() const { return false; }

    virtual AccelerationStructurePtr createTopLevel( std::uint32_t /*instanceCapacity*/ ) { return nullptr; }

    /// In the caller's buffers, at multiples of 256 bytes. Builds after the first update it in place.
    virtual AccelerationStructurePtr createBottomLevel( HardwareUnorderedAccessBuffer* /*resultBuffer*/,
        std::uint64_t /*resultOffset*/, HardwareUnorderedAccessBuffer* /*scratchBuffer*/,
        std::uint64_t /*scratchOffset*/ )
    {
        return nullptr;
    }

    /// With memory of its own. Positions are three or four floats at the start of a vertex.
    virtual AccelerationStructurePtr createBottomLevel( const VertexData&, const IndexData* )
    {
        return nullptr;
    }

private:
    static inline AccelerationStructureManager* s_instance = nullptr;
};

/// The triangles of one bottom-level build.
struct BottomLevelGeometry
{
    AccelerationStructure* structure = nullptr;
    HardwareVertexBuffer* vertexBuffer = nullptr;
    std::uint64_t byteOffset = 0;
    std::uint64_t stride = 0;
    std::uint32_t vertexCount = 0;
    std::uint64_t firstVertex = 0;
    const IndexData* indexData = nullptr;
};

/// Those of a part of a mesh. Positions that are not three or four floats end the program.
BottomLevelGeometry describeGeometry(
    AccelerationStructure* structure, const VertexData& vertexData, const IndexData* indexData );

/// Where the shader records of a dispatch of rays lie, and how many rays there are.
struct RayDispatchDesc
{
    struct Table
    {
        HardwareUnorderedAccessBuffer* buffer = nullptr;
        std::uint64_t offset = 0;
        std::uint64_t size = 0;
        std::uint64_t stride = 0; ///< ray generation has one record, and needs none
    };

    Table rayGeneration;
    Table miss;
    Table hitGroups;
    std::uint16_t width = 1;
    std::uint16_t height = 1;
    std::uint16_t depth = 1;
};

} // namespace Ogre
