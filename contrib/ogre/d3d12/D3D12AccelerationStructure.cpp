#include <contrib/ogre/d3d12/D3D12AccelerationStructure.h>

#include <cstring>

#include <OgreMatrix4.h>
#include <OgreVertexIndexData.h>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/d3d12/D3D12HardwareBuffers.h>
#include <contrib/ogre/d3d12/D3D12Memory.h>
#include <contrib/ogre/render/StateTables.h>
#include <vorl/report/Report.h>

namespace Ogre
{
namespace
{

using BuildInputs = D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_INPUTS;

constexpr auto cFastBuild = D3D12_RAYTRACING_ACCELERATION_STRUCTURE_BUILD_FLAG_PREFER_FAST_BUILD;
constexpr auto cUpdatable = cFastBuild | D3D12_RAYTRACING_ACCELERATION_STRUCTURE_BUILD_FLAG_ALLOW_UPDATE;
constexpr auto cUpdate = cUpdatable | D3D12_RAYTRACING_ACCELERATION_STRUCTURE_BUILD_FLAG_PERFORM_UPDATE;

BuildInputs describeInputs( const D3D12_RAYTRACING_GEOMETRY_DESC& geometry,
    D3D12_RAYTRACING_ACCELERATION_STRUCTURE_BUILD_FLAGS flags )
{
    return { D3D12_RAYTRACING_ACCELERATION_STRUCTURE_TYPE_BOTTOM_LEVEL, flags, 1, D3D12_ELEMENTS_LAYOUT_ARRAY,
        { .pGeometryDescs = &geometry } };
}

BuildInputs describeInputs( D3D12_GPU_VIRTUAL_ADDRESS instances, UINT count )
{
    return { D3D12_RAYTRACING_ACCELERATION_STRUCTURE_TYPE_TOP_LEVEL, {}, count, D3D12_ELEMENTS_LAYOUT_ARRAY,
        { instances } };
}

UINT64 getSize( const D3D12AccelerationStructure::Place& place )
{
    return place.memory ? place.memory->get()->GetDesc().Width : 0;
}

} // namespace

D3D12AccelerationStructure::D3D12AccelerationStructure( D3D12Gpu& gpu, std::uint32_t instanceCapacity )
    : AccelerationStructure( Level::Top )
{
    measure( gpu, describeInputs( 0, instanceCapacity ) );
    m_resultSize = roundUpBufferSize( m_resultSize );
    m_scratchSize = roundUpBufferSize( m_scratchSize );
    allocate( gpu );
}

D3D12AccelerationStructure::D3D12AccelerationStructure(
    D3D12Gpu& gpu, const VertexData& vertexData, const IndexData* indexData )
    : AccelerationStructure( Level::Bottom )
{
    fitGeometry( gpu, vertexData, indexData );
}

D3D12AccelerationStructure::D3D12AccelerationStructure( Place result, Place scratch )
    : AccelerationStructure( Level::Bottom )
    , m_result( std::move( result ) )
    , m_scratch( std::move( scratch ) )
    , m_externalMemory( true )
{
    m_resultSize = getSize( m_result );
    m_scratchSize = getSize( m_scratch );
}

void D3D12AccelerationStructure::updateGeometry( const VertexData& vertexData, const IndexData* indexData )
{
    D3D12Gpu* gpu = m_result.memory->getGpu();
    if ( !gpu || m_externalMemory || m_level != Level::Bottom )
        return Vorl::Assert( "Only a bottom level with memory of its own can take other geometry" );
    fitGeometry( *gpu, vertexData, indexData );
    m_needsBuild = true;
}

void D3D12AccelerationStructure::fitGeometry(
    D3D12Gpu& gpu, const VertexData& vertexData, const IndexData* indexData )
{
    const BottomLevelGeometry geometry = describeGeometry( this, vertexData, indexData );
    if ( geometry.byteOffset != 0 )
        VORL_ABORT( "vertexElement->getOffset() == 0" );

    const D3D12_RAYTRACING_GEOMETRY_DESC triangles = describeTriangles( geometry );
    m_resultSize = m_scratchSize = 0;
    measure( gpu, describeInputs( triangles, cFastBuild ) );
    measure( gpu, describeInputs( triangles, cUpdatable ) );
    allocate( gpu );
}

void D3D12AccelerationStructure::measure( D3D12Gpu& gpu, const BuildInputs& inputs )
{
    ComPtr<ID3D12Device5> device;
    checkHResult( gpu.getD3D12Device().QueryInterface( IID_PPV_ARGS( &device ) ) );
    D3D12_RAYTRACING_ACCELERATION_STRUCTURE_PREBUILD_INFO info;
    device->GetRaytracingAccelerationStructurePrebuildInfo( &inputs, &info );
    m_resultSize = std::max( m_resultSize, info.ResultDataMaxSizeInBytes );
    m_scratchSize =
        std::max( { m_scratchSize, info.ScratchDataSizeInBytes, info.UpdateScratchDataSizeInBytes } );
}

void D3D12AccelerationStructure::allocate( D3D12Gpu& gpu )
{
    const auto grow = [&gpu]( Place& place, UINT64 size, D3D12_RESOURCE_STATES state, const char* name )
    {
        if ( getSize( place ) < size )
            place.memory = gpu.createResource( D3D12_HEAP_TYPE_DEFAULT,
                describeBuffer( roundUpBufferSize( size ), D3D12_RESOURCE_FLAG_ALLOW_UNORDERED_ACCESS ),
                state, name );
    };
    grow( m_result, m_resultSize, D3D12_RESOURCE_STATE_RAYTRACING_ACCELERATION_STRUCTURE,
        "D3D12HardwareUnorderedAccessBufferAccelerationStructure" );
    grow( m_scratch, m_scratchSize, D3D12_RESOURCE_STATE_COMMON,
        "D3D12HardwareUnorderedAccessBufferUnordered" );
}

D3D12_RAYTRACING_GEOMETRY_DESC D3D12AccelerationStructure::describeTriangles(
    const BottomLevelGeometry& geometry )
{
    D3D12_RAYTRACING_GEOMETRY_TRIANGLES_DESC triangles{ .VertexFormat = DXGI_FORMAT_R32G32B32_FLOAT,
        .VertexCount = geometry.vertexCount,
        .VertexBuffer = { getD3D12Resource( *geometry.vertexBuffer ).getAddress() + geometry.byteOffset +
                              geometry.firstVertex * geometry.stride,
            geometry.stride } };
    if ( const IndexData* indices = geometry.indexData; indices && indices->indexBuffer )
    {
        triangles.IndexFormat = getIndexFormat( indices->indexBuffer->getType() );
        triangles.IndexCount = UINT( indices->indexCount );
        triangles.IndexBuffer = getD3D12Resource( *indices->indexBuffer ).getAddress() +
                                indices->indexStart * indices->indexBuffer->getIndexSize();
    }
    return { D3D12_RAYTRACING_GEOMETRY_TYPE_TRIANGLES, D3D12_RAYTRACING_GEOMETRY_FLAG_NONE, { triangles } };
}

D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC D3D12AccelerationStructure::beginBuild(
    const D3D12_RAYTRACING_GEOMETRY_DESC& geometry )
{
    const bool updates = std::exchange( m_built, true ) && m_externalMemory;
    return { m_result.getAddress(),
        describeInputs( geometry, updates            ? cUpdate
                                  : m_externalMemory ? cUpdatable
                                                     : cFastBuild ),
        updates ? m_result.getAddress() : 0, m_scratch.getAddress() };
}

D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC D3D12AccelerationStructure::describeBuild(
    D3D12_GPU_VIRTUAL_ADDRESS instances, UINT count ) const
{
    return { m_result.getAddress(), describeInputs( instances, count ), 0, m_scratch.getAddress() };
}

std::size_t D3D12AccelerationStructure::writeInstanceDesc( void* destination, std::uint32_t instanceId,
    const AccelerationStructure& bottomLevel, const Affine3& transform, std::uint32_t flags,
    std::uint8_t mask ) const
{
    constexpr std::uint32_t cIdMask = 0xFFFFFF;
    D3D12_RAYTRACING_INSTANCE_DESC instance{ .InstanceID = instanceId & cIdMask,
        .InstanceMask = mask,
        .InstanceContributionToHitGroupIndex = instanceId & cIdMask,
        .Flags = UINT( ( flags & NotOpaque ? D3D12_RAYTRACING_INSTANCE_FLAG_FORCE_NON_OPAQUE
                                           : D3D12_RAYTRACING_INSTANCE_FLAG_FORCE_OPAQUE ) |
                       ( flags & TwoSided ? D3D12_RAYTRACING_INSTANCE_FLAG_TRIANGLE_CULL_DISABLE
                                          : D3D12_RAYTRACING_INSTANCE_FLAG_NONE ) ),
        .AccelerationStructure =
            static_cast<const D3D12AccelerationStructure&>( bottomLevel ).m_result.getAddress() };
    std::memcpy( instance.Transform, &transform, sizeof( instance.Transform ) ); // its first three rows
    std::memcpy( destination, &instance, sizeof( instance ) );
    return sizeof( instance );
}

AccelerationStructurePtr D3D12AccelerationStructureManager::createTopLevel( std::uint32_t instanceCapacity )
{
    return std::make_shared<D3D12AccelerationStructure>( m_gpu, instanceCapacity );
}

AccelerationStructurePtr D3D12AccelerationStructureManager::createBottomLevel(
    HardwareUnorderedAccessBuffer* resultBuffer, std::uint64_t resultOffset,
    HardwareUnorderedAccessBuffer* scratchBuffer, std::uint64_t scratchOffset )
{
    using Place = D3D12AccelerationStructure::Place;
    return std::make_shared<D3D12AccelerationStructure>(
        Place{ getD3D12Resource( *resultBuffer ).shared_from_this(), resultOffset },
        Place{ getD3D12Resource( *scratchBuffer ).shared_from_this(), scratchOffset } );
}

AccelerationStructurePtr D3D12AccelerationStructureManager::createBottomLevel(
    const VertexData& vertexData, const IndexData* indexData )
{
    return std::make_shared<D3D12AccelerationStructure>( m_gpu, vertexData, indexData );
}

} // namespace Ogre
