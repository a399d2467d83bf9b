#include <vorl/memory/PoolAllocator.h>

#include <algorithm>
#include <limits>

#include <vorl/report/Report.h>

namespace Vorl
{

struct PoolAllocator::FreeBlock
{
    std::int64_t next;  ///< offset of the next free block, -1 in the last one
    std::uint64_t mark; ///< the magic number while the block is free

    /// Another thread may have taken the block meanwhile and write to it. What is read then is not used:
    /// the exchange that follows fails.
    [[gnu::no_sanitize_thread]] FreeBlock Read() const
    {
        const volatile FreeBlock* block = this;
        return { block->next, block->mark };
    }
};

PoolAllocator::FreeBlock* PoolAllocator::GetBlock( std::int32_t offset ) const
{
    return reinterpret_cast<FreeBlock*>( m_poolPtr + offset );
}

void PoolAllocator::Init( void* memory, std::size_t requestedBlockSize, std::size_t numBlocks )
{
    const char* fault = nullptr;
    if ( reinterpret_cast<std::uintptr_t>( memory ) % 16 != 0 )
        fault = "Pool allocator requires memory aligned to 16 bytes";
    else if ( requestedBlockSize % 16 != 0 )
        fault = "Pool allocator requires block size to be multiple of 16 bytes";
    else if ( numBlocks == 0 )
        fault = "numBlocks > 0u";
    else if ( requestedBlockSize == 0 )
        fault = "requestedBlockSize > 0u";
    else if ( numBlocks > std::numeric_limits<std::int32_t>::max() / requestedBlockSize )
        fault = "Pool allocator requires a region below 2 GiB";
    if ( fault )
        return Assert( fault );

    m_poolPtr = static_cast<std::byte*>( memory );
    m_numBlocks = numBlocks;
    m_blockSize = requestedBlockSize;
    m_freeCount = numBlocks;
    m_usedOnce = 0;
    m_head = Head();
}

void* PoolAllocator::Allocate( std::size_t size )
{
    if ( size > m_blockSize )
    {
        Assert( "size <= m_blockSize" );
        return nullptr;
    }

    Head head = m_head.load();
    while ( head.offset >= 0 )
    {
        FreeBlock* headBlock = GetBlock( head.offset );
        const FreeBlock read = headBlock->Read();
        // A free block that somebody wrote to does not know the others any more: they are lost.
        const bool isIntact = read.mark == POOL_ALLOCATOR_MAGIC_NUMBER && read.next >= -1 &&
                              read.next < std::int64_t( m_numBlocks * m_blockSize );
        const Head next{ isIntact ? std::int32_t( read.next ) : -1, head.changes + 1 };
        if ( !m_head.compare_exchange_weak( head, next, std::memory_order_acquire ) )
            continue;
        m_freeCount.fetch_sub( 1, std::memory_order_relaxed );
        if ( !isIntact )
            Assert( "CheckMagicBlock( headBlock )" );
        headBlock->mark = 0;
        return headBlock;
    }

    return AllocateUnused();
}

PoolAllocator::FreeBlock* PoolAllocator::AllocateUnused()
{
    std::size_t first = m_usedOnce.load( std::memory_order_relaxed );
    do
        if ( first == m_numBlocks )
            return nullptr;
    while ( !m_usedOnce.compare_exchange_weak( first, first + 1, std::memory_order_relaxed ) );
    m_freeCount.fetch_sub( 1, std::memory_order_relaxed );
    FreeBlock* block = GetBlock( std::int32_t( first * m_blockSize ) );
    block->mark = 0;
    return block;
}

bool PoolAllocator::Deallocate( void* pointer )
{
    const std::ptrdiff_t offset = static_cast<std::byte*>( pointer ) - m_poolPtr;
    auto* newHeadBlock = static_cast<FreeBlock*>( pointer );
    const char* fault = nullptr;
    if ( m_numBlocks == 0 )
        fault = "m_numBlocks >= 1";
    else if ( !ContainsPointer( pointer ) )
        fault = "pointer >= m_poolPtr && pointer <= m_poolPtr + m_blockSize * ( m_numBlocks - 1 )";
    else if ( offset % m_blockSize != 0 )
        fault = "( std::ptrdiff_t )( pointer - m_poolPtr ) % m_blockSize == 0";
    else if ( newHeadBlock->mark == POOL_ALLOCATOR_MAGIC_NUMBER ||
              offset / m_blockSize >= m_usedOnce.load( std::memory_order_relaxed ) )
        fault = "!CheckMagicBlock( newHeadBlock )";
    if ( fault )
    {
        Assert( fault );
        return false;
    }

    newHeadBlock->mark = POOL_ALLOCATOR_MAGIC_NUMBER;
    Head head = m_head.load( std::memory_order_relaxed );
    do
        newHeadBlock->next = head.offset;
    while (
        !m_head.compare_exchange_weak( head, { static_cast<std::int32_t>( offset ), head.changes + 1 } ) );
    m_freeCount.fetch_add( 1, std::memory_order_relaxed );
    return true;
}

} // namespace Vorl
