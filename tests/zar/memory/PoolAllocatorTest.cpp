#include <cstring>
#include <functional>
#include <set>
#include <thread>
#include <vector>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/memory/PoolAllocator.h>

using namespace Vorl;

namespace
{

struct PoolAllocatorTest : testing::Test
{
    static constexpr std::size_t cBlocks = 8;

    PoolAllocatorTest() { pool.Init( region, 32, cBlocks ); }

    alignas( 16 ) std::byte region[32 * cBlocks];
    PoolAllocator pool;
    ReportRecorder reports;
};

} // namespace

TEST_F( PoolAllocatorTest, HandsOutInOrderAndReusesTheLastFreed )
{
    for ( std::size_t i = 0; i < cBlocks; ++i )
        EXPECT_EQ( pool.Allocate( 32 ), region + 32 * i );
    EXPECT_EQ( pool.Allocate( 32 ), nullptr );
    EXPECT_EQ( pool.GetFreeCount(), 0u );

    for ( int block : { 3, 0, 5 } )
        EXPECT_TRUE( pool.Deallocate( region + 32 * block ) );
    EXPECT_EQ( pool.GetFreeCount(), 3u );
    for ( int block : { 5, 0, 3 } )
        EXPECT_EQ( pool.Allocate( 1 ), region + 32 * block );
    EXPECT_EQ( pool.Allocate( 1 ), nullptr );
}

TEST_F( PoolAllocatorTest, ReportsMisuseAndChangesNothing )
{
    std::byte* block = static_cast<std::byte*>( pool.Allocate( 32 ) );
    pool.Allocate( 32 );
    pool.Deallocate( block );

    const char* const outside =
        "pointer >= m_poolPtr && pointer <= m_poolPtr + m_blockSize * ( m_numBlocks - 1 )";

    const struct
    {
        std::byte* pointer;
        const char* report;
    } cases[] = {
        { block, "!CheckMagicBlock( newHeadBlock )" },
        { region + 32 * 5, "!CheckMagicBlock( newHeadBlock )" }, // never handed out
        { region + 40, "( std::ptrdiff_t )( pointer - m_poolPtr ) % m_blockSize == 0" },
        { region + sizeof( region ), outside },
        { region - 32, outside },
    };

    for ( const auto& c : cases )
    {
        EXPECT_FALSE( pool.Deallocate( c.pointer ) );
        EXPECT_EQ( reports.TakeAssertions(), Texts{ c.report } );
    }
    EXPECT_EQ( pool.Allocate( 33 ), nullptr );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "size <= m_blockSize" } );

    EXPECT_EQ( pool.GetFreeCount(), cBlocks - 1 );
    for ( int next : { 0, 2, 3 } )
        EXPECT_EQ( pool.Allocate( 32 ), region + 32 * next );
}

TEST_F( PoolAllocatorTest, SurvivesWritesToAFreeBlock )
{
    for ( const std::size_t bytes : { 8, 16 } ) // the link alone, and the mark too
    {
        std::byte* blocks[3];
        for ( std::byte*& block : blocks )
            block = static_cast<std::byte*>( pool.Allocate( 32 ) );
        pool.Deallocate( blocks[0] );
        pool.Deallocate( blocks[1] );
        std::memset( blocks[1], 0x7F, bytes );
        EXPECT_EQ( pool.Allocate( 32 ), blocks[1] );
        EXPECT_EQ( reports.TakeAssertions(), Texts{ "CheckMagicBlock( headBlock )" } );
        EXPECT_EQ( pool.Allocate( 32 ), blocks[2] + 32 );
    }
}

TEST_F( PoolAllocatorTest, RefusesARegionItCannotUse )
{
    const struct
    {
        std::byte* memory;
        std::size_t blockSize;
        std::size_t blocks;
        const char* report;
    } cases[] = {
        { region + 8, 32, 1, "Pool allocator requires memory aligned to 16 bytes" },
        { region, 24, 1, "Pool allocator requires block size to be multiple of 16 bytes" },
        { region, 32, 0, "numBlocks > 0u" },
        { region, 0, 1, "requestedBlockSize > 0u" },
    };

    for ( const auto& c : cases )
    {
        PoolAllocator refused;
        refused.Init( c.memory, c.blockSize, c.blocks );
        EXPECT_EQ( reports.TakeAssertions(), Texts{ c.report } );
        EXPECT_EQ( refused.Allocate( 0 ), nullptr );
    }
}

TEST( PoolAllocatorThreads, NeverShareABlock )
{
    constexpr int cThreads = 8;
    constexpr std::size_t cBlocks = 64;
    alignas( 16 ) static std::byte region[32 * cBlocks];
    PoolAllocator pool;
    pool.Init( region, 32, cBlocks );
    std::atomic<int> owners[cBlocks] = {};
    std::atomic<int> shared = 0;
    {
        std::vector<std::jthread> threads;
        for ( int t = 0; t < cThreads; ++t )
            threads.emplace_back(
                [&]
                {
                    for ( int round = 0; round < 20000; ++round )
                    {
                        void* blocks[4];
                        for ( void*& block : blocks )
                            if ( ( block = pool.Allocate( 32 ) ) )
                                shared += owners[( static_cast<std::byte*>( block ) - region ) / 32]++;
                        for ( void* block : blocks )
                            if ( block )
                            {
                                --owners[( static_cast<std::byte*>( block ) - region ) / 32];
                                pool.Deallocate( block );
                            }
                    }
                } );
    }
    EXPECT_EQ( shared, 0 );
    EXPECT_EQ( pool.GetFreeCount(), cBlocks );
    std::set<void*> all;
    while ( void* block = pool.Allocate( 32 ) )
        all.insert( block );
    EXPECT_EQ( all.size(), cBlocks );
}
