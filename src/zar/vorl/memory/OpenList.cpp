#include <vorl/memory/OpenList.h>

namespace Vorl
{

bool OpenList::Replace( std::uint64_t& newest, Piece* piece )
{
    const std::uint64_t counter = ( newest + 1 ) % ( std::uint64_t( 1 ) << cCounterBits );
    const std::uint64_t address = reinterpret_cast<std::uintptr_t>( piece ) >> 4 << cCounterBits;
    return m_newest.compare_exchange_weak( newest, address | counter, std::memory_order_acq_rel );
}

void OpenList::Push( Piece& piece )
{
    std::uint64_t newest = m_newest.load( std::memory_order_relaxed );
    do
        piece.nextOpen.store( GetPiece( newest ), std::memory_order_relaxed );
    while ( !Replace( newest, &piece ) );
}

OpenList::Piece* OpenList::Pop()
{
    std::uint64_t newest = m_newest.load( std::memory_order_acquire );
    while ( Piece* piece = GetPiece( newest ) )
        if ( Replace( newest, piece->nextOpen.load( std::memory_order_relaxed ) ) )
        {
            piece->isListed = false;
            return piece;
        }
    return nullptr;
}

} // namespace Vorl
