#include <contrib/ogre/d3d12/D3D12BufferStorage.h>

#include <cstring>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/d3d12/D3D12Memory.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{

D3D12BufferStorage::D3D12BufferStorage(
    D3D12Gpu& gpu, Place place, std::size_t size, const char* name, const void* data, std::size_t dataSize )
    : m_place( place )
    , m_size( std::max<std::size_t>( size, 1 ) ) // no resource is empty
    , m_name( name )
{
    if ( !data )
        dataSize = 0;
    if ( isMapped() )
    {
        m_current = createMappedCopy( gpu );
        if ( place == Place::MappedTwice )
            m_other = createMappedCopy( gpu );
        if ( dataSize != 0 )
            std::memcpy( m_current.bytes, data, dataSize );
        return;
    }

    const bool structure = place == Place::Structure;
    m_current.resource = gpu.createResource( D3D12_HEAP_TYPE_DEFAULT,
        describeBuffer( m_size,
            place == Place::Card ? D3D12_RESOURCE_FLAG_NONE : D3D12_RESOURCE_FLAG_ALLOW_UNORDERED_ACCESS ),
        structure ? D3D12_RESOURCE_STATE_RAYTRACING_ACCELERATION_STRUCTURE : D3D12_RESOURCE_STATE_COMMON,
        name );
    if ( dataSize != 0 && isReachable() )
        gpu.getUploadQueue().uploadBuffer( *getResource().get(), data, dataSize );
}

D3D12BufferStorage::Copy D3D12BufferStorage::createMappedCopy( D3D12Gpu& gpu ) const
{
    Copy copy{ gpu.createResource(
        D3D12_HEAP_TYPE_UPLOAD, describeBuffer( m_size ), D3D12_RESOURCE_STATE_GENERIC_READ, m_name ) };
    checkHResult( copy.resource->get()->Map( 0, nullptr, reinterpret_cast<void**>( &copy.bytes ) ) );
    return copy;
}

bool D3D12BufferStorage::isReachable() const
{
    const bool reachable = getResource().get() && m_place != Place::Structure;
    if ( !reachable )
        Vorl::Assert( Vorl::Message( "The contents of a ", m_name, " cannot be reached",
            getResource().get() ? "" : " after the shutdown" ) );
    return reachable;
}

void D3D12BufferStorage::takeOtherCopy( bool keepContents )
{
    // With one lock a frame, the other copy is free. More locks are paid for with a new copy or with waiting.
    D3D12Gpu& gpu = *getResource().getGpu();
    if ( m_other.resource.use_count() > 1 )
        m_other = createMappedCopy( gpu );
    gpu.getRenderQueue().waitForFence( m_other.resource->lastFenceValue );
    std::swap( m_current, m_other );
    if ( keepContents )
        std::memcpy( m_current.bytes, m_other.bytes, m_size );
}

void* D3D12BufferStorage::lock( std::size_t offset, std::size_t length, HardwareBuffer::LockOptions options )
{
    const bool reachable = isReachable();
    if ( reachable && isMapped() )
    {
        const bool overwrites =
            options != HardwareBuffer::HBL_READ_ONLY && options != HardwareBuffer::HBL_NO_OVERWRITE;
        if ( overwrites && m_place == Place::MappedTwice )
            takeOtherCopy( options != HardwareBuffer::HBL_DISCARD );
        else if ( overwrites )
            getResource().getGpu()->getRenderQueue().waitForFence( getResource().lastFenceValue );
        return m_current.bytes + offset;
    }

    m_lockedBytes.resize( length );
    m_lockedOffset = offset;
    m_lockedForWriting = reachable && options != HardwareBuffer::HBL_READ_ONLY;
    if ( reachable && options != HardwareBuffer::HBL_DISCARD )
        download( offset, length, m_lockedBytes.data() );
    return m_lockedBytes.data();
}

void D3D12BufferStorage::unlock()
{
    if ( std::exchange( m_lockedForWriting, false ) && isReachable() )
        upload( m_lockedOffset, m_lockedBytes.size(), m_lockedBytes.data() );
    m_lockedBytes = Vorl::Vector<std::byte>();
}

void D3D12BufferStorage::write(
    std::size_t offset, std::size_t length, const void* source, bool discardWholeBuffer )
{
    if ( length == 0 || !isReachable() )
        return;
    if ( !isMapped() )
        return upload( offset, length, source );
    const bool discards = discardWholeBuffer || length == m_size;
    std::memcpy(
        lock( offset, length, discards ? HardwareBuffer::HBL_DISCARD : HardwareBuffer::HBL_WRITE_ONLY ),
        source, length );
}

void D3D12BufferStorage::download( std::size_t offset, std::size_t length, void* target )
{
    if ( length == 0 )
        return;
    D3D12Gpu& gpu = *getResource().getGpu();
    const auto copy = D3D12GpuAlloc::create( gpu.getD3D12Device(), length, D3D12_HEAP_TYPE_READBACK );
    gpu.getRenderQueue().run(
        [&]( D3D12Recording& recording )
        {
            recording.require( getResource(), D3D12_RESOURCE_STATE_COPY_SOURCE );
            recording.getList().CopyBufferRegion(
                copy.resource.Get(), 0, getResource().get(), offset, length );
        } );
    std::memcpy( target, copy.bytes, length );
}

void D3D12BufferStorage::upload( std::size_t offset, std::size_t length, const void* source )
{
    if ( length == 0 )
        return;
    D3D12Gpu& gpu = *getResource().getGpu();
    // What no recording has ever held need not queue up behind the drawing.
    if ( offset == 0 && m_current.resource.use_count() == 1 && getResource().lastFenceValue == 0 )
        return gpu.getUploadQueue().uploadBuffer( *getResource().get(), source, length );

    const auto staging = gpu.getRenderQueue().acquireGpuAlloc( length );
    std::memcpy( staging->bytes, source, length );
    gpu.getRenderQueue().run(
        [&]( D3D12Recording& recording )
        {
            recording.require( getResource(), D3D12_RESOURCE_STATE_COPY_DEST );
            recording.getList().CopyBufferRegion(
                getResource().get(), offset, staging->resource.Get(), 0, length );
        } );
}

} // namespace Ogre
