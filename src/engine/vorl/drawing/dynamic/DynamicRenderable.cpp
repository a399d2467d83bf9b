#include <vorl/drawing/dynamic/DynamicRenderable.h>

#include <contrib/ogre/render/RenderBackend.h>
#include <vorl/material/Material.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// The elements from the first to the last that are in use.
struct Cover
{
    void Add( std::uint64_t start, std::uint64_t count )
    {
        first = count != 0 ? std::min( first, start ) : first;
        end = count != 0 ? std::max( end, start + count ) : end;
    }

    /// Without discarding the rest.
    void Copy(
        std::span<const std::uint8_t> source, Ogre::HardwareBuffer& target, std::size_t elementSize ) const
    {
        if ( first < end )
            target.writeData( first * elementSize, ( end - first ) * elementSize,
                source.data() + first * elementSize, false );
    }

    std::uint64_t first = UINT64_MAX;
    std::uint64_t end = 0;
};

} // namespace

void DynamicRenderable::InitBuffers( SharedPtr<DynamicBuffers> buffers )
{
    m_regions.clear();
    m_waitingRegions.clear();
    m_binding.unsetAllBindings();
    m_toCopy = {};
    m_buffers = std::move( buffers );
    if ( m_buffers )
        m_buffers->InitBuffers();
}

void DynamicRenderable::TakeChange(
    int set, SystemGeometry geometry, std::span<const DynamicRenderableRegion> regions )
{
    if ( !m_buffers )
        return;
    if ( set != DynamicBuffers::cNoSet )
        m_buffers->Show( set );
    m_toCopy = std::move( geometry );
    if ( m_buffers->GetDrawn().vertices )
        SetRegions( regions );
    else
        m_waitingRegions.assign( regions.begin(), regions.end() );
}

void DynamicRenderable::SetRegions( std::span<const DynamicRenderableRegion> regions )
{
    const DynamicBuffers::Set& drawn = m_buffers->GetDrawn();
    m_binding.setBinding( 0, drawn.vertices );
    while ( m_regions.size() > regions.size() )
        m_regions.pop_back();
    while ( m_regions.size() < regions.size() )
        m_regions.emplace_back( *this ).CreateRenderData( &m_buffers->GetDeclaration(), &m_binding );

    for ( std::size_t i = 0; i < regions.size(); ++i )
    {
        RegionDynamicRenderable& child = m_regions[i];
        SetRegionMaterial( i, regions[i].materialId );
        const DynamicRenderableRegion& region = child.region = regions[i];
        child.m_centre = region.aabb.IsEmpty() ? Math::Vector3() : region.aabb.center;
        child.m_vertexData->vertexStart = region.vertexStart;
        child.m_vertexData->vertexCount = region.vertexCount;
        child.m_indexData->indexBuffer = drawn.indices;
        child.m_indexData->indexStart = region.indexStart;
        child.m_indexData->indexCount = region.indexCount;
        child.m_operationType = Ogre::RenderOperation::OperationType( region.operationType );
    }
}

void DynamicRenderable::SetRegionMaterial( std::size_t index, IdString material )
{
    if ( index < m_waitingRegions.size() )
        m_waitingRegions[index].materialId = material;
    if ( index >= m_regions.size() )
        return;
    if ( RegionDynamicRenderable& child = m_regions[index];
         !child.m_material || child.GetMaterialName() != material )
        child.ShowMaterial( ResourceHandle<Material>( material ) );
}

void DynamicRenderable::PrepareRegions()
{
    if ( !m_waitingRegions.empty() && Ogre::RenderBackend::getActive() )
    {
        const std::vector<DynamicRenderableRegion> regions = std::exchange( m_waitingRegions, {} );
        m_buffers->InitBuffers();
        SetRegions( regions );
    }
    for ( RegionDynamicRenderable& child : m_regions )
    {
        child.TakeTransformsOfParent();
        child.FollowMaterial();
    }
    if ( m_toCopy.vertices && m_buffers->GetDrawn().vertices )
        CopyBuffers( std::exchange( m_toCopy, {} ) );
}

void DynamicRenderable::CopyBuffers( const SystemGeometry& source )
{
    Cover vertices, indices;
    for ( const RegionDynamicRenderable& child : m_regions )
    {
        vertices.Add( child.region.vertexStart, child.region.vertexCount );
        indices.Add( child.region.indexStart, child.region.indexCount );
    }
    const DynamicBuffers::Set& drawn = m_buffers->GetDrawn();
    vertices.Copy( source.vertices->GetBytes(), *drawn.vertices, drawn.vertices->getVertexSize() );
    if ( drawn.indices )
        indices.Copy( source.indices->GetBytes(), *drawn.indices, drawn.indices->getIndexSize() );
}

void DynamicRenderable::GetRenderOperation( Ogre::RenderOperation& ) const
{
    Assert( "DynamicRenderable doesn't output render operation it's children do" );
}

void DynamicRenderable::Release()
{
    if ( m_buffers )
        m_buffers->Release();
    InitBuffers( nullptr );
}

} // namespace Vorl
