#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

namespace Vorl
{

/// The mark of a free block.
inline constexpr std::uint64_t POOL_ALLOCATOR_MAGIC_NUMBER = 0xC0FFEEC0FFEE;

/// Blocks of one size from one region of memory, for any number of threads at once and without a lock.
/// Blocks that were never used are handed out in address order and not touched before; freed blocks are
/// used again first, the last freed first. Misuse is reported and changes nothing.
class PoolAllocator
{
public:
    /// Lays the pool over `numBlocks` blocks of `blockSize` bytes, which is a multiple of 16 like the
    /// address. The region stays the caller's and is below 2 GiB.
    void Init( void* memory, std::size_t blockSize, std::size_t numBlocks );

    /// A free block, or null when all are in use.
    void* Allocate( std::size_t size );

    /// Takes a block back; false when it is none of this pool's or is free already.
    bool Deallocate( void* pointer );

    bool ContainsPointer( const void* pointer ) const
    {
        return pointer >= m_poolPtr && pointer < m_poolPtr + m_numBlocks * m_blockSize;
    }

    std::size_t GetFreeCount() const { return m_freeCount.load( std::memory_order_relaxed ); }

private:
    struct FreeBlock;

    /// The first free block. The change counter makes an exchange fail when the block was taken and
    /// returned since it was read.
    struct Head
    {
        std::int32_t offset = -1;
        std::uint32_t changes = 0;
    };

    FreeBlock* GetBlock( std::int32_t offset ) const;
    FreeBlock* AllocateUnused();

    std::atomic<Head> m_head{ Head() };
    std::atomic<std::size_t> m_freeCount = 0;
    std::atomic<std::size_t> m_usedOnce = 0; ///< blocks from here on were never handed out
    std::byte* m_poolPtr = nullptr;
    std::size_t m_numBlocks = 0;
    std::size_t m_blockSize = 0;
};

} // namespace Vorl
