#include <vorl/drawing/GpuMemoryAllocator.h>

#include <algorithm>

#include <contrib/ogre/render/RenderBackend.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// A buffer goes when it has not been needed in so many rounds.
constexpr int cMostIdleRounds = 16;

// How much a thread takes at a time for small pieces.
constexpr std::size_t cMostRoom = 64 * 1024, cLeastRoomsPerBlock = 16, cLeastPiecesPerRoom = 8;

template<class Buffer>
std::shared_ptr<Buffer> CreateBuffer(
    Ogre::RenderBufferManager& buffers, std::size_t size, Ogre::HardwareBuffer::Usage usage )
{
    constexpr std::size_t cVertexSize = 3 * sizeof( float );
    if constexpr ( std::is_same_v<Buffer, Ogre::HardwareVertexBuffer> )
        return buffers.createVertexBuffer( cVertexSize, ( size + cVertexSize - 1 ) / cVertexSize, usage );
    else if constexpr ( std::is_same_v<Buffer, Ogre::HardwareIndexBuffer> )
        return buffers.createIndexBuffer( Buffer::IT_32BIT, size / sizeof( std::uint32_t ), usage );
    else if constexpr ( std::is_same_v<Buffer, Ogre::HardwareUniformBuffer> )
        return buffers.createUniformBuffer( size, usage );
    else
        return buffers.createUnorderedAccessBuffer( size, usage );
}

constexpr std::size_t cNoRoom = ~std::size_t();

/// Where a piece begins that has been taken from what is used up to there; cNoRoom when it does not fit.
std::size_t Take( std::atomic<std::size_t>& used, std::size_t end, std::size_t size, std::size_t elementSize )
{
    for ( std::size_t before = used.load( std::memory_order_relaxed );; )
    {
        const std::size_t start = RoundUp( before, elementSize );
        if ( start > end || size > end - start )
            return cNoRoom;
        if ( used.compare_exchange_weak( before, RoundUp( start + size, UniformBufferAllocator::cAlignment ),
                 std::memory_order_relaxed ) )
            return start;
    }
}

} // namespace

template<class Buffer>
GpuAllocation<Buffer> GpuMemoryAllocator<Buffer>::Block::At( std::size_t offset ) const
{
    return { buffer.get(), memory ? memory + offset : nullptr, offset, &buffer };
}

template<class Buffer>
GpuMemoryAllocator<Buffer>::GpuMemoryAllocator(
    std::size_t defaultBlockSize, Ogre::HardwareBuffer::Usage usage )
    : m_defaultBlockSize( defaultBlockSize )
    , m_usage( usage )
{
}

template<class Buffer>
GpuMemoryAllocator<Buffer>::~GpuMemoryAllocator()
{
    UnmapAll();
}

template<class Buffer>
GpuAllocation<Buffer> GpuMemoryAllocator<Buffer>::Allocate( std::size_t size, std::size_t elementSize )
{
    if ( KeepsMapped() && !m_isMapped ) [[unlikely]]
    {
        Assert( "GPU memory is asked for while none is mapped" );
        return {};
    }
    if ( m_defaultBlockSize == cBlockForEach )
    {
        const std::size_t whole = RoundUp( std::max<std::size_t>( size, 1 ) );
        if ( const auto piece = TakeSmallestBlock( whole ) )
            return piece;
        const std::lock_guard lock( m_mutex );
        return AddBlock( whole );
    }

    elementSize = std::max<std::size_t>( elementSize, 1 );
    const std::size_t roomSize = std::min( cMostRoom, m_defaultBlockSize / cLeastRoomsPerBlock );
    return std::max( size, elementSize ) <= roomSize / cLeastPiecesPerRoom
               ? AllocateFromRoom( size, elementSize, roomSize )
               : AllocateFromBlock( size, elementSize );
}

template<class Buffer>
GpuAllocation<Buffer> GpuMemoryAllocator<Buffer>::AllocateFromRoom(
    std::size_t size, std::size_t elementSize, std::size_t roomSize )
{
    std::atomic<Room*>& own = m_slots[GetThreadSlot()].room;
    for ( ;; )
    {
        if ( Room* const room = own.load( std::memory_order_acquire ) )
            if ( const std::size_t start = Take( room->used, room->end, size, elementSize );
                 start != cNoRoom )
            {
                GpuAllocation<Buffer> piece = room->whole;
                piece.m_offset = start;
                if ( piece.m_address )
                    piece.m_address += start - room->whole.m_offset;
                return piece;
            }
        const auto whole = AllocateFromBlock( roomSize, 1 );
        if ( !whole )
            return {};
        const std::lock_guard lock( m_mutex );
        Room& room = m_roomCount == m_rooms.size() ? m_rooms.emplace_back() : m_rooms[m_roomCount];
        ++m_roomCount;
        room.whole = whole;
        room.end = whole.m_offset + roomSize;
        room.used = whole.m_offset;
        own.store( &room, std::memory_order_release );
    }
}

template<class Buffer>
GpuAllocation<Buffer> GpuMemoryAllocator<Buffer>::AllocateFromBlock(
    std::size_t size, std::size_t elementSize )
{
    if ( const auto piece = TryAllocate( size, elementSize ) )
        return piece;
    const std::lock_guard lock( m_mutex );
    const auto piece = TryAllocate( size, elementSize );
    return piece ? piece : AddBlock( RoundUp( size ) );
}

template<class Buffer>
GpuAllocation<Buffer> GpuMemoryAllocator<Buffer>::TryAllocate( std::size_t size, std::size_t elementSize )
{
    for ( Block* block = m_newest.load( std::memory_order_acquire ); block; block = block->next )
        if ( !block->memory == !KeepsMapped() )
            if ( const std::size_t start = Take( block->used, block->size, size, elementSize );
                 start != cNoRoom )
                return block->At( start );
    return {};
}

