#include <deque>
#include <thread>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/memory/GlobalAllocator.h>
#include <vorl/memory/ProfilingPolymorphicAllocator.h>

using namespace Vorl;

TEST( ProfilingPolymorphicAllocator, CountsAndReturnsToItsPools )
{
    ProfilingPolymorphicAllocator allocator( "audio" );
    AllocatorStats empty;
    allocator.GetStats( empty );
    EXPECT_EQ( empty.heapBytes, 0u );

    void* small = allocator.Allocate( 40 );
    void* large = allocator.Allocate( 241 );
    AllocatorStats stats;
    allocator.GetStats( stats );
    EXPECT_EQ( stats.totalBytes, 281u );
    EXPECT_EQ( stats.totalBlocks, 2u );
    EXPECT_EQ( stats.histogram[1].count, 1u );
    EXPECT_EQ( stats.histogram[7].count, 1u );
    EXPECT_EQ( stats.heapBlocks, 2u ) << "a page and the large block";
    EXPECT_NEAR( stats.heapBytes, 16384 + 257, 256 );

    allocator.Deallocate( small );
    EXPECT_EQ( allocator.Allocate( 45 ), small );
    allocator.Deallocate( small );
    allocator.Deallocate( large );
    allocator.GetStats( stats );
    EXPECT_EQ( stats.totalBytes, 0u );
    EXPECT_EQ( stats.totalBlocks, 0u );
    EXPECT_EQ( stats.histogram[1].count, 0u );
    EXPECT_EQ( stats.heapBlocks, 1u );

    ReportRecorder reports;
    allocator.Deallocate( small );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "!CheckMagicBlock( newHeadBlock )" } );
    allocator.GetStats( stats );
    EXPECT_EQ( stats.totalBlocks, 0u );
    EXPECT_EQ( allocator.Allocate( std::size_t( -8 ) ), nullptr );
}

TEST( ProfilingPolymorphicAllocator, FindsTheFreeBlocksOfOldPages )
{
    ProfilingPolymorphicAllocator allocator( "audio" );
    std::vector<void*> blocks( 5000 );
    for ( void*& block : blocks )
        block = allocator.Allocate( 100 );
    AllocatorStats before, after;
    allocator.GetStats( before );
    for ( std::size_t round = 0; round < 20; ++round )
    {
        for ( std::size_t i = round; i < blocks.size(); i += 3 )
            allocator.Deallocate( blocks[i] );
        for ( std::size_t i = round; i < blocks.size(); i += 3 )
            blocks[i] = allocator.Allocate( 100 );
    }
    allocator.GetStats( after );
    EXPECT_EQ( after.heapBytes, before.heapBytes );
    for ( void* block : blocks )
        allocator.Deallocate( block );
}

TEST( ProfilingPolymorphicAllocator, ServesThreadsThatFillPagesTogether )
{
    ProfilingPolymorphicAllocator allocator( "graphics" );
    std::array<std::vector<int*>, 8> blocks;
    {
        std::vector<std::jthread> threads;
        for ( std::size_t t = 0; t < blocks.size(); ++t )
            threads.emplace_back(
                [&, t]
                {
                    for ( int i = 0; i < 5000; ++i )
                    {
                        auto* block = static_cast<int*>( allocator.Allocate( 4 + i % 8 * 32 ) );
                        *block = t;
                        blocks[t].push_back( block );
                    }
                } );
    }
    int wrong = 0;
    for ( std::size_t t = 0; t < blocks.size(); ++t )
        for ( int* block : blocks[t] )
        {
            wrong += *block != int( t );
            allocator.Deallocate( block );
        }
    EXPECT_EQ( wrong, 0 );
    AllocatorStats stats;
    allocator.GetStats( stats );
    EXPECT_EQ( stats.totalBlocks, 0u );
}

TEST( ProfilingMallocAllocator, ReportsMoreFreedThanAllocated )
{
    ReportRecorder reports;
    ProfilingMallocAllocator allocator;
    ProfilingMallocAllocator other;
    other.Deallocate( allocator.Allocate( 10 ) );
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ "bytesAllocated >= 0", "allocCount >= 0" } ) );
}

TEST( ProfilingAllocatorList, KeepsLiveAllocatorsInOrder )
{
    const auto names = []
    {
        ProfilingAllocatorList& list = GetProfilingAllocatorList();
        const std::lock_guard lock( list.mutex );
        Texts result;
        for ( const ProfilingAllocator* allocator : list.allocators )
            result.push_back( allocator->GetName() );
        return result;
    };

    std::deque<ProfilingPolymorphicAllocator> allocators;
    Texts expected = { "global_allocator" };
    EXPECT_EQ( names(), expected );
    for ( const char* name :
        { "a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l", "m", "n", "o", "p", "q" } )
        expected.push_back( allocators.emplace_back( name ).GetName() );
    EXPECT_EQ( names(), expected );
    allocators.pop_front();
    expected.erase( expected.begin() + 1 );
    EXPECT_EQ( names(), expected );

    ReportRecorder reports;
    ProfilingMallocAllocator unlisted;
    UnregisterProfilingAllocator( &unlisted );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "it != allocVec.end()" } );
    EXPECT_EQ( names(), expected );
}
