#include <vorl/drawing/dynamic/DynamicGeometryComponent.h>

#include <contrib/ogre/render/RenderBuffers.h>
#include <vorl/drawing/RunGuarded.h>
#include <vorl/drawing/dynamic/DynamicRenderable.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/RenderableKind.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

namespace
{

struct InitDynamicRenderableGraphicsCmd
{
    DynamicRenderable* renderable;
    SharedPtr<DynamicBuffers> buffers;

    void Execute( GraphicsScene& ) { renderable->InitBuffers( std::move( buffers ) ); }
};

struct CopyBuffersGraphicsCmd
{
    DynamicRenderable* renderable;
    int set;
    SystemGeometry geometry;
    Vector<DynamicRenderableRegion> regions;

    void Execute( GraphicsScene& )
    {
        renderable->TakeChange( set, std::move( geometry ), { regions.data(), regions.size() } );
    }
};

struct RefreshDynamicRegionMaterialGraphicsCmd
{
    DynamicRenderable* renderable;
    std::size_t regionIndex;
    IdString material;

    void Execute( GraphicsScene& ) const { renderable->SetRegionMaterial( regionIndex, material ); }
};

/// Nothing while it is not attached.
template<class Command, class... Arguments>
void Place( const RenderableComponent& component, Arguments&&... arguments )
{
    if ( GraphicsScene* const scene = component.GetScene() )
        scene->GetCommandBuffer().Emplace<Command>(
            static_cast<DynamicRenderable*>( component.GetRenderable() ),
            std::forward<Arguments>( arguments )... );
}

struct DynamicKind final : RenderableKind<RT_DYNAMIC, DynamicGeometryComponent, DynamicRenderable>
{
    using RenderableKind::RenderableKind;

    /// Its vertices are those of the newer state, and so is its place.
    void FramePrepare( std::span<FrameNode> nodes, std::span<const FramePreparePair> pairs,
        ConcurrentPageAllocator& memory, const FrameBlendInfo& ) override
    {
        const ProfilerScope zone( "DynamicRenderablePrepare" );
        RenderableKind::FramePrepare( nodes, pairs, memory, { .blend = 1 } );
        for ( const FrameNode& node : nodes )
            RunGuarded( [&] { static_cast<DynamicRenderable*>( node.m_renderable )->PrepareRegions(); } );
    }
};

/// Leaves a buffer that has this layout as it is. Where there can be none, the capacity becomes 0.
template<class Buffer, class Layout>
void Fit( UniquePtr<Buffer>& buffer, Layout layout, Layout presentLayout, std::size_t elementSize,
    std::uint64_t& capacity )
{
    if ( capacity != 0 && ( elementSize == 0 || capacity >= Buffer::cSizeLimit / elementSize ) )
        Assert( Message( "Dynamic geometry cannot have ", std::exchange( capacity, 0 ), " elements of ",
            elementSize, " bytes" ) );
    if ( buffer && buffer->getSizeInBytes() != 0 &&
         ( presentLayout != layout || buffer->getSizeInBytes() != capacity * elementSize ) )
        Assert( "A buffer of dynamic geometry is dropped: it does not fit the layout and the capacity" );
    else if ( buffer && buffer->getSizeInBytes() != 0 )
        return;
    buffer = capacity != 0 ? MakeUnique<Buffer>( layout, capacity, Ogre::HBU_DYNAMIC_DISCARDABLE ) : nullptr;
}

/// Whether it had to be cut.
bool Cut( std::uint64_t& start, std::uint64_t& count, std::uint64_t capacity )
{
    start = std::min( start, capacity );
    return std::exchange( count, std::min( count, capacity - start ) ) > capacity - start;
}

} // namespace

DynamicGeometryComponent::DynamicGeometryComponent()
    : RenderableComponent( RT_DYNAMIC )
{
}

DynamicGeometryComponent::DynamicGeometryComponent( const DynamicGeometryComponent& other )
    : DynamicGeometryComponent()
{
    *this = other;
}

DynamicGeometryComponent& DynamicGeometryComponent::operator=( const DynamicGeometryComponent& other )
{
    RenderableComponent::operator=( other );
    m_renderableRegionVec = other.m_renderableRegionVec;
    m_settings = other.m_settings;
    m_held = other.CopyGeometry();
    m_onCard = nullptr;
    return *this;
}

void DynamicGeometryComponent::Init( const Ogre::VertexDeclaration& declaration, IndexType indexType,
    std::uint64_t vertexCount, std::uint64_t indexCount, SyncType syncType )
{
    VORL_ASSERT( indexCount > 0 );
    Init( declaration, vertexCount, syncType );
    SetIndexBuffer( indexType, indexCount );
}

