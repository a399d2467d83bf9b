#pragma once

#include <contrib/ogre/d3d11/D3D11HardwareBuffer.h>

#include <OgreHardwareUniformBuffer.h>

namespace Ogre
{

/// What the buffers of all kinds have.
struct D3D11BufferHolder
{
    D3D11HardwareBuffer storage;
};

/// One of the library's kinds of buffers, on the device. Its shadow, if it has one, is the library's.
template<class Base>
class D3D11Buffer final
    : public Base
    , public D3D11BufferHolder
{
public:
    /// Throws for a buffer that was made without the render system.
    static const D3D11HardwareBuffer& getStorage( const Base& buffer )
    {
        if ( buffer.isSystemMemory() ) [[unlikely]]
            OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "A buffer in system memory cannot be bound" );
        return static_cast<const D3D11Buffer&>( buffer ).storage;
    }

    template<class... Arguments>
    D3D11Buffer( D3D11Device& device, D3D11HardwareBuffer::Kind kind, const void* data, Arguments... forBase )
        : Base( forBase... )
        , D3D11BufferHolder{ { device, kind, this->mSizeInBytes, this->mUsage, data } }
    {
        if ( data && this->mShadowBuffer )
            this->mShadowBuffer->writeData( 0, this->mSizeInBytes, data );
    }

    using Base::copyData;
    using Base::lock;

    void* lock( std::size_t offset, std::size_t length, HardwareBuffer::LockOptions options ) override
    {
        checkRange( *this, offset, length );
        return Base::lock( offset, length, options );
    }

    void readData( std::size_t offset, std::size_t length, void* destination ) override
    {
        const HardwareBufferLockGuard locked( this, offset, length, HardwareBuffer::HBL_READ_ONLY );
        std::memcpy( destination, getBytes( locked ), length );
    }

    void writeData(
        std::size_t offset, std::size_t length, const void* source, bool discardWholeBuffer ) override
    {
        const bool discards = discardWholeBuffer || length == this->mSizeInBytes;
        const HardwareBufferLockGuard locked(
            this, offset, length, discards ? HardwareBuffer::HBL_DISCARD : HardwareBuffer::HBL_NORMAL );
        std::memcpy( getBytes( locked ), source, length );
    }

    void copyData( HardwareBuffer& source, std::size_t sourceOffset, std::size_t offset, std::size_t length,
        bool discardWholeBuffer ) override
    {
        checkRange( source, sourceOffset, length );
        checkRange( *this, offset, length );
        const auto* onDevice = dynamic_cast<const D3D11BufferHolder*>( &source );
        if ( onDevice && !this->hasShadowBuffer() )
            storage.copyFrom( onDevice->storage, sourceOffset, offset, length );
        else
        {
            const HardwareBufferLockGuard locked(
                &source, sourceOffset, length, HardwareBuffer::HBL_READ_ONLY );
            writeData( offset, length, getBytes( locked ), discardWholeBuffer );
        }
    }

    void _updateFromShadow() override
    {
        if ( !this->mShadowUpdated || this->mSuppressHardwareUpdate )
            return;
        // All of it, since the locks of a suppressed update may have been anywhere; and so nothing is waited for.
        void* bytes = storage.lock( 0, this->mSizeInBytes, HardwareBuffer::HBL_DISCARD );
        if ( bytes )
            this->mShadowBuffer->readData( 0, this->mSizeInBytes, bytes );
        storage.unlock();
        this->mShadowUpdated = !bytes;
    }

private:
    static void checkRange( const HardwareBuffer& buffer, std::size_t offset, std::size_t length )
    {
        if ( offset > buffer.getSizeInBytes() || length > buffer.getSizeInBytes() - offset )
            OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS, "Lock request out of bounds" );
    }

    static void* getBytes( const HardwareBufferLockGuard& locked )
    {
        if ( !locked.pData )
            OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "D3D11 device cannot map a buffer" );
        return locked.pData;
    }

    void* lockImpl( std::size_t offset, std::size_t length, HardwareBuffer::LockOptions options ) override
    {
        return storage.lock( offset, length, options );
    }

    void unlockImpl() override { storage.unlock(); }
};

template<class Base>
const D3D11HardwareBuffer& getStorage( const Base& buffer )
{
    return D3D11Buffer<Base>::getStorage( buffer );
}

class D3D11HardwareBufferManager final : public RenderBufferManager
{
public:
    explicit D3D11HardwareBufferManager( D3D11Device& device )
        : m_device( device )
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
    D3D11Device& m_device;
};

} // namespace Ogre
