#pragma once

#include <array>
#include <atomic>
#include <deque>
#include <mutex>

#include <contrib/ogre/render/RenderBuffers.h>
#include <vorl/base/Vector.h>
#include <vorl/concurrent/ThreadSlot.h>
#include <vorl/memory/RoundUp.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// A piece of a buffer of the card. It is false when the request has been refused.
template<class Buffer>
struct GpuAllocation
{
    Buffer* m_buffer = nullptr;
    std::byte* m_address = nullptr; ///< null in memory that only the card writes
    std::size_t m_offset =
        0; ///< in bytes; divided by the size of an element it is `vertexStart` or `indexStart`
    const std::shared_ptr<Buffer>* m_owner = nullptr;

    explicit operator bool() const { return m_buffer; }

    /// The buffer as bindings and index data want it.
    const std::shared_ptr<Buffer>& Share() const { return *m_owner; }
};

/// Hands out pieces of large buffers to any number of threads. For small ones each thread takes more room at a time, so
/// that they seldom meet. All pieces come back with the next MapAll, and are handed out again.
///
///     if ( const auto piece = GetParticleBufferList().Allocate( count * sizeof( Vertex ), sizeof( Vertex ) ) )
///     {
///         std::memcpy( piece.m_address, vertices, count * sizeof( Vertex ) );
///         vertexData.vertexBufferBinding->setBinding( 0, piece.Share() );
///         vertexData.vertexStart = piece.m_offset / sizeof( Vertex );
///     }
///
/// Vertex buffers take vertices of any size; indices have 32 bits. All but Allocate is for times when nobody allocates.
template<class Buffer>
class GpuMemoryAllocator
{
public:
    static constexpr std::size_t cAlignment = 256;
    static constexpr std::size_t cUsualBlockSize = 16 << 20;
    /// As the size of blocks: each piece is a buffer of its own, for cards that cannot bind at an offset.
    static constexpr std::size_t cBlockForEach = 0;

    /// Blocks are mapped if their usage is discardable.
    explicit GpuMemoryAllocator( std::size_t defaultBlockSize = cUsualBlockSize,
        Ogre::HardwareBuffer::Usage usage = Ogre::HBU_DYNAMIC_DISCARDABLE );
    ~GpuMemoryAllocator();

    static constexpr std::size_t RoundUp( std::size_t size, std::size_t step = cAlignment )
    {
        return Vorl::RoundUp( size, step );
    }

    /// The piece begins at a whole element; at a multiple of 256 if that holds whole ones. What is to be written while
    /// nothing is mapped is reported and refused.
    GpuAllocation<Buffer> Allocate( std::size_t size, std::size_t elementSize = 1 );

    /// Once a frame at most.
    void MapAll();
    void UnmapAll();
    void ReleaseAll();

    bool IsMapped() const { return m_isMapped; }

    /// Releases all blocks.
    void SetDefaultBlockSize( std::size_t size );

    /// Calls the function with each Buffer&.
    template<class Function>
    void ForEachBlock( Function function ) const
    {
        for ( const UniquePtr<Block>& block : m_blocks )
            function( *block->buffer );
    }

private:
    struct Block
    {
        std::shared_ptr<Buffer> buffer;
        std::size_t size = 0;
        std::byte* memory = nullptr;
        Block* next = nullptr; ///< of the shared ones
        int idleRounds = 0;
        alignas( 64 ) std::atomic<std::size_t> used = 0; ///< apart from what all threads read

        GpuAllocation<Buffer> At( std::size_t offset ) const;
    };

    /// The part of a block that a thread has taken for small pieces.
    struct Room
    {
        GpuAllocation<Buffer> whole;
        std::size_t end = 0;
        alignas( 64 ) std::atomic<std::size_t> used = 0; ///< from the beginning of the block on
    };

    struct alignas( 64 ) Slot
    {
        std::atomic<Room*> room = nullptr;
    };

    /// The blocks of one size, where each piece has its own.
    struct Shelf
    {
        std::size_t size;
        Vector<Block*> blocks;
        std::atomic<std::size_t> taken = 0;
    };

    bool KeepsMapped() const { return m_usage & Ogre::HardwareBuffer::HBU_DISCARDABLE; }

    GpuAllocation<Buffer> AllocateFromRoom( std::size_t size, std::size_t elementSize, std::size_t roomSize );
    GpuAllocation<Buffer> AllocateFromBlock( std::size_t size, std::size_t elementSize );
    GpuAllocation<Buffer> TryAllocate( std::size_t size, std::size_t elementSize );
    GpuAllocation<Buffer> TakeSmallestBlock( std::size_t size );
    GpuAllocation<Buffer> AddBlock( std::size_t taken );
    void Map( Block& block ) const;
    void FillShelves();
    void ForgetRooms();

    std::size_t m_defaultBlockSize;
    const Ogre::HardwareBuffer::Usage m_usage;
    bool m_isMapped = false;
    std::atomic<Block*> m_newest = nullptr;
    std::deque<Shelf> m_shelves; ///< from the smallest up
    std::array<Slot, cThreadSlots> m_slots;
    std::mutex m_mutex; ///< for adding to what follows
    Vector<UniquePtr<Block>> m_blocks;
    std::deque<Room> m_rooms; ///< those that are in use first
    std::size_t m_roomCount = 0;
};

using UniformBufferAllocator = GpuMemoryAllocator<Ogre::HardwareUniformBuffer>;
using UnorderedAccessBufferAllocator = GpuMemoryAllocator<Ogre::HardwareUnorderedAccessBuffer>;
using VertexBufferAllocator = GpuMemoryAllocator<Ogre::HardwareVertexBuffer>;
using IndexBufferAllocator = GpuMemoryAllocator<Ogre::HardwareIndexBuffer>;

// The memory of a frame. A SceneRenderer has it mapped from the frame's commands to the end of its recording.

/// For constants.
UniformBufferAllocator& GetUniformBufferAllocator();
/// For the data of instances.
UnorderedAccessBufferAllocator& GetUnorderedAccessBufferAllocator();
/// For the vertices of generators.
VertexBufferAllocator& GetCustomRenderableBufferPool0();
/// For their indices.
IndexBufferAllocator& GetCustomRenderableBufferPool1();
/// For the vertices of particles.
VertexBufferAllocator& GetParticleBufferList();

/// Calls the function with each of these.
template<class Function>
void ForEachFrameAllocator( Function function )
{
    function( GetUniformBufferAllocator() );
    function( GetUnorderedAccessBufferAllocator() );
    function( GetCustomRenderableBufferPool0() );
    function( GetCustomRenderableBufferPool1() );
    function( GetParticleBufferList() );
}

} // namespace Vorl
