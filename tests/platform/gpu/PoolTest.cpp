#include <gtest/gtest.h>

#include <platform/gpu/vulkan/Pool.h>

using Gpu::Vulkan::Pool;
using Gpu::Vulkan::Room;

namespace
{

struct Block
{
    static constexpr std::uint64_t cSize = 1 << 20;

    explicit Block( std::uint64_t ) { ++count; }

    explicit operator bool() const { return true; }

    static inline int count = 0;
};

} // namespace

TEST( PoolOfMemory, PartsNeverOverlapAndBecomeOneAgain )
{
    constexpr std::uint64_t cSize = 4096;
    constexpr std::uint64_t cAlignment = 64;
    Room room( cSize );
    std::map<std::uint64_t, std::uint64_t> taken;
    for ( unsigned round = 0; round < 2000; ++round )
    {
        const std::uint64_t size = 1 + round * 37 % 300;
        if ( const auto start = room.Take( size, cAlignment ) )
        {
            EXPECT_EQ( *start % cAlignment, 0u );
            const auto next = taken.emplace( *start, size ).first;
            EXPECT_TRUE( std::next( next ) == taken.end() || *start + size <= std::next( next )->first );
            EXPECT_TRUE(
                next == taken.begin() || std::prev( next )->first + std::prev( next )->second <= *start );
            EXPECT_LE( *start + size, cSize );
            continue;
        }
        const auto gone = std::next( taken.begin(), round % taken.size() );
        room.GiveBack( gone->first, gone->second );
        taken.erase( gone );
    }
    for ( const auto& [start, size] : taken )
        room.GiveBack( start, size );
    EXPECT_EQ( room.Take( cSize, 1 ), 0u );
}

TEST( PoolOfMemory, ThousandsShareAFewBlocks )
{
    Pool<Block> pool;
    for ( int piece = 0; piece < 10000; ++piece )
        EXPECT_NE( pool.Take( 256, 256 ).block, nullptr );
    EXPECT_EQ( Block::count, 3 );
}
