#pragma once

#include <vorl/drawing/dynamic/DynamicBuffers.h>
#include <vorl/drawing/dynamic/DynamicRenderableRegion.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/scene/RenderableComponent.h>

namespace Vorl
{

/// Lets an entity show geometry that the game writes, cut into regions with a material each.
///
///     strip.Init( layout, 4, SYNC_EVERY_FRAME );
///     strip.EditRegions().push_back( { .vertexCount = 4, .materialId = "flag" } );
///     ...
///     strip.EditVertices<Vertex>()[3].position = tip; // what is not rewritten stays
///
/// What the Edit functions give is valid up to the next synchronisation or change of layout, and counts as changed.
/// With SYNC_EVERY_FRAME it soon lies in the card's own buffers, which are slow to read.
class DynamicGeometryComponent final : public RenderableComponent
{
public:
    using IndexType = Ogre::HardwareIndexBuffer::IndexType;

    DynamicGeometryComponent();
    DynamicGeometryComponent( const DynamicGeometryComponent& other );
    DynamicGeometryComponent( DynamicGeometryComponent&& ) = default;
    DynamicGeometryComponent& operator=( const DynamicGeometryComponent& other );
    DynamicGeometryComponent& operator=( DynamicGeometryComponent&& ) = default;

    // New buffers, full of zeros. The declaration has one source.
    void Init( const Ogre::VertexDeclaration& declaration, IndexType indexType, std::uint64_t vertexCount,
        std::uint64_t indexCount, SyncType syncType );
    void Init( const Ogre::VertexDeclaration& declaration, std::uint64_t vertexCount, SyncType syncType );
    void SetVertexDeclaration( const Ogre::VertexDeclaration& declaration, std::uint64_t vertexCount );
    void SetIndexBuffer( IndexType indexType, std::uint64_t indexCount );

    /// Whether it has its vertices in ordinary memory.
    bool HasVertexBuffer() const { return bool( m_held.vertices ); }

    template<class Vertex>
    std::span<Vertex> EditVertices()
    {
        return As<Vertex>( EditBytes().vertices );
    }

    template<class Index>
    std::span<Index> EditIndices()
    {
        return As<Index>( EditBytes().indices );
    }

    const Vector<DynamicRenderableRegion>& GetRegions() const { return m_renderableRegionVec; }

    /// What reaches beyond the buffers is cut off, with a report, when it is handed over.
    Vector<DynamicRenderableRegion>& EditRegions();

    /// It is shown at once, without a hand-over of the geometry.
    void SetRegionMaterial( std::size_t regionIdx, IdString materialId );

    /// While it is, changes are held back.
    void SetDisabled( bool isDisabled ) { m_settings.isDisabled = isDisabled; }

    /// Around the boxes of its regions; empty if one has none.
    Math::Aabb GetLocalBounds() const;

    void Synchronize() override;

    static void Describe( TypeBuilder<DynamicGeometryComponent>& type );

private:
    struct Settings
    {
        Ogre::VertexDeclaration declaration;
        std::uint64_t vertexCapacity = 0;
        std::uint64_t indexCapacity = 0;
        // For descriptions: the capacities of one that has no buffers yet.
        std::uint64_t indexCount = 0;
        std::uint64_t vertexCount = 0;
        IdString materialId;
        std::int32_t hasWideIndices = 0;
        std::uint8_t syncType = SYNC_EVERY_FRAME;
        std::uint8_t isDisabled = 0;
    };

    template<class T>
    static std::span<T> As( std::span<std::uint8_t> bytes )
    {
        return { reinterpret_cast<T*>( bytes.data() ), bytes.size() / sizeof( T ) };
    }

    GeometryBytes EditBytes();
    /// From wherever it lies.
    SystemGeometry CopyGeometry() const;
    /// Holds its geometry itself again, and lets go of the card's buffers.
    void TakeBack();
    /// Sees to it that it holds the buffers that its settings tell of.
    void AllocateBuffers();
    void RequestInitRenderable();
    void CutRegions();
    IdString GetMaterialOf( const DynamicRenderableRegion& region ) const;

    static bool Serialize( SerializationArchive& archive, DynamicGeometryComponent& component );

    Vector<DynamicRenderableRegion> m_renderableRegionVec;
    Settings m_settings;
    SystemGeometry m_held;
    SharedPtr<DynamicBuffers> m_onCard;
    std::uint8_t m_isGeometryDirty = 1;
};

} // namespace Vorl
