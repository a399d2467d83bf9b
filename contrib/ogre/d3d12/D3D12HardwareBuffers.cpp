#include <contrib/ogre/d3d12/D3D12HardwareBuffers.h>

#include <cstring>

#include <contrib/ogre/d3d12/D3D12Memory.h>

namespace Ogre
{

using enum D3D12BufferStorage::Place;

template<>
D3D12Buffer::Policy D3D12Buffer::getPolicy<HardwareVertexBuffer>( HardwareBuffer::Usage usage )
{
    if ( isDynamicUsage( usage ) )
        return { MappedTwice, "D3D12HardwareVertexBufferDynamic" };
    if ( usage & HBU_DETAIL_UNORDERED_ACCESS )
        return { CardUnordered, "D3D12HardwareVertexBufferUnordered" };
    return { Card, "D3D12HardwareVertexBufferStatic" };
}

template<>
D3D12Buffer::Policy D3D12Buffer::getPolicy<HardwareIndexBuffer>( HardwareBuffer::Usage usage )
{
    if ( isDynamicUsage( usage ) )
        return { MappedTwice, "D3D12HardwareIndexBufferDynamic" };
    return { Card, "D3D12HardwareIndexBufferStatic" };
}

template<>
D3D12Buffer::Policy D3D12Buffer::getPolicy<HardwareUniformBuffer>( HardwareBuffer::Usage usage )
{
    return { isDynamicUsage( usage ) ? MappedTwice : Mapped, "D3D12HardwareUniformBuffer" };
}

template<>
D3D12Buffer::Policy D3D12Buffer::getPolicy<HardwareUnorderedAccessBuffer>( HardwareBuffer::Usage usage )
{
    if ( isDynamicUsage( usage ) )
        return { MappedTwice, "D3D12HardwareUnorderedAccessBufferDynamic" };
    if ( usage & HBU_DETAIL_UNORDERED_ACCESS )
        return { CardUnordered, "D3D12HardwareUnorderedAccessBufferUnordered" };
    if ( usage & HBU_DETAIL_ACCELERATION_STRUCTURE )
        return { Structure, "D3D12HardwareUnorderedAccessBufferAccelerationStructure" };
    return { Card, "D3D12HardwareUnorderedAccessBufferAccelerationStatic" };
}

template<class Base>
template<class... Arguments>
D3D12HardwareBuffer<Base>::D3D12HardwareBuffer(
    D3D12Gpu& gpu, const void* data, std::size_t dataSize, Arguments... arguments )
    : Base( arguments... )
    , D3D12Buffer( gpu, getPolicy<Base>( this->mUsage ), this->mSizeInBytes, data, dataSize )
{
    if ( data && this->mShadowBuffer )
        this->mShadowBuffer->writeData( 0, dataSize, data );
}

template<class Base>
void D3D12HardwareBuffer<Base>::checkRange( std::size_t offset, std::size_t length ) const
{
    if ( offset > this->mSizeInBytes || length > this->mSizeInBytes - offset )
        OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "offset + length <= mSizeInBytes", "D3D12HardwareBuffer" );
}

template<class Base>
void* D3D12HardwareBuffer<Base>::lockImpl(
    std::size_t offset, std::size_t length, HardwareBuffer::LockOptions options )
{
    checkRange( offset, length );
    return m_storage.lock( offset, length, options );
}

template<class Base>
void D3D12HardwareBuffer<Base>::readData( std::size_t offset, std::size_t length, void* destination )
{
    checkRange( offset, length );
    if ( length != 0 )
        std::memcpy( destination,
            HardwareBufferLockGuard( this, offset, length, HardwareBuffer::HBL_READ_ONLY ).pData, length );
}

template<class Base>
void D3D12HardwareBuffer<Base>::writeData(
    std::size_t offset, std::size_t length, const void* source, bool discardWholeBuffer )
{
    checkRange( offset, length );
    if ( this->mShadowBuffer )
        this->mShadowBuffer->writeData( offset, length, source );
    m_storage.write( offset, length, source, discardWholeBuffer );
}

void refuseSystemMemory()
{
    OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "The card cannot use a buffer in system memory",
        "D3D12HardwareBuffer" );
}

template<>
D3D12Resource& getD3D12Resource( HardwareBuffer& buffer )
{
    const auto* ours = dynamic_cast<const D3D12Buffer*>( &buffer );
    if ( !ours )
        refuseSystemMemory();
    return ours->getResource();
}

// The buffers get no manager: the library would enter them into lists that only OgreLock guards.

HardwareVertexBufferSharedPtr D3D12HardwareBufferManager::createVertexBuffer( std::size_t vertexSize,
    std::size_t count, HardwareBuffer::Usage usage, bool useShadowBuffer, const void* initialData )
{
    return std::make_shared<D3D12HardwareBuffer<HardwareVertexBuffer>>(
        m_gpu, initialData, vertexSize * count, nullptr, vertexSize, count, usage, false, useShadowBuffer );
}

HardwareIndexBufferSharedPtr D3D12HardwareBufferManager::createIndexBuffer(
    HardwareIndexBuffer::IndexType type, std::size_t count, HardwareBuffer::Usage usage, bool useShadowBuffer,
    const void* initialData )
{
    const std::size_t size = count * ( type == HardwareIndexBuffer::IT_32BIT ? 4 : 2 );
    return std::make_shared<D3D12HardwareBuffer<HardwareIndexBuffer>>(
        m_gpu, initialData, size, nullptr, type, count, usage, false, useShadowBuffer );
}

HardwareUniformBufferSharedPtr D3D12HardwareBufferManager::createUniformBuffer(
    std::size_t sizeInBytes, HardwareBuffer::Usage usage, bool useShadowBuffer, const String& name )
{
    return std::make_shared<D3D12HardwareBuffer<HardwareUniformBuffer>>(
        m_gpu, nullptr, 0, nullptr, roundUpBufferSize( sizeInBytes ), usage, useShadowBuffer, name );
}

HardwareUnorderedAccessBufferSharedPtr D3D12HardwareBufferManager::createUnorderedAccessBuffer(
    std::size_t sizeInBytes, HardwareBuffer::Usage usage, const void* initialData )
{
    return std::make_shared<D3D12HardwareBuffer<HardwareUnorderedAccessBuffer>>(
        m_gpu, initialData, sizeInBytes, roundUpBufferSize( sizeInBytes ), usage );
}

} // namespace Ogre
