#pragma once

#include <atomic>
#include <cstdint>

namespace Vorl
{

/// The pieces of an allocator's memory that may have free blocks, so that none is searched for. Whoever frees
/// a block adds its piece afterwards; whoever takes a piece off looks into it afterwards: then no free block
/// is overlooked. No lock. Pieces are aligned to 16 bytes and outlive the list.
class OpenList
{
public:
    struct Piece
    {
        std::atomic<Piece*> nextOpen = nullptr;
        std::atomic<bool> isListed = false;
    };

    /// Nothing happens when it is listed already.
    void Add( Piece& piece )
    {
        if ( !piece.isListed.load() && !piece.isListed.exchange( true ) )
            Push( piece );
    }

    /// The piece that was added last, or null.
    Piece* Peek() const { return GetPiece( m_newest.load( std::memory_order_acquire ) ); }

    /// Takes off the piece that was added last; null when there is none.
    Piece* Pop();

private:
    static constexpr unsigned cCounterBits = 20;

    static Piece* GetPiece( std::uint64_t newest )
    {
        return reinterpret_cast<Piece*>( newest >> cCounterBits << 4 );
    }

    bool Replace( std::uint64_t& newest, Piece* piece );
    void Push( Piece& piece );

    /// The address in the upper 44 bits (it has 48, the last four zero), below it a counter of changes, so
    /// that an exchange fails when the piece was taken and added again meanwhile.
    std::atomic<std::uint64_t> m_newest = 0;
};

} // namespace Vorl
