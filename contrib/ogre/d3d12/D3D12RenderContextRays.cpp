#include <contrib/ogre/d3d12/D3D12RenderContext.h>

#include <cstring>

#include <OgreVertexIndexData.h>

#include <contrib/ogre/d3d12/D3D12AccelerationStructure.h>
#include <contrib/ogre/d3d12/D3D12HardwareBuffers.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{
namespace
{

/// An address or a table.
std::size_t writeArgument( void* destination, UINT64 argument )
{
    std::memcpy( destination, &argument, sizeof( argument ) );
    return sizeof( argument );
}

} // namespace

void D3D12RenderContext::dispatchRays( const RayDispatchDesc& desc )
{
    if ( !checkPipeline( PipelineState::Type::RayTracing ) )
        return;
    const auto locate =
        [this]( const RayDispatchDesc::Table& table ) -> D3D12_GPU_VIRTUAL_ADDRESS_RANGE_AND_STRIDE
    {
        if ( !table.buffer )
            return {};
        return {
            read( getD3D12Resource( *table.buffer ), cBufferRead ) + table.offset, table.size, table.stride };
    };
    const auto generation = locate( desc.rayGeneration );
    const D3D12_DISPATCH_RAYS_DESC rays{ { generation.StartAddress, generation.SizeInBytes },
        locate( desc.miss ), locate( desc.hitGroups ), {}, desc.width, desc.height, desc.depth };
    m_recording.flushBarriers();
    getListAs<ID3D12GraphicsCommandList4>()->DispatchRays( &rays );
    m_bound.recordsPending = false;
}

D3D12_GPU_VIRTUAL_ADDRESS D3D12RenderContext::read( D3D12Resource& buffer, D3D12_RESOURCE_STATES state )
{
    m_recording.require( buffer, state );
    return buffer.getAddress();
}

void D3D12RenderContext::buildTopLevelAccelerationStructure( AccelerationStructure* structure,
    HardwareUnorderedAccessBuffer* instances, std::size_t offset, std::uint32_t count )
{
    auto& top = static_cast<D3D12AccelerationStructure&>( *structure );
    m_recording.noteBuild( top );
    const auto build =
        top.describeBuild( read( getD3D12Resource( *instances ), cBufferRead ) + offset, count );
    m_recording.require( *top.getScratch().memory, D3D12_RESOURCE_STATE_UNORDERED_ACCESS );
    m_recording.flushBarriers();

    // It waits for all earlier builds, as nobody can name the memory of those that have their own.
    const D3D12_RESOURCE_BARRIER allWrites{ .Type = D3D12_RESOURCE_BARRIER_TYPE_UAV };
    getList().ResourceBarrier( 1, &allWrites );
    getListAs<ID3D12GraphicsCommandList4>()->BuildRaytracingAccelerationStructure( &build, 0, nullptr );
    getStates().orderWrites( hold( *top.getResult().memory ).use );
    getStates().orderWrites( hold( *top.getScratch().memory ).use );
    m_recording.flushBarriers();
}

void D3D12RenderContext::buildBottomLevelAccelerationStructures(
    std::span<const BottomLevelGeometry> geometries )
{
    for ( const BottomLevelGeometry& geometry : geometries )
    {
        auto& structure = static_cast<D3D12AccelerationStructure&>( *geometry.structure );
        m_recording.noteBuild( structure );
        hold( *structure.getResult().memory );
        m_recording.require( *structure.getScratch().memory, D3D12_RESOURCE_STATE_UNORDERED_ACCESS, true );
        read( getD3D12Resource( *geometry.vertexBuffer ), cVerticesRead );
        if ( geometry.indexData && geometry.indexData->indexBuffer )
            read( getD3D12Resource( *geometry.indexData->indexBuffer ), cIndicesRead );
    }
    m_recording.flushBarriers();

    const auto list = getListAs<ID3D12GraphicsCommandList4>();
    for ( const BottomLevelGeometry& geometry : geometries )
    {
        const auto triangles = D3D12AccelerationStructure::describeTriangles( geometry );
        const auto build =
            static_cast<D3D12AccelerationStructure*>( geometry.structure )->beginBuild( triangles );
        list->BuildRaytracingAccelerationStructure( &build, 0, nullptr );
    }
}

