#include <vorl/memory/BitmappedBlockAllocator.h>

#include <cstring>

#include <vorl/report/Report.h>

namespace Vorl
{

bool BitmappedBlockAllocator::Layout::Fits( std::size_t size ) const
{
    if ( size <= blockSize )
        return true;
    Assert( "size <= m_blockSize" );
    return false;
}

BitmappedBlockAllocator::BitmappedBlockAllocator( const Layout& layout, Allocator* source )
    : m_layout( layout )
    , m_source( source )
{
    // Rounded to 16 bytes, so that the blocks are aligned for every type.
    const std::size_t bitmapBytes = ( layout.numBlocks / 64 * sizeof( *m_bitmap ) + 15 ) & ~std::size_t( 15 );
    const std::size_t size = bitmapBytes + layout.blockSize * layout.numBlocks;
    void* region = source->Allocate( size );
    if ( region )
        std::memset( region, 0, size );
    else
        m_layout.numBlocks = 0;
    m_bitmap = static_cast<std::uint64_t*>( region );
    m_heap = static_cast<std::byte*>( region ) + ( region ? bitmapBytes : 0 );
}

BitmappedBlockAllocator::~BitmappedBlockAllocator()
{
    m_source->Deallocate( m_bitmap );
}

void* BitmappedBlockAllocator::Allocate( std::size_t size, std::size_t )
{
    if ( !m_layout.Fits( size ) )
        return nullptr;
    for ( std::size_t word = 0; word < m_layout.numBlocks / 64; ++word )
        if ( const int bit = std::countr_one( m_bitmap[word] ); bit < 64 )
        {
            m_bitmap[word] |= std::uint64_t( 1 ) << bit;
            return m_heap + ( word * 64 + bit ) * m_layout.blockSize;
        }
    return nullptr;
}

bool BitmappedBlockAllocator::Deallocate( void* pointer )
{
    if ( !Owns( pointer ) )
    {
        Assert( "pointer >= m_heap && pointer < m_heap + m_blockSize * m_numBlocks" );
        return false;
    }
    const std::size_t offset = static_cast<std::byte*>( pointer ) - m_heap;
    const std::size_t index = offset / m_layout.blockSize;
    const std::uint64_t bit = std::uint64_t( 1 ) << index % 64;
    if ( offset % m_layout.blockSize != 0 || index / 64 >= m_layout.numBlocks / 64 ||
         !( m_bitmap[index / 64] & bit ) )
    {
        Assert( "The freed pointer is no block in use" );
        return false;
    }
    m_bitmap[index / 64] &= ~bit;
    return true;
}

} // namespace Vorl
