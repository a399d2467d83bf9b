#pragma once

#include <OgreHardwareBufferManager.h>

namespace Ogre
{

// Usages beside the library's own.

/// Rewritten each frame.
inline constexpr HardwareBuffer::Usage HBU_DYNAMIC_DISCARDABLE =
    HBU_CPU_TO_GPU | int( HardwareBuffer::HBU_DISCARDABLE );
inline constexpr HardwareBuffer::Usage HBU_DETAIL_UNORDERED_ACCESS = 0x10;
inline constexpr HardwareBuffer::Usage HBU_DETAIL_ACCELERATION_STRUCTURE = 0x20;
/// Written by compute programs; also the scratch memory of acceleration structures.
inline constexpr HardwareBuffer::Usage HBU_STATIC_UNORDERED_ACCESS =
    HBU_GPU_ONLY | HBU_DETAIL_UNORDERED_ACCESS;
/// Holds built acceleration structures.
inline constexpr HardwareBuffer::Usage HBU_STATIC_ACCELERATION_STRUCTURE =
    HBU_GPU_ONLY | HBU_DETAIL_ACCELERATION_STRUCTURE;

/// Such a buffer may be locked for writing once a frame, without waiting for the card.
constexpr bool isDynamicUsage( HardwareBuffer::Usage usage )
{
    return usage & ( HardwareBuffer::HBU_DYNAMIC | HardwareBuffer::HBU_DISCARDABLE );
}

/// Plain bytes that programs read, or write in any order.
class HardwareUnorderedAccessBuffer : public HardwareBuffer
{
protected:
    HardwareUnorderedAccessBuffer( std::size_t sizeInBytes, Usage usage )
        : HardwareBuffer( usage, false, false )
    {
        mSizeInBytes = sizeInBytes;
    }
};

using HardwareUnorderedAccessBufferSharedPtr = std::shared_ptr<HardwareUnorderedAccessBuffer>;

/// The library's buffer manager while a render system runs. Any thread may make buffers and let them go, without
/// OgreLock. Initial data, where it is not null, fills the whole buffer.
///
///     auto vertices = backend.getBufferManager().createVertexBuffer( 12, 3, HBU_GPU_ONLY, false, corners );
class RenderBufferManager : public HardwareBufferManager
{
public:
    ~RenderBufferManager() override
    {
        destroyAllDeclarations();
        destroyAllBindings();
    }

    virtual HardwareVertexBufferSharedPtr createVertexBuffer( std::size_t vertexSize, std::size_t count,
        HardwareBuffer::Usage usage, bool useShadowBuffer, const void* initialData ) = 0;
    virtual HardwareIndexBufferSharedPtr createIndexBuffer( HardwareIndexBuffer::IndexType type,
        std::size_t count, HardwareBuffer::Usage usage, bool useShadowBuffer, const void* initialData ) = 0;
    HardwareUniformBufferSharedPtr createUniformBuffer( std::size_t sizeInBytes,
        HardwareBuffer::Usage usage = HBU_DYNAMIC_DISCARDABLE, bool useShadowBuffer = false,
        const String& name = "" ) override = 0;
    virtual HardwareUnorderedAccessBufferSharedPtr createUnorderedAccessBuffer(
        std::size_t sizeInBytes, HardwareBuffer::Usage usage, const void* initialData = nullptr ) = 0;

    HardwareVertexBufferSharedPtr createVertexBuffer( std::size_t vertexSize, std::size_t count,
        HardwareBuffer::Usage usage, bool useShadowBuffer = false ) final
    {
        return createVertexBuffer( vertexSize, count, usage, useShadowBuffer, nullptr );
    }

    HardwareIndexBufferSharedPtr createIndexBuffer( HardwareIndexBuffer::IndexType type, std::size_t count,
        HardwareBuffer::Usage usage, bool useShadowBuffer = false ) final
    {
        return createIndexBuffer( type, count, usage, useShadowBuffer, nullptr );
    }
};

} // namespace Ogre
