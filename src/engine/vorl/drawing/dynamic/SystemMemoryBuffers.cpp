#include <vorl/drawing/dynamic/SystemMemoryBuffers.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/memory/RoundUp.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

template<class Base>
void SystemMemoryBuffer<Base>::MakeStorage( const void* initialData )
{
    constexpr std::size_t cGranule = 128;
    const std::size_t size = this->mSizeInBytes, length = RoundUp( size, cGranule );
    try
    {
        if ( size >= cSizeLimit )
            throw std::bad_alloc();
        m_storage.assign( length, 0 );
    }
    catch ( const std::bad_alloc& )
    {
        VORL_ABORT( Message( std::is_same_v<Base, Ogre::HardwareVertexBuffer> ? "SystemMemoryVertexBuffer"
                                                                              : "SystemMemoryIndexBuffer",
            ": Failed to allocate: ", length / 1024.0, " [kB], out of memory?" ) );
    }
    if ( initialData )
        writeData( 0, size, initialData );
}

template<class Base>
void* SystemMemoryBuffer<Base>::lock(
    std::size_t offset, std::size_t length, Ogre::HardwareBuffer::LockOptions options )
{
    this->mIsLocked = true;
    return lockImpl( offset, length, options );
}

template<class Base>
bool SystemMemoryBuffer<Base>::CheckRange( std::size_t offset, std::size_t length ) const
{
    const bool fits = offset <= this->mSizeInBytes && length <= this->mSizeInBytes - offset;
    if ( !fits )
        Assert( "(offset + length) <= mSizeInBytes" );
    return fits;
}

template<class Base>
void SystemMemoryBuffer<Base>::readData( std::size_t offset, std::size_t length, void* destination )
{
    if ( CheckRange( offset, length ) )
        std::copy_n( m_storage.data() + offset, length, static_cast<std::uint8_t*>( destination ) );
}

template<class Base>
void SystemMemoryBuffer<Base>::writeData( std::size_t offset, std::size_t length, const void* source, bool )
{
    if ( CheckRange( offset, length ) )
        std::copy_n( static_cast<const std::uint8_t*>( source ), length, m_storage.data() + offset );
}

template<class Base>
void SystemMemoryBuffer<Base>::SerializeStorage(
    SerializationArchive& archive, std::uint64_t elementSize, std::uint64_t count )
{
    Vector<std::uint8_t> bytes;
    if ( !archive.IsLoading() )
        bytes.assign( GetBytes().begin(), GetBytes().end() );
    archive.SerializeBytes( "bytes", bytes );
    if ( !archive.IsLoading() )
        return;
    if ( elementSize >= cSizeLimit || count >= cSizeLimit || elementSize * count != bytes.size() )
        archive.Fail( "the bytes of a buffer do not fit its layout" );
    this->mSizeInBytes = bytes.size();
    MakeStorage( bytes.data() );
}

template class SystemMemoryBuffer<Ogre::HardwareVertexBuffer>;
template class SystemMemoryBuffer<Ogre::HardwareIndexBuffer>;

SystemMemoryVertexBuffer::SystemMemoryVertexBuffer()
    : SystemMemoryBuffer( nullptr, 0, 0, HBU_DISCARDABLE, false, false )
{
}

SystemMemoryVertexBuffer::SystemMemoryVertexBuffer(
    std::size_t vertexSize, std::size_t numVertices, Usage usage, const void* initialData )
    : SystemMemoryBuffer( nullptr, vertexSize, numVertices, usage, true, false )
{
    MakeStorage( initialData );
}

SystemMemoryVertexBuffer::SystemMemoryVertexBuffer( const SystemMemoryVertexBuffer& other )
    : SystemMemoryVertexBuffer( other.mVertexSize, other.mNumVertices, other.mUsage, other.GetBytes().data() )
{
    mSystemMemory = other.mSystemMemory;
}

bool SystemMemoryVertexBuffer::Serialize( SerializationArchive& archive, SystemMemoryVertexBuffer& buffer )
{
    std::uint64_t size = buffer.mVertexSize, count = buffer.mNumVertices;
    archive.Serialize( "vertex_size", size );
    archive.Serialize( "vertex_count", count );
    buffer.SerializeStorage( archive, size, count );
    buffer.mVertexSize = size;
    buffer.mNumVertices = count;
    return true;
}

void SystemMemoryVertexBuffer::Describe( TypeBuilder<SystemMemoryVertexBuffer>& type )
{
    type.Serializer<&Serialize>();
}

SystemMemoryIndexBuffer::SystemMemoryIndexBuffer()
    : SystemMemoryBuffer( nullptr, IT_32BIT, 0, HBU_DISCARDABLE, false, false )
{
}

SystemMemoryIndexBuffer::SystemMemoryIndexBuffer(
    IndexType indexType, std::size_t numIndexes, Usage usage, const void* initialData )
    : SystemMemoryBuffer( nullptr, indexType, numIndexes, usage, true, false )
{
    MakeStorage( initialData );
}

SystemMemoryIndexBuffer::SystemMemoryIndexBuffer( const SystemMemoryIndexBuffer& other )
    : SystemMemoryIndexBuffer( other.mIndexType, other.mNumIndexes, other.mUsage, other.GetBytes().data() )
{
    mSystemMemory = other.mSystemMemory;
}

bool SystemMemoryIndexBuffer::Serialize( SerializationArchive& archive, SystemMemoryIndexBuffer& buffer )
{
    int isWide = buffer.mIndexType == IT_32BIT;
    std::uint64_t count = buffer.mNumIndexes;
    archive.Serialize( "index_type", isWide );
    archive.Serialize( "index_count", count );
    const IndexType type = isWide ? IT_32BIT : IT_16BIT;
    buffer.SerializeStorage( archive, GetIndexSize( type ), count );
    buffer.mIndexType = type;
    buffer.mIndexSize = GetIndexSize( type );
    buffer.mNumIndexes = count;
    return true;
}

void SystemMemoryIndexBuffer::Describe( TypeBuilder<SystemMemoryIndexBuffer>& type )
{
    type.Serializer<&Serialize>();
}

SystemMemoryBufferManager& SystemMemoryBufferManager::Instance()
{
    return *GetSingleton<SystemMemoryBufferManager>();
}

Ogre::HardwareVertexBufferSharedPtr SystemMemoryBufferManager::createVertexBuffer(
    std::size_t vertexSize, std::size_t count, Ogre::HardwareBuffer::Usage usage, bool )
{
    return std::make_shared<SystemMemoryVertexBuffer>( vertexSize, count, usage );
}

Ogre::HardwareIndexBufferSharedPtr SystemMemoryBufferManager::createIndexBuffer(
    Ogre::HardwareIndexBuffer::IndexType type, std::size_t count, Ogre::HardwareBuffer::Usage usage, bool )
{
    return std::make_shared<SystemMemoryIndexBuffer>( type, count, usage );
}

static const bool s_filed = FileTypes<SystemMemoryVertexBuffer, SystemMemoryIndexBuffer>();

} // namespace Vorl
