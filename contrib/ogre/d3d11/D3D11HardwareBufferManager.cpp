#include <contrib/ogre/d3d11/D3D11HardwareBufferManager.h>

namespace Ogre
{

// None of them is told of the manager, whose lists no two threads may change.

HardwareVertexBufferSharedPtr D3D11HardwareBufferManager::createVertexBuffer( std::size_t vertexSize,
    std::size_t count, HardwareBuffer::Usage usage, bool useShadowBuffer, const void* initialData )
{
    return HardwareVertexBufferSharedPtr(
        new D3D11Buffer<HardwareVertexBuffer>( m_device, D3D11HardwareBuffer::Vertices, initialData, nullptr,
            vertexSize, count, usage, false, useShadowBuffer ) );
}

HardwareIndexBufferSharedPtr D3D11HardwareBufferManager::createIndexBuffer(
    HardwareIndexBuffer::IndexType type, std::size_t count, HardwareBuffer::Usage usage, bool useShadowBuffer,
    const void* initialData )
{
    return HardwareIndexBufferSharedPtr( new D3D11Buffer<HardwareIndexBuffer>( m_device,
        D3D11HardwareBuffer::Indices, initialData, nullptr, type, count, usage, false, useShadowBuffer ) );
}

HardwareUniformBufferSharedPtr D3D11HardwareBufferManager::createUniformBuffer(
    std::size_t sizeInBytes, HardwareBuffer::Usage usage, bool useShadowBuffer, const String& name )
{
    return HardwareUniformBufferSharedPtr( new D3D11Buffer<HardwareUniformBuffer>( m_device,
        D3D11HardwareBuffer::Constants, nullptr, nullptr, sizeInBytes, usage, useShadowBuffer, name ) );
}

HardwareUnorderedAccessBufferSharedPtr D3D11HardwareBufferManager::createUnorderedAccessBuffer(
    std::size_t sizeInBytes, HardwareBuffer::Usage usage, const void* initialData )
{
    return std::make_shared<D3D11Buffer<HardwareUnorderedAccessBuffer>>(
        m_device, D3D11HardwareBuffer::Structured, initialData, sizeInBytes, usage );
}

} // namespace Ogre