std::size_t D3D12RenderContext::writeShaderIdentifier(
    void* destination, const PipelineState* state, std::uint64_t key )
{
    const auto& identifiers = static_cast<const D3D12PipelineState*>( state )->shaderIdentifiers;
    if ( const auto found = identifiers.find( key ); found != identifiers.end() )
        std::memcpy( destination, found->second, D3D12_SHADER_IDENTIFIER_SIZE_IN_BYTES );
    else
    {
        Vorl::Assert( Vorl::Message( "The pipeline state has no shader with the key ", key ) );
        std::memset( destination, 0, D3D12_SHADER_IDENTIFIER_SIZE_IN_BYTES );
    }
    return D3D12_SHADER_IDENTIFIER_SIZE_IN_BYTES;
}

void D3D12RenderContext::beginRecordTable()
{
    // Tables in records cannot be set anew, so the first of a dispatch leaves room for the others.
    reserveDescriptors( m_bound.recordsPending ? UINT( cTextureUnits ) : D3D12Recording::cHeapSize * 3 / 4 );
    m_bound.recordsPending = true;
}

std::size_t D3D12RenderContext::writeTextureTable( void* destination, std::span<const TexturePtr> textures )
{
    VORL_ASSERT( textures.size() <= cTextureUnits );
    Descriptors views;
    const std::size_t count = std::min( textures.size(), cTextureUnits );
    for ( std::size_t index = 0; index < count; ++index )
    {
        Held unit;
        views[index] = holdTexture( textures[index], unit );
        requireTexture( unit, D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE );
    }
    beginRecordTable();
    return writeArgument( destination, m_recording.allocateDescriptorTable( { views.data(), count } ).ptr );
}

std::size_t D3D12RenderContext::writeRenderTargetTable( void* destination, DrawTarget* target )
{
    refuseWindow( *target );
    auto* const bytes = static_cast<std::byte*>( destination );
    std::size_t size = 0;
    if ( !target->getSurfaces().empty() )
    {
        beginRecordTable();
        size += writeArgument(
            bytes, makeUnorderedTable( *target, UINT( target->getSurfaces().size() ), true ).ptr );
    }
    for ( HardwareUnorderedAccessBuffer* buffer : getBuffers( *target ) )
    {
        if ( buffer )
            m_recording.require( getD3D12Resource( *buffer ), D3D12_RESOURCE_STATE_UNORDERED_ACCESS, true );
        size += writeBufferAddressWithOffset( bytes + size, buffer, 0 );
    }
    return size;
}

std::size_t D3D12RenderContext::writeSamplerTable( void* destination, const PipelineState* state )
{
    return writeArgument( destination, static_cast<const D3D12PipelineState*>( state )->samplerTable.ptr );
}

std::size_t D3D12RenderContext::writeAccelerationStructureAddress(
    void* destination, AccelerationStructure* structure )
{
    const auto& place = static_cast<const D3D12AccelerationStructure*>( structure )->getResult();
    hold( *place.memory );
    return writeArgument( destination, place.getAddress() );
}

std::size_t D3D12RenderContext::writeVertexBufferAddress( void* destination, HardwareVertexBuffer* buffer )
{
    return writeArgument( destination, buffer ? read( getD3D12Resource( *buffer ), cVerticesRead ) : 0 );
}

std::size_t D3D12RenderContext::writeIndexBufferAddress( void* destination, HardwareIndexBuffer* buffer )
{
    return writeArgument( destination, buffer ? read( getD3D12Resource( *buffer ), cIndicesRead ) : 0 );
}

std::size_t D3D12RenderContext::writeBufferAddressWithOffset(
    void* destination, HardwareBuffer* buffer, std::size_t offset )
{
    return writeArgument(
        destination, buffer ? hold( getD3D12Resource( *buffer ) ).resource->getAddress() + offset : 0 );
}

} // namespace Ogre
