#pragma once

#include <contrib/ogre/d3d12/D3D12BufferStorage.h>
#include <contrib/ogre/render/RenderBuffers.h>

namespace Ogre
{

/// What a buffer of any kind has.
class D3D12Buffer
{
public:
    D3D12Resource& getResource() const { return m_storage.getResource(); }

protected:
    /// Where a kind of buffer lives for a usage, and what debuggers call it.
    struct Policy
    {
        D3D12BufferStorage::Place place;
        const char* name;
    };

    D3D12Buffer(
        D3D12Gpu& gpu, const Policy& policy, std::size_t size, const void* data, std::size_t dataSize )
        : m_storage( gpu, policy.place, size, policy.name, data, dataSize )
    {
    }

    ~D3D12Buffer() = default;

    template<class Base>
    static Policy getPolicy( HardwareBuffer::Usage usage );

    D3D12BufferStorage m_storage;
};

/// A vertex, index, uniform or unordered-access buffer.
template<class Base>
class D3D12HardwareBuffer final
    : public Base
    , public D3D12Buffer
{
public:
    /// `data` is null or has `dataSize` bytes; the rest is for the library's class.
    template<class... Arguments>
    D3D12HardwareBuffer( D3D12Gpu& gpu, const void* data, std::size_t dataSize, Arguments... arguments );

    void readData( std::size_t offset, std::size_t length, void* destination ) override;
    void writeData(
        std::size_t offset, std::size_t length, const void* source, bool discardWholeBuffer ) override;

private:
    void* lockImpl( std::size_t offset, std::size_t length, HardwareBuffer::LockOptions options ) override;

    void unlockImpl() override { m_storage.unlock(); }

    void checkRange( std::size_t offset, std::size_t length ) const;
};

[[noreturn]] void refuseSystemMemory();

/// The present copy of a buffer that D3D12HardwareBufferManager has made; one in system memory throws.
template<class Base>
D3D12Resource& getD3D12Resource( Base& buffer )
{
    if ( buffer.isSystemMemory() ) [[unlikely]]
        refuseSystemMemory();
    return static_cast<D3D12HardwareBuffer<Base>&>( buffer ).getResource();
}

template<>
D3D12Resource& getD3D12Resource( HardwareBuffer& buffer );

/// Uniform and unordered-access buffers are rounded up to 256 bytes.
class D3D12HardwareBufferManager final : public RenderBufferManager
{
public:
    explicit D3D12HardwareBufferManager( D3D12Gpu& gpu )
        : m_gpu( gpu )
    {
    }

    HardwareVertexBufferSharedPtr createVertexBuffer( std::size_t vertexSize, std::size_t count,
        HardwareBuffer::Usage usage, bool useShadowBuffer, const void* initialData ) override;
    HardwareIndexBufferSharedPtr createIndexBuffer( HardwareIndexBuffer::IndexType type, std::size_t count,
        HardwareBuffer::Usage usage, bool useShadowBuffer, const void* initialData ) override;
    HardwareUniformBufferSharedPtr createUniformBuffer( std::size_t sizeInBytes, HardwareBuffer::Usage usage,
        bool useShadowBuffer, const String& name ) override;
    HardwareUnorderedAccessBufferSharedPtr createUnorderedAccessBuffer(
        std::size_t sizeInBytes, HardwareBuffer::Usage usage, const void* initialData ) override;

private:
    D3D12Gpu& m_gpu;
};

} // namespace Ogre
