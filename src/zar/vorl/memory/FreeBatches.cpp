#include <vorl/memory/FreeBatches.h>

namespace Vorl
{

namespace
{

constexpr unsigned cCounterBits = 20;
constexpr std::uint64_t cCounterMask = ( std::uint64_t( 1 ) << cCounterBits ) - 1;

} // namespace

/// The blocks of a batch form a binary tree, so that reading it back waits for a few cache misses in a row
/// and not for one a block. The first block is the root; it links to the next batch.
struct FreeBatches::FreeBlock
{
    FreeBlock* nextBatch;
    std::uint64_t mark;
    FreeBlock* children[2];
};

void FreeBatches::Push( BlockHeader* const* blocks )
{
    auto* const* batch = reinterpret_cast<FreeBlock* const*>( blocks );
    for ( std::size_t i = 1; i < cSize; ++i )
        batch[( i - 1 ) / 2]->children[( i - 1 ) % 2] = batch[i];

    const std::uint64_t address = reinterpret_cast<std::uintptr_t>( batch[0] ) >> 4 << cCounterBits;
    std::uint64_t newest = m_newest.load( std::memory_order_relaxed );
    do
        batch[0]->nextBatch = reinterpret_cast<FreeBlock*>( newest >> cCounterBits << 4 );
    while ( !m_newest.compare_exchange_weak(
        newest, address | ( ( newest + 1 ) & cCounterMask ), std::memory_order_release ) );
}

bool FreeBatches::Pop( BlockHeader** blocks )
{
    auto** batch = reinterpret_cast<FreeBlock**>( blocks );
    std::uint64_t newest = m_newest.load( std::memory_order_acquire );
    std::uint64_t next;
    do
    {
        batch[0] = reinterpret_cast<FreeBlock*>( newest >> cCounterBits << 4 );
        if ( !batch[0] )
            return false;
        // Another thread may have taken the batch and write to it; then the exchange fails.
        const auto nextBatch =
            reinterpret_cast<std::uintptr_t>( *const_cast<FreeBlock* volatile*>( &batch[0]->nextBatch ) );
        next = nextBatch >> 4 << cCounterBits | ( ( newest + 1 ) & cCounterMask );
    } while ( !m_newest.compare_exchange_weak( newest, next, std::memory_order_acquire ) );

    for ( std::size_t i = 1; i < cSize; ++i )
        batch[i] = batch[( i - 1 ) / 2]->children[( i - 1 ) % 2];
    return true;
}

} // namespace Vorl