void DynamicGeometryComponent::Init(
    const Ogre::VertexDeclaration& declaration, std::uint64_t vertexCount, SyncType syncType )
{
    VORL_ASSERT( vertexCount > 0 );
    m_held = {};
    m_onCard = nullptr;
    m_settings.syncType = syncType;
    m_settings.indexCapacity = m_settings.indexCount = m_settings.vertexCount = 0;
    SetVertexDeclaration( declaration, vertexCount );
}

void DynamicGeometryComponent::SetVertexDeclaration(
    const Ogre::VertexDeclaration& declaration, std::uint64_t vertexCount )
{
    TakeBack();
    m_settings.declaration = declaration;
    m_settings.vertexCapacity = vertexCount;
    m_held.vertices = nullptr;
    AllocateBuffers();
}

void DynamicGeometryComponent::SetIndexBuffer( IndexType indexType, std::uint64_t indexCount )
{
    TakeBack();
    m_settings.hasWideIndices = indexType == IndexType::IT_32BIT;
    m_settings.indexCapacity = indexCount;
    m_held.indices = nullptr;
    AllocateBuffers();
}

SystemGeometry DynamicGeometryComponent::CopyGeometry() const
{
    if ( !m_held.vertices && m_onCard )
        return m_onCard->CopyWritten();
    return { m_held.vertices ? MakeUnique<SystemMemoryVertexBuffer>( *m_held.vertices ) : nullptr,
        m_held.indices ? MakeUnique<SystemMemoryIndexBuffer>( *m_held.indices ) : nullptr };
}

void DynamicGeometryComponent::TakeBack()
{
    if ( !m_held.vertices )
        m_held = CopyGeometry();
    m_onCard = nullptr;
    SetDirty();
}

void DynamicGeometryComponent::AllocateBuffers()
{
    Settings& settings = m_settings;
    if ( !m_held.vertices && settings.vertexCapacity == 0 && settings.vertexCount != 0 )
    {
        settings.vertexCapacity = settings.vertexCount;
        settings.indexCapacity = settings.indexCount;
    }
    const std::size_t vertexSize = settings.declaration.getVertexSize( 0 );
    Fit( m_held.vertices, vertexSize, m_held.vertices ? m_held.vertices->getVertexSize() : 0, vertexSize,
        settings.vertexCapacity );
    if ( !m_held.vertices )
        settings.vertexCount = 0;
    const IndexType type = settings.hasWideIndices ? IndexType::IT_32BIT : IndexType::IT_16BIT;
    Fit( m_held.indices, type, m_held.indices ? m_held.indices->getType() : type,
        SystemMemoryIndexBuffer::GetIndexSize( type ), settings.indexCapacity );
}

GeometryBytes DynamicGeometryComponent::EditBytes()
{
    m_isGeometryDirty = true;
    if ( m_onCard && m_held.vertices )
        return GeometryBytes::Of( m_held );
    if ( const GeometryBytes mapped = m_onCard ? m_onCard->GetWritten() : GeometryBytes();
         !mapped.vertices.empty() )
        return mapped;
    TakeBack();
    AllocateBuffers();
    return GeometryBytes::Of( m_held );
}

Vector<DynamicRenderableRegion>& DynamicGeometryComponent::EditRegions()
{
    m_isGeometryDirty = true;
    return m_renderableRegionVec;
}

IdString DynamicGeometryComponent::GetMaterialOf( const DynamicRenderableRegion& region ) const
{
    return region.materialId.IsEmpty() ? m_settings.materialId : region.materialId;
}

void DynamicGeometryComponent::SetRegionMaterial( std::size_t regionIdx, IdString materialId )
{
    VORL_ASSERT( regionIdx < m_renderableRegionVec.size() );
    if ( regionIdx >= m_renderableRegionVec.size() )
        return;
    m_renderableRegionVec[regionIdx].materialId = materialId;
    Place<RefreshDynamicRegionMaterialGraphicsCmd>(
        *this, regionIdx, GetMaterialOf( m_renderableRegionVec[regionIdx] ) );
}

Math::Aabb DynamicGeometryComponent::GetLocalBounds() const
{
    Math::Aabb bounds;
    for ( const DynamicRenderableRegion& region : m_renderableRegionVec )
    {
        if ( region.aabb.IsEmpty() )
            return {};
        bounds.Merge( region.aabb );
    }
    return bounds;
}

void DynamicGeometryComponent::Synchronize()
{
    if ( m_settings.isDisabled || !GetRenderable() || !( IsDirty() || m_isGeometryDirty ) )
        return;
    if ( IsDirty() || ( !m_held.vertices && ( !m_onCard || m_onCard->GetWritten().vertices.empty() ) ) )
        RequestInitRenderable();
    m_isGeometryDirty = false;
    CutRegions();
    if ( !m_onCard )
        return;

    Vector<DynamicRenderableRegion> regions = m_renderableRegionVec;
    for ( DynamicRenderableRegion& region : regions )
        region.materialId = GetMaterialOf( region );
    const int set = m_onCard->HandOver( m_held );
    if ( set != DynamicBuffers::cNoSet )
        m_held = {};
    Place<CopyBuffersGraphicsCmd>(
        *this, set, set != DynamicBuffers::cNoSet ? SystemGeometry() : CopyGeometry(), std::move( regions ) );
}