template<class Buffer>
GpuAllocation<Buffer> GpuMemoryAllocator<Buffer>::TakeSmallestBlock( std::size_t size )
{
    for ( auto shelf = std::ranges::lower_bound( m_shelves, size, {}, &Shelf::size );
          shelf != m_shelves.end(); ++shelf )
        if ( const std::size_t index = shelf->taken++; index < shelf->blocks.size() )
        {
            shelf->blocks[index]->used = size;
            return shelf->blocks[index]->At( 0 );
        }
    return {};
}

template<class Buffer>
GpuAllocation<Buffer> GpuMemoryAllocator<Buffer>::AddBlock( std::size_t taken )
{
    auto block = MakeUnique<Block>();
    block->size = RoundUp( std::max( m_defaultBlockSize, taken ) );
    if ( Ogre::RenderBackend* const backend = Ogre::RenderBackend::getActive() )
        block->buffer = CreateBuffer<Buffer>( backend->getBufferManager(), block->size, m_usage );
    if ( block->buffer )
        Map( *block );
    if ( !block->buffer || ( KeepsMapped() && !block->memory ) )
    {
        Assert( "ret.m_buffer" );
        return {};
    }
    // Its creator takes its part before the others see it.
    block->used = taken;
    block->next = m_newest;
    m_newest = m_blocks.emplace_back( std::move( block ) ).get();
    return m_blocks.back()->At( 0 );
}

template<class Buffer>
void GpuMemoryAllocator<Buffer>::Map( Block& block ) const
{
    block.used = 0;
    if ( KeepsMapped() )
        block.memory = static_cast<std::byte*>( block.buffer->lock( Ogre::HardwareBuffer::HBL_DISCARD ) );
}

template<class Buffer>
void GpuMemoryAllocator<Buffer>::MapAll()
{
    if ( m_isMapped )
        Assert( "m_allocator.m_memoryBlock == nullptr" );
    UnmapAll();
    const auto isIdle = []( const UniquePtr<Block>& block )
    { return ( block->idleRounds = block->used ? 0 : block->idleRounds + 1 ) > cMostIdleRounds; };
    m_shelves.clear();
    m_newest = nullptr;
    ForgetRooms();
    m_blocks.erase( std::remove_if( m_blocks.begin(), m_blocks.end(), isIdle ), m_blocks.end() );
    for ( const UniquePtr<Block>& block : m_blocks )
    {
        Map( *block );
        block->next = m_newest;
        m_newest = block.get();
    }
    if ( m_defaultBlockSize == cBlockForEach )
        FillShelves();
    m_isMapped = true;
}

template<class Buffer>
void GpuMemoryAllocator<Buffer>::FillShelves()
{
    std::stable_sort(
        m_blocks.begin(), m_blocks.end(), []( const auto& a, const auto& b ) { return a->size < b->size; } );
    for ( const UniquePtr<Block>& block : m_blocks )
    {
        if ( m_shelves.empty() || m_shelves.back().size != block->size )
            m_shelves.emplace_back().size = block->size;
        if ( block->memory || !KeepsMapped() )
            m_shelves.back().blocks.push_back( block.get() );
    }
}

template<class Buffer>
void GpuMemoryAllocator<Buffer>::ForgetRooms()
{
    for ( Slot& slot : m_slots )
        slot.room = nullptr;
    m_roomCount = 0;
}

template<class Buffer>
void GpuMemoryAllocator<Buffer>::UnmapAll()
{
    m_isMapped = false;
    for ( const UniquePtr<Block>& block : m_blocks )
    {
        block->memory = nullptr;
        if ( block->buffer->isLocked() )
            block->buffer->unlock();
    }
}

template<class Buffer>
void GpuMemoryAllocator<Buffer>::ReleaseAll()
{
    const bool wasMapped = m_isMapped;
    UnmapAll();
    m_newest = nullptr;
    ForgetRooms();
    m_shelves.clear();
    m_blocks.clear();
    m_isMapped = wasMapped;
}

template<class Buffer>
void GpuMemoryAllocator<Buffer>::SetDefaultBlockSize( std::size_t size )
{
    ReleaseAll();
    m_defaultBlockSize = size;
}

template class GpuMemoryAllocator<Ogre::HardwareUniformBuffer>;
template class GpuMemoryAllocator<Ogre::HardwareUnorderedAccessBuffer>;
template class GpuMemoryAllocator<Ogre::HardwareVertexBuffer>;
template class GpuMemoryAllocator<Ogre::HardwareIndexBuffer>;

namespace
{

struct FrameAllocators
{
    UniformBufferAllocator constants;
    UnorderedAccessBufferAllocator instances;
    VertexBufferAllocator customVertices;
    IndexBufferAllocator customIndices;
    VertexBufferAllocator particles;
};

FrameAllocators& GetFrameAllocators()
{
    static FrameAllocators s_allocators;
    return s_allocators;
}

} // namespace

UniformBufferAllocator& GetUniformBufferAllocator()
{
    return GetFrameAllocators().constants;
}

UnorderedAccessBufferAllocator& GetUnorderedAccessBufferAllocator()
{
    return GetFrameAllocators().instances;
}

VertexBufferAllocator& GetCustomRenderableBufferPool0()
{
    return GetFrameAllocators().customVertices;
}

IndexBufferAllocator& GetCustomRenderableBufferPool1()
{
    return GetFrameAllocators().customIndices;
}

VertexBufferAllocator& GetParticleBufferList()
{
    return GetFrameAllocators().particles;
}

} // namespace Vorl
