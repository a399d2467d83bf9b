#pragma once

#include <vorl/drawing/ChildRenderable.h>
#include <vorl/drawing/GpuMemoryAllocator.h>
#include <vorl/drawing/SyncType.h>
#include <vorl/drawing/custom/CustomRenderableGeometryGenerator.h>

namespace Vorl
{

/// One piece of what a generator makes, with one material; without any it gets the error material.
class CustomRenderableChild final : public ChildRenderable
{
public:
    using ChildRenderable::ChildRenderable;

    // To be written, and not read, while the generator runs.

    template<class Vertex>
    std::span<Vertex> GetVertices() const
    {
        return { reinterpret_cast<Vertex*>( m_vertices.data() ), m_vertices.size() / sizeof( Vertex ) };
    }

    /// They count from its first vertex.
    std::span<std::uint32_t> GetIndices() const { return m_indices; }

private:
    friend class CustomRenderable;

    OgrePtr<Ogre::VertexBufferBinding> m_binding;
    std::span<std::byte> m_vertices;
    std::span<std::uint32_t> m_indices;
};

/// Shows what a generator makes of the data of a CustomRenderableComponent.
///
/// With SYNC_EVERY_FRAME it is made for each frame, in the frame's memory, and lies in the world unless the generator
/// has a child `TakeTransformsOfParent`. With SYNC_ON_CHANGE it is made once for new data, in buffers of the
/// renderable, and moves with the entity.
class CustomRenderable final : public SynchronizableRenderable
{
public:
    // The logic side. Each state in which it is extracted gets one of SetData and KeepData.

    /// Takes a copy, for the states from the next on. Null leaves it the one that it has.
    void SetGeometryGenerator(
        const UniquePtr<CustomRenderableGeometryGenerator>& generator, SyncType syncType );

    /// Takes a copy.
    void SetData( int stateIndex, const UniquePtr<CustomRenderableData>& data );
    void KeepData( int stateIndex );

    // For generators

    /// A child with room for its geometry, which stays where it is until the next is added. The declaration has one
    /// source, and lives as long as the generator. It throws when the card has no memory.
    CustomRenderableChild& AddChild(
        Ogre::VertexDeclaration& declaration, std::size_t vertexCount, std::size_t indexCount );

    // The render side

    void PrepareFrame( int olderIndex, int newerIndex, float blend );

    /// Gives the children structures for the geometry that they have now.
    void RefreshAccelerationStructures();

    std::span<const CustomRenderableChild> GetChildren() const { return m_children; }

    std::uint16_t GetNumPasses() const override { return std::uint16_t( m_children.size() ); }

    void GetRenderOperation( Ogre::RenderOperation& ) const override;
    void Release() override;

private:
    /// All that one logic state says.
    struct Order
    {
        SharedPtr<CustomRenderableGeometryGenerator> generator;
        SharedPtr<CustomRenderableData> data;
        SyncType syncType = SYNC_EVERY_FRAME;
        std::uint64_t version = 0;
    };

    struct OwnBuffers
    {
        VertexBufferAllocator vertices{ VertexBufferAllocator::cBlockForEach };
        IndexBufferAllocator indices{ IndexBufferAllocator::cBlockForEach };
    };

    void Generate( const Order& older, const Order& newer, float blend );

    // Of the logic side.
    Order m_next; ///< but for its data, which are those of the latest state
    int m_latestIndex = 0;

    std::array<Order, cLogicStateCount> m_orders;

    // Of the render side.
    SharedPtr<CustomRenderableGeometryGenerator> m_generator; ///< that has made the children
    std::uint64_t m_generatedVersion = 0;
    UniquePtr<OwnBuffers> m_ownBuffers;
    std::vector<CustomRenderableChild> m_children;
    std::vector<std::shared_ptr<Ogre::AccelerationStructure>> m_structures;
    bool m_isGeometryChanged = false;
};

} // namespace Vorl
