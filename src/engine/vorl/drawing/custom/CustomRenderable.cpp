#include <vorl/drawing/custom/CustomRenderable.h>

#include <vorl/drawing/RunGuarded.h>
#include <vorl/drawing/raytracing/AccelerationNode.h>
#include <vorl/material/Material.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// False where the two are not of one type.
static bool CopyOver( CustomRenderableData& target, const CustomRenderableData& source )
{
    const Type* const type =
        typeid( target ) == typeid( source ) ? GetTypeRegistry().FindType( source.GetTypeHash() ) : nullptr;
    if ( type )
        CopyInto( dynamic_cast<void*>( &target ), *type, dynamic_cast<const void*>( &source ) );
    return type;
}

/// What the newer generator can read of the older state: data of its own type, or of its own former state.
static const CustomRenderableData* GetReadableData(
    const CustomRenderableData* older, const CustomRenderableData* newer, bool hasSameGenerator )
{
    const bool isAlike = older && newer ? typeid( *older ) == typeid( *newer ) : hasSameGenerator;
    return isAlike ? older : newer;
}

void CustomRenderable::SetGeometryGenerator(
    const UniquePtr<CustomRenderableGeometryGenerator>& generator, SyncType syncType )
{
    if ( generator )
        m_next.generator = std::shared_ptr<CustomRenderableGeometryGenerator>( CloneUnique( generator ) );
    m_next.syncType = syncType;
    ++m_next.version;
}

void CustomRenderable::SetData( int stateIndex, const UniquePtr<CustomRenderableData>& data )
{
    SharedPtr<CustomRenderableData> copy = std::move( m_orders[stateIndex].data );
    if ( !data )
        copy = nullptr;
    else if ( copy.use_count() != 1 || !CopyOver( *copy, *data ) ) // other states may share it
        copy = std::shared_ptr<CustomRenderableData>( CloneUnique( data ) );
    ++m_next.version;
    ( m_orders[stateIndex] = m_next ).data = std::move( copy );
    m_latestIndex = stateIndex;
}

void CustomRenderable::KeepData( int stateIndex )
{
    SharedPtr<CustomRenderableData> data = m_orders[std::exchange( m_latestIndex, stateIndex )].data;
    ( m_orders[stateIndex] = m_next ).data = std::move( data );
}

CustomRenderableChild& CustomRenderable::AddChild(
    Ogre::VertexDeclaration& declaration, std::size_t vertexCount, std::size_t indexCount )
{
    const auto allocate = []( auto& allocator, std::size_t count, std::size_t size )
    {
        const auto piece = allocator.Allocate( count * size, size );
        if ( !piece )
            throw std::runtime_error( "There is no GPU memory for generated geometry" );
        return piece;
    };
    CustomRenderableChild& child = m_children.emplace_back( *this );
    {
        const OgreLock lock;
        child.m_binding = MakeOgre<Ogre::VertexBufferBinding>();
        child.CreateRenderData( &declaration, child.m_binding.get() );
    }
    if ( const std::size_t vertexSize = declaration.getVertexSize( 0 ); vertexSize * vertexCount != 0 )
    {
        const auto piece = allocate( m_ownBuffers ? m_ownBuffers->vertices : GetCustomRenderableBufferPool0(),
            vertexCount, vertexSize );
        child.m_binding->setBinding( 0, piece.Share() );
        child.m_vertexData->vertexStart = piece.m_offset / vertexSize;
        child.m_vertices = { piece.m_address, vertexCount * vertexSize };
    }
    child.m_vertexData->vertexCount = vertexCount;
    if ( indexCount != 0 )
    {
        const auto piece = allocate( m_ownBuffers ? m_ownBuffers->indices : GetCustomRenderableBufferPool1(),
            indexCount, sizeof( std::uint32_t ) );
        child.m_indexData->indexBuffer = piece.Share();
        child.m_indexData->indexStart = piece.m_offset / sizeof( std::uint32_t );
        child.m_indexData->indexCount = indexCount;
        child.m_indices = { reinterpret_cast<std::uint32_t*>( piece.m_address ), indexCount };
    }
    return child;
}

void CustomRenderable::PrepareFrame( int olderIndex, int newerIndex, float blend )
{
    const Order& newer = m_orders[newerIndex];
    if ( newer.syncType == SYNC_EVERY_FRAME )
        return Generate( m_orders[olderIndex], newer, blend );
    // It is made only once, so a moment on the way would stay for ever.
    if ( newer.version != m_generatedVersion )
        Generate( m_orders[olderIndex], newer, 1 );
    for ( CustomRenderableChild& child : m_children )
    {
        child.TakeTransformsOfParent();
        child.FollowMaterial();
    }
}

void CustomRenderable::Generate( const Order& older, const Order& newer, float blend )
{
    m_children.clear();
    m_generator = newer.generator;
    m_isGeometryChanged = true;
    if ( !GetCustomRenderableBufferPool0().IsMapped() ) // then nobody draws: it is made when somebody does
        return;
    m_generatedVersion = newer.version;
    if ( !m_generator )
        return;

    if ( newer.syncType == SYNC_EVERY_FRAME )
        m_ownBuffers.reset();
    else if ( !m_ownBuffers )
        m_ownBuffers = MakeUnique<OwnBuffers>();
    const auto generate = [&]
    {
        if ( m_ownBuffers )
        {
            m_ownBuffers->vertices.MapAll();
            m_ownBuffers->indices.MapAll();
        }
        const CustomRenderableData* const olderData =
            GetReadableData( older.data.get(), newer.data.get(), older.generator == newer.generator );
        m_generator->Generate( *this, olderData, newer.data.get(), blend );
    };
    if ( !RunGuarded( generate ) )
        m_children.clear();
    if ( m_ownBuffers )
    {
        m_ownBuffers->vertices.UnmapAll();
        m_ownBuffers->indices.UnmapAll();
    }
    for ( CustomRenderableChild& child : m_children )
        child.ShowMaterial( child.m_material ? ResourceHandle<Material>( child.m_material )
                                             : ResourceHandle<Material>( IdString( Material::cErrorName ) ) );
}

void CustomRenderable::RefreshAccelerationStructures()
{
    if ( !std::exchange( m_isGeometryChanged, false ) )
        return;
    m_structures.resize( m_children.size() );
    for ( std::size_t i = 0; i < m_children.size(); ++i )
    {
        Ogre::RenderOperation geometry;
        m_children[i].GetRenderOperation( geometry );
        FitAccelerationStructure( m_structures[i], geometry );
        m_children[i].m_accelerationStructure = m_structures[i].get();
    }
}

void CustomRenderable::GetRenderOperation( Ogre::RenderOperation& ) const
{
    Assert( "CustomRenderable cannot be rendered directly" );
}

void CustomRenderable::Release()
{
    m_children.clear();
    m_structures.clear();
    m_ownBuffers.reset();
    m_generatedVersion = 0;
}

} // namespace Vorl
