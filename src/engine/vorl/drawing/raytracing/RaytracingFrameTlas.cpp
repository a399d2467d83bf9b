#include <vorl/drawing/raytracing/RaytracingFrameTlas.h>

#include <OgrePass.h>

#include <contrib/ogre/material/MatrixMath.h>
#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/render/RenderBackend.h>
#include <vorl/drawing/FlatRenderableViewer.h>
#include <vorl/drawing/GraphicsSettings.h>
#include <vorl/drawing/raytracing/RaytracingResources.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cFirstCapacity = 10'000;
constexpr std::size_t cManyInstances = 20'000;

std::uint32_t GetInstanceFlags( const AccelerationNode& node )
{
    const PassSubmitEntry& entry = node.entry;
    const Ogre::Pass& pass = entry.pass->GetPass();
    const bool isBakedPlant = node.baked && !( entry.flags & PassSubmitEntry::MultipleTransforms );
    const auto dissolve =
        GetViewer( entry.type ).GetCustomParameter( entry.flatRenderable, GraphicsKeys::cDissolveAmount );
    const bool hasHoles = pass.getAlphaRejectFunction() != Ogre::CMPF_ALWAYS_PASS ||
                          ( !isBakedPlant && !dissolve.empty() && dissolve[0] != 0 );
    return ( hasHoles ? Ogre::AccelerationStructure::NotOpaque : 0u ) |
           ( pass.getCullingMode() == Ogre::CULL_NONE ? Ogre::AccelerationStructure::TwoSided : 0u );
}

} // namespace

RaytracingFrameTlas::RaytracingFrameTlas( Ogre::RenderBackend& backend )
    : m_backend( backend )
{
    ReserveInstances( cFirstCapacity );
}

void RaytracingFrameTlas::ReserveInstances( std::size_t count )
{
    if ( count <= m_capacity )
        return;
    if ( count >= cManyInstances )
        Assert( "Warning: BLAS instance count bigger than 20000 units." );
    // The old ones live on in the recordings that use them.
    const std::size_t capacity = std::max( m_capacity + m_capacity / 2, count );
    m_structure = m_backend.getAccelerationStructureManager().createTopLevel( std::uint32_t( capacity ) );
    m_instances = m_backend.getBufferManager().createUnorderedAccessBuffer(
        capacity * m_structure->getInstanceDescSize(), Ogre::HBU_DYNAMIC_DISCARDABLE );
    m_capacity = capacity;
}

void RaytracingFrameTlas::FillBlasInstanceBuffer( std::span<const AccelerationNode* const> nodes )
{
    const ProfilerScope zone( "FillBlasInstanceBuffer" );
    m_pool.Reset();
    m_blasEntries.clear();
    m_referenced.clear();
    m_instanceCount = 0;
    if ( nodes.empty() )
        return;

    ReserveInstances( nodes.size() );
    const Ogre::HardwareBufferLockGuard lock( m_instances.get(), Ogre::HardwareBuffer::HBL_DISCARD );
    auto* next = static_cast<std::byte*>( lock.pData );
    for ( const AccelerationNode* const node : nodes )
    {
        Ogre::AccelerationStructure* const structure = ChooseStructure( *node );
        if ( !structure )
            continue;
        const Math::Matrix4& matrix = node->baked ? cIdentityMatrix : *node->transform;
        Ogre::Affine3 transform = Ogre::Affine3::IDENTITY;
        std::memcpy( transform[0], &matrix, FlatRenderableViewer::cSize3x4 );
        next += m_structure->writeInstanceDesc( next, m_instanceCount++, *structure, transform,
            GetInstanceFlags( *node ), node->entry.submitKey );
        if ( m_referenced.empty() || m_referenced.back() != structure )
            m_referenced.push_back( structure );
    }
}

Ogre::AccelerationStructure* RaytracingFrameTlas::ChooseStructure( const AccelerationNode& node )
{
    const PassSubmitEntry& entry = node.entry;
    const Ogre::VertexData& vertices = *entry.vertexData;
    const auto vertexCount = std::uint32_t( vertices.vertexCount );
    Ogre::AccelerationStructure* structure =
        GetViewer( entry.type ).GetAccelerationStructure( entry.flatRenderable );
    if ( structure && node.baked )
    {
        if ( ( structure = m_pool.AcquireStructure( *structure, entry.GetOperation() ) ) )
            m_blasEntries.push_back( { structure, node.baked.m_buffer, node.baked.m_offset,
                RaytracingResources::cBakedVertexSize, vertexCount, 0, entry.indexData } );
    }
    else if ( structure && structure->needsBuild() )
    {
        const unsigned short source =
            vertices.vertexDeclaration->findElementBySemantic( Ogre::VES_POSITION )->getSource();
        m_blasEntries.push_back( { structure, vertices.vertexBufferBinding->getBuffer( source ).get(), 0,
            vertices.vertexDeclaration->getVertexSize( source ), vertexCount, vertices.vertexStart,
            entry.indexData } );
        structure->setNeedsBuild( false );
    }
    return structure;
}

void RaytracingFrameTlas::BuildTlas( Ogre::RenderContext& context )
{
    const ProfilerScope zone( "BuildTlas" );
    if ( m_instanceCount == 0 )
        return;
    m_pool.ForEachBlock(
        [&]( Ogre::HardwareUnorderedAccessBuffer& buffer ) { context.unorderedAccessBarrier( &buffer ); } );
    // A recording holds the structures whose addresses it has told, and their meshes may go before the card is done.
    std::uint64_t address;
    for ( Ogre::AccelerationStructure* const structure : m_referenced )
        context.writeAccelerationStructureAddress( &address, structure );
    context.buildTopLevelAccelerationStructure( m_structure.get(), m_instances.get(), 0, m_instanceCount );
}

} // namespace Vorl