void DynamicGeometryComponent::RequestInitRenderable()
{
    TakeBack();
    AllocateBuffers();
    if ( m_held.vertices )
        m_onCard =
            MakeShared<DynamicBuffers>( m_settings.declaration, m_held, SyncType( m_settings.syncType ) );
    Place<InitDynamicRenderableGraphicsCmd>( *this, m_onCard );
    SetDirty( false );
}

void DynamicGeometryComponent::CutRegions()
{
    using Operation = Ogre::RenderOperation;
    for ( DynamicRenderableRegion& region : m_renderableRegionVec )
    {
        const bool wasIndexed = region.indexCount != 0 && m_settings.indexCapacity != 0;
        const bool areVerticesCut = Cut( region.vertexStart, region.vertexCount, m_settings.vertexCapacity );
        if ( Cut( region.indexStart, region.indexCount, m_settings.indexCapacity ) || areVerticesCut )
            Assert( Message( "A region of the geometry of entity ", GetEntity().GetId(),
                " reaches beyond its buffers, and is cut off" ) );
        const bool isOperationKnown = region.operationType >= Operation::OT_POINT_LIST &&
                                      region.operationType <= Operation::OT_TRIANGLE_FAN;
        if ( !isOperationKnown && region.vertexCount != 0 )
            Assert( Message(
                "A region of the geometry of entity ", GetEntity().GetId(), " has an unknown operation" ) );
        if ( !isOperationKnown || ( wasIndexed && region.indexCount == 0 ) )
            region.vertexCount = 0;
    }
}

bool DynamicGeometryComponent::Serialize( SerializationArchive& archive, DynamicGeometryComponent& component )
{
    if ( archive.IsLoading() )
        component.TakeBack();
    const bool borrows = !component.m_held.vertices && component.m_onCard;
    if ( borrows )
        component.m_held = component.CopyGeometry();
    // Stored elements are added to those that a declaration has.
    const Ogre::VertexDeclaration before = component.m_settings.declaration;
    if ( archive.IsLoading() )
        component.m_settings.declaration.removeAllElements();
    archive.SerializeFields( *GetTypeRegistry().GetType<DynamicGeometryComponent>(), &component );
    if ( component.m_settings.declaration.getElementCount() == 0 )
        component.m_settings.declaration = before;
    if ( borrows )
        component.m_held = {};
    return true;
}

void DynamicGeometryComponent::Describe( TypeBuilder<DynamicGeometryComponent>& type )
{
    using C = DynamicGeometryComponent;
    type.Base<RenderableComponent>().Serializer<&Serialize>().RestIsRunTime();
    type.Field( "regions", &C::m_renderableRegionVec );
    type.Field( "vertex_declaration", &C::m_settings, &Settings::declaration );
    type.Field( "vertex_buffer", &C::m_held, &SystemGeometry::vertices );
    type.Field( "index_buffer", &C::m_held, &SystemGeometry::indices );
    type.Field( "index_type", &C::m_settings, &Settings::hasWideIndices );
    type.Field( "material_id", &C::m_settings, &Settings::materialId );
    type.Field( "vertex_buffer_capacity", &C::m_settings, &Settings::vertexCapacity );
    type.Field( "index_buffer_capacity", &C::m_settings, &Settings::indexCapacity );
    type.Field( "sync_type", &C::m_settings, &Settings::syncType );
    type.Field( "is_dirty", &C::m_isGeometryDirty ).Flags( FF_RUN_TIME );
    type.Field( "is_disabled", &C::m_settings, &Settings::isDisabled );
    type.Field( "index_count", &C::m_settings, &Settings::indexCount );
    type.Field( "vertex_count", &C::m_settings, &Settings::vertexCount );
}

void DynamicRenderableRegion::Describe( TypeBuilder<DynamicRenderableRegion>& type )
{
    using R = DynamicRenderableRegion;
    type.Field( "vertex_start", &R::vertexStart );
    type.Field( "index_start", &R::indexStart );
    type.Field( "vertex_count", &R::vertexCount );
    type.Field( "index_count", &R::indexCount );
    type.Field( "material_id", &R::materialId );
    type.Field( "aabb", &R::aabb );
    type.Field( "renderable_operation_type", &R::operationType );
}

static const bool s_filed = FileTypes<DynamicRenderableRegion>() &&
                            FileComponents<DynamicGeometryComponent>() && FileRenderableKind<DynamicKind>() &&
                            FileRenderableViewer<RT_DYNAMIC, ChildrenViewer<DynamicRenderable>>();

} // namespace Vorl
