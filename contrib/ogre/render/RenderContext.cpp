#include <contrib/ogre/render/RenderContext.h>

#include <stdexcept>

namespace Ogre
{

namespace
{

std::uint32_t countPrimitives( DrawOperation::Type type, std::uint32_t elements )
{
    switch ( type )
    {
    case RenderOperation::OT_POINT_LIST:
        return elements;
    case RenderOperation::OT_LINE_LIST:
        return elements / 2;
    case RenderOperation::OT_LINE_STRIP:
        return std::max( elements, 1u ) - 1;
    case RenderOperation::OT_TRIANGLE_LIST:
        return elements / 3;
    case RenderOperation::OT_TRIANGLE_STRIP:
        return std::max( elements, 2u ) - 2;
    default:
        return 0;
    }
}

} // namespace

void RenderContextStatistics::add( const DrawOperation& operation )
{
    const std::uint64_t copies = operation.numberOfInstances;
    ++batches;
    instances += copies;
    vertices += operation.vertexData->vertexCount * copies;
    primitives += countPrimitives( operation.operationType, operation.getElementCount() ) * copies;
}

void throwNotImplemented()
{
    throw std::logic_error( "The method or operation is not implemented." );
}

void RenderContext::setVertexBufferShaderResource( std::uint8_t, Stage, HardwareVertexBuffer*, std::size_t )
{
    throwNotImplemented();
}

void RenderContext::setVertexBufferUnorderedAccess(
    std::uint8_t, Stage, HardwareVertexBuffer*, std::size_t, bool )
{
    throwNotImplemented();
}

void RenderContext::setShadingRateImage( const TexturePtr& )
{
    throwNotImplemented();
}

void RenderContext::setShadingRateEnabled( bool )
{
    throwNotImplemented();
}

void RenderContext::dispatchRays( const RayDispatchDesc& )
{
    throwNotImplemented();
}

void RenderContext::buildTopLevelAccelerationStructure(
    AccelerationStructure*, HardwareUnorderedAccessBuffer*, std::size_t, std::uint32_t )
{
    throwNotImplemented();
}

void RenderContext::buildBottomLevelAccelerationStructures( std::span<const BottomLevelGeometry> )
{
    throwNotImplemented();
}

void RenderContext::buildBottomLevelAccelerationStructure(
    AccelerationStructure* structure, const VertexData& vertexData, const IndexData* indexData )
{
    const BottomLevelGeometry geometry = describeGeometry( structure, vertexData, indexData );
    buildBottomLevelAccelerationStructures( { &geometry, 1 } );
}

} // namespace Ogre
