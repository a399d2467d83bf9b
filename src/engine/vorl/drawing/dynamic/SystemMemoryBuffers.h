#pragma once

#include <OgreHardwareBufferManager.h>

#include <span>

#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeName.h>

/// Vertex and index buffers in ordinary memory, for the logic side. They can be copied, and are stored with their
/// layout and their bytes.
///
///     SystemMemoryVertexBuffer vertices( sizeof( Vertex ), 4, Ogre::HBU_CPU_TO_GPU, corners );
namespace Vorl
{

class SerializationArchive;

/// What the two have in common.
template<class Base>
class SystemMemoryBuffer : public Base
{
public:
    /// They stay below it.
    static constexpr std::uint64_t cSizeLimit = 1ull << 32;

    std::span<std::uint8_t> GetBytes() { return { m_storage.data(), this->mSizeInBytes }; }

    std::span<const std::uint8_t> GetBytes() const { return { m_storage.data(), this->mSizeInBytes }; }

    using Base::lock;
    void* lock( std::size_t offset, std::size_t length, Ogre::HardwareBuffer::LockOptions options ) override;

    void unlock() override { this->mIsLocked = false; }

    // A range beyond the buffer is reported, and nothing is copied.
    void readData( std::size_t offset, std::size_t length, void* destination ) override;
    void writeData( std::size_t offset, std::size_t length, const void* source,
        bool discardWholeBuffer = false ) override;

protected:
    using Base::Base;

    /// For the size that it has now; all zeros without data.
    void MakeStorage( const void* initialData );

    /// The second half of a serializer, which has stored the layout. When loading, the bytes have to fit it.
    void SerializeStorage( SerializationArchive& archive, std::uint64_t elementSize, std::uint64_t count );

    void* lockImpl( std::size_t offset, std::size_t, Ogre::HardwareBuffer::LockOptions ) override
    {
        return m_storage.data() + offset;
    }

    void unlockImpl() override {}

private:
    bool CheckRange( std::size_t offset, std::size_t length ) const;

    Vector<std::uint8_t> m_storage;
};

class SystemMemoryVertexBuffer final : public SystemMemoryBuffer<Ogre::HardwareVertexBuffer>
{
public:
    SystemMemoryVertexBuffer();
    SystemMemoryVertexBuffer(
        std::size_t vertexSize, std::size_t numVertices, Usage usage, const void* initialData = nullptr );
    SystemMemoryVertexBuffer( const SystemMemoryVertexBuffer& other );

    static void Describe( TypeBuilder<SystemMemoryVertexBuffer>& type );

private:
    static bool Serialize( SerializationArchive& archive, SystemMemoryVertexBuffer& buffer );
};

class SystemMemoryIndexBuffer final : public SystemMemoryBuffer<Ogre::HardwareIndexBuffer>
{
public:
    SystemMemoryIndexBuffer();
    SystemMemoryIndexBuffer(
        IndexType indexType, std::size_t numIndexes, Usage usage, const void* initialData = nullptr );
    SystemMemoryIndexBuffer( const SystemMemoryIndexBuffer& other );

    static constexpr std::size_t GetIndexSize( IndexType type ) { return type == IT_16BIT ? 2 : 4; }

    static void Describe( TypeBuilder<SystemMemoryIndexBuffer>& type );

private:
    static bool Serialize( SerializationArchive& archive, SystemMemoryIndexBuffer& buffer );
};

/// Makes those two, without shadow buffers, and no others.
class SystemMemoryBufferManager final : public Ogre::HardwareBufferManagerBase
{
public:
    static SystemMemoryBufferManager& Instance();

    Ogre::HardwareVertexBufferSharedPtr createVertexBuffer(
        std::size_t vertexSize, std::size_t count, Ogre::HardwareBuffer::Usage usage, bool = false ) override;
    Ogre::HardwareIndexBufferSharedPtr createIndexBuffer( Ogre::HardwareIndexBuffer::IndexType type,
        std::size_t count, Ogre::HardwareBuffer::Usage usage, bool = false ) override;

    Ogre::HardwareUniformBufferSharedPtr createUniformBuffer(
        std::size_t, Ogre::HardwareBuffer::Usage, bool, const Ogre::String& ) override
    {
        return {};
    }
};

} // namespace Vorl
