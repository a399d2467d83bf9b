#pragma once

#include <span>

#include <vorl/memory/BlockHeader.h>
#include <vorl/memory/OpenList.h>

namespace Vorl
{

/// Where threads leave free blocks of one size for each other. Blocks lie in spans, each with a bit for every
/// block that is free: in whatever order they were freed, neighbours are handed out together again. A thread
/// goes on with the spans that it has used before, so that few share cache lines. No lock; spans are never
/// given back.
class SpanPool
{
public:
    static constexpr std::size_t cSpanSize = 65536;

    /// How many blocks are exchanged at a time.
    static constexpr std::size_t cBatchSize = 64;

    constexpr SpanPool( std::uint32_t blockSize )
        : m_blockSize( blockSize )
        , m_reciprocal( std::uint32_t( -1 ) / blockSize + 1 )
    {
    }

    /// Cuts `cSpanSize` bytes, aligned to as many, into free blocks.
    void AddSpan( void* memory, unsigned thread );

    void Give( std::span<BlockHeader* const> blocks );

    /// Answers how many it has written: a batch or more, but less than two, as long as there are so many.
    std::size_t Take( BlockHeader** blocks, unsigned thread );

private:
    struct Span;

    struct alignas( 64 ) Home : OpenList
    {
    };

    static constexpr unsigned cHomeCount = 16;

    Span* TakeSpan( unsigned thread );

    Home m_homes[cHomeCount];
    std::uint32_t m_blockSize;
    std::uint32_t m_reciprocal; ///< 2^32 / m_blockSize, in place of a division for each block
};

} // namespace Vorl
